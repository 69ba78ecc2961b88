import { AppConfig as BuildConfig } from '@app/okuwallet/appConfig'
import { RedEvave, StoreMgr } from '@core/globals'
import type { NorvikDAduriMainToken } from '@nk/blockchain/chain/evm/coin'
import type { CreateMultisigAccountState } from '@nk/blockchain/multisig/creator'
import type { MultisigAccount } from '@nk/blockchain/multisig/multisigModule'
import { blockchainWalletMgr } from '@nk/blockchain/wallet/blockchainWalletMgr'
import type { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import { entropyToMnemonic } from '@scure/bip39'
import { wordlist } from '@scure/bip39/wordlists/english.js'
import { utils } from 'tronweb'
import { afterAll, beforeAll } from 'vitest'
import { evmServer } from '../../dev/evmServer/index.ts'
import { multisigEntries } from '../../dev/multisigEntries.ts'
import { listen, type Server } from '../../dev/servers.ts'
import { tronServer } from '../../dev/tronServer/index.ts'
import { openWorld } from '../world'

export const PASSWORD = 'correct horse'
type Chain = 'Ethereum' | 'Tron'

/** A TRON address as its node knows it. */
export const inHex = (address: string) => `0x${utils.address.toHex(address).slice(2).toLowerCase()}` as const
export const moduleOf = (chain: Chain) => RedEvave.Blockchain.multisigModuleOfChain(chain)!

/** A phone with the wallets of three partners, and the contracts on Ethereum and TRON, for all tests of a file. */
export function openPartners() {
  const servers = { Ethereum: evmServer(), Tron: tronServer() }
  const wallets: HDWallet[] = []
  /** Stands between the app and the servers while it is set. */
  const network: { meddle?(path: string, real: () => Promise<unknown>): unknown } = {}
  const behind =
    (handle: Server): Server =>
    (path, ...request) => {
      const real = async () => handle(path, ...request)
      return network.meddle ? network.meddle(path, real) : real()
    }
  const listening = listen({
    '/api/eth/v2': behind(servers.Ethereum.handle),
    '/api/trx/v2': behind(servers.Tron.handle),
  })

  beforeAll(async () => {
    const config = new BuildConfig()
    config.MultisigEthConfig = [multisigEntries.ETH]
    config.MultisigTrxConfig = [multisigEntries.TRX]
    config.NetworkUpdateInterval = config.NorvikChainNetworkUpdateInterval = 0
    await openWorld({ url: (await listening).url, config })
    for (const n of [1, 2, 3]) {
      const Mnemonic = { str: entropyToMnemonic(new Uint8Array(16).fill(n), wordlist), language: 'en' }
      wallets.push(
        await RedEvave.WalletMgr.createHDWallet({
          Name: `Partner ${n}`,
          Mnemonic,
          Password: PASSWORD,
          PasswordType: 'PIN',
        }),
      )
    }
    for (const chain of ['Ethereum', 'Tron'] as const)
      await servers[chain].pay(coinsOf(chain)[0]!.Address!, { coin: '5000' })
  })
  afterAll(async () => {
    ;(await listening).close()
    await Promise.all(Object.values(servers).map((server) => server.close()))
  })

  const coinsOf = (chain: Chain) => wallets.map((wallet) => wallet.mainTokenOfChain(chain) as NorvikDAduriMainToken)
  const configOf = (chain: Chain) => ({
    Name: 'Shared',
    Threshold: 2,
    Partners: coinsOf(chain).map(({ Address }, i) => ({ Address: Address!, Tag: `tag ${i}` })),
  })

  /** The first partner creates a 2-of-3 account. Gives every state that the creator has reported. */
  async function create(chain: Chain, config = configOf(chain)) {
    const reports: CreateMultisigAccountState[] = []
    await moduleOf(chain)
      .accountCreator(coinsOf(chain)[0]!)!
      .createAccount(config, PASSWORD, (...report) => reports.push(report))
    return { reports, account: reports.at(-1)![1] as MultisigAccount }
  }
  return { servers, wallets, network, coinsOf, configOf, create }
}

/** The account as the next start of the app builds it. */
export async function afterRestart({ WalletID }: MultisigAccount): Promise<MultisigAccount> {
  await StoreMgr.flushed()
  const restarted = new blockchainWalletMgr()
  await restarted.initDelay()
  return restarted.MultisigAccounts.find((account) => account.WalletID === WalletID)!
}
