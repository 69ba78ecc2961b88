import { afterAll, beforeAll } from 'vitest'
import { AppConfig } from '@app/okuwallet/appConfig'
import { RedEvave, StoreMgr } from '@core/globals'
import type { NorvikDAduriTransaction } from '@nk/blockchain/chain/evm/transaction'
import { type ChainKey, chains } from '@nk/blockchain/chain/chains'
import { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import { type EvmPath, furtherEvmServers } from '../../dev/evmServer/further.ts'
import { offerEvmTokens } from '../../dev/evmTokens'
import { gallery } from '../../dev/gallery.ts'
import { listen } from '../../dev/servers.ts'
import { send } from '../send'
import { openWorld } from '../world'

/** Where the server of each chain stands. */
export const paths = {
  Ethereum_Test: '/api/ethg/v2',
  EthereumPoW: '/api/ethw/v2',
  EthereumFair: '/api/ethf/v2',
  BinanceBSC: '/api/bsc/v2',
  DARUViduv: '/api/kep/v2',
  VEZavov: '/api/jxc/v1',
  YChain: '/api/ych/v1',
  HecoChain: '/api/heco/v2',
  SelvoraChain: '/api/tav/v2',
  SelvoraChain_Test: '/api/tavt/v2',
} as const satisfies Partial<Record<ChainKey, EvmPath>>
export type FurtherChain = keyof typeof paths

/** A build of some chains alone, which asks its servers at every refresh. */
export class BuildOf extends AppConfig {
  override NetworkUpdateInterval = 0
  override NorvikChainNetworkUpdateInterval = 0

  constructor(private readonly keys: readonly ChainKey[]) {
    super()
  }
  override isSupportChain(chain: string): boolean {
    return this.keys.some((key) => chains[key].name === chain)
  }
}

/** Its new wallets hold the tokens of full mode. */
export class BuildWithTokens extends BuildOf {}
offerEvmTokens(BuildWithTokens)

export const Password = 'correct horse'
export const createWallet = (str = 'abandon '.repeat(11) + 'about'): Promise<HDWallet> =>
  RedEvave.WalletMgr.createHDWallet({
    Name: 'Savings',
    Mnemonic: { str, language: 'en' },
    Password,
    PasswordType: HDWallet.tPasswordType.PIN,
    isImported: true,
  })

/** The wallet as the next start would build it from the stores. */
export const reloaded = ({ WalletID }: HDWallet): HDWallet => new HDWallet(StoreMgr.HDWalletMgr.get(WalletID))

/** Takes nonce and fee from the chain, signs with the wallet's key and sends. */
export async function signAndSend<T extends NorvikDAduriTransaction<object>>(
  transaction: T,
  estimate = true,
): Promise<T> {
  await transaction.updatePreSendInfos(estimate)
  await (transaction.BelongToWallet as HDWallet).signTransaction(transaction, Password)
  return send(transaction)
}

/** Opens a world without Ethereum for all tests of a file: these chains, each with its server before a real node. */
export function openFurtherChains(
  keys: readonly FurtherChain[],
  options?: Parameters<typeof furtherEvmServers>[0],
  Build = BuildOf,
) {
  const evm = furtherEvmServers(options)
  beforeAll(async () => {
    const { url, close } = await listen({ ...evm.servers, '/gallery': gallery })
    await openWorld({ url, config: new Build(keys) })
    for (const key of keys)
      Object.assign(RedEvave.Blockchain.getNetworkOfChain(chains[key].name)!.Network!, { RequestInterval: 0 })
    return close
  })
  afterAll(() => evm.close())
  return (key: FurtherChain) => evm.chains[paths[key]]
}
