import type { ETHNetwork } from '@nk/blockchain/chain/ethereum'
import type { Verified } from '@nk/blockchain/chain/evm/network'
import { descriptorClass } from '@nk/blockchain/network/chainNetworkSet'

/** From the registry: a build without Ethereum doesn't load its module. */
export const ethLines = () => descriptorClass('EthNetwork') as typeof ETHNetwork

export const choices = ['Auto', 'Mainnet', 'Rinkeby', 'Kovan', 'Ropsten', 'Custom'] as const
export type Choice = (typeof choices)[number]

const questions = {
  custom: ['setCustomChainID', 'setCustomChainIDMsg'],
  unknownChain: ['notSupportChainID', 'notSupportChainIDMsg'],
  otherKnownChain: ['differentChainID', 'differentChainIDMsg'],
  otherUnknownChain: ['differentChainID', 'differentChainIDMsg2'],
} as const

interface Outcome {
  /** The name under which the line is added … */
  readonly network: string
  /** … once the user has agreed to this title and message. */
  readonly question?: (typeof questions)[keyof typeof questions]
}

/** What becomes of a node that has answered. It is never named after a chain that it doesn't serve. */
export function outcomeOf(choice: Choice, { rpcChainID }: Verified): Outcome {
  if (choice === 'Custom') return { network: 'Custom', question: questions.custom }
  const network = ethLines().networkNameForChainID(rpcChainID)
  if (!network)
    return { network: 'Custom', question: choice === 'Auto' ? questions.unknownChain : questions.otherUnknownChain }
  return choice === 'Auto' || choice === network ? { network } : { network, question: questions.otherKnownChain }
}
