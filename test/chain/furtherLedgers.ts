import type { Hex } from 'viem'
import { binanceServer } from '../../dev/accountServers/binance.ts'
import type { Ledger } from '../../dev/accountServers/ledger.ts'
import { polkadotServer } from '../../dev/accountServers/polkadot.ts'
import { rippleServer } from '../../dev/accountServers/ripple.ts'
import { solanaServer } from '../../dev/accountServers/solana.ts'
import { furtherEvmServers } from '../../dev/evmServer/further.ts'
import type { evmServer } from '../../dev/evmServer/index.ts'
import type { Servers } from '../../dev/servers.ts'
import { type AltChainKey, altChainServer } from '../../dev/utxoServer/altChains.ts'
import { feeOf, type Ledger as OutputLedger } from '../../dev/utxoServer/ledger.ts'

export interface Chain {
  /** With enough for a payment of 30,000,000 smallest units. */
  fund(address: string): unknown
  mine(blocks?: number): unknown
  balanceOf(address: string): bigint | Promise<bigint>
  /** Where the chain's clock isn't the phone's: lets it go on by so many seconds. */
  wait?(seconds: number): unknown
  /** Throws unless the payment waits for a block. */
  drop?(hash: string): unknown
  /** Takes back so many of the newest blocks. What they had waits again, or is lost. */
  reorganise?(blocks: number): unknown
  /** What a block says of a payment; null where none has it. */
  outcomeOf?(hash: string): Outcome | null | Promise<Outcome | null>
}
interface Outcome {
  readonly succeeded: boolean
  /** In smallest units. */
  readonly fee: bigint
}

export const inMemory = (ledger: Pick<Ledger, 'pay' | 'mine' | 'balance'>): Chain => ({
  fund: (address) => ledger.pay(address, 10n ** 11n),
  mine(blocks = 1) {
    for (let n = 0; n < blocks; n++) ledger.mine()
  },
  balanceOf: (address) => ledger.balance(address),
})
/** Without the prefix that a chain puts before the 20 bytes. */
const plain = (address: string) => `0x${address.slice(-40)}` as const
export const onEvm = (evm: Pick<ReturnType<typeof evmServer>, 'pay' | 'mine' | 'client'>): Chain => ({
  fund: (address) => evm.pay(plain(address), { token: '0' }),
  mine: (blocks) => evm.mine(blocks),
  balanceOf: async (address) => (await evm.client()).getBalance({ address: plain(address) }),
  drop: async (hash) => (await evm.client()).dropTransaction({ hash: hash as Hex }),
  async reorganise(blocks) {
    type Reorganise = { Method: 'anvil_reorg'; Parameters: [number, []]; ReturnType: null }
    await (await evm.client()).request<Reorganise>({ method: 'anvil_reorg', params: [blocks, []] })
  },
  async outcomeOf(hash) {
    const receipt = await (await evm.client()).getTransactionReceipt({ hash: hash as Hex }).catch(() => null)
    return receipt && { succeeded: receipt.status === 'success', fee: receipt.gasUsed * receipt.effectiveGasPrice }
  },
})
export const withOutputs = (ledger: OutputLedger) => ({
  drop: (hash: string) => ledger.drop(hash),
  reorganise: (blocks: number) => ledger.takeBack(blocks),
  outcomeOf(hash: string): Outcome | null {
    const entry = ledger.transactions.get(hash)
    return entry?.height ? { succeeded: true, fee: feeOf(entry) } : null
  },
})

/** The local servers of the further chains, each behind the same three operations. */
export function furtherLedgers() {
  const evm = furtherEvmServers()
  const [xrp, bnb, dot, sol] = [rippleServer(), binanceServer(), polkadotServer(), solanaServer()]
  const servers: Servers = {
    ...evm.servers,
    '/xrp': xrp.handle,
    '/bnb/api/v1': bnb.handle,
    '/api/dot/v1': dot.handle,
    '/sol': sol.handle,
  }

  function relative(key: AltChainKey): Chain {
    const { path, handle, ledger, pay, mine, balanceOf } = altChainServer(key)
    servers[path] = handle
    async function fund(address: string) {
      for (const amount of [20_000_000n, 25_000_000n]) await pay(address, amount)
      await mine()
    }
    return {
      fund,
      async mine(blocks = 1) {
        for (let n = 0; n < blocks; n++) await mine()
      },
      balanceOf,
      ...withOutputs(ledger),
    }
  }

  const ledgers = {
    BCH: relative('BCH'),
    BCHA: relative('BCHA'),
    BSV: relative('BSV'),
    LTC: relative('LTC'),
    NMC: relative('NMC'),
    DOGE: relative('DOGE'),
    ZEC: relative('ZEC'),
    RUDA: onEvm(evm.chains['/api/kep/v2']),
    // Its node runs payments under other hashes
    JXC: { ...onEvm(evm.chains['/api/jxc/v1']), drop: undefined, outcomeOf: undefined },
    YCoin: onEvm(evm.chains['/api/ych/v1']),
    BSC: onEvm(evm.chains['/api/bsc/v2']),
    HT: onEvm(evm.chains['/api/heco/v2']),
    XRP: inMemory(xrp.ledger),
    BNB: inMemory(bnb.ledger),
    DOT: inMemory(dot.ledger),
    SOL: {
      fund: async (address) => (await sol.node()).pay(address, 10n ** 9n),
      async mine(blocks = 1) {
        const { mine, vm } = await sol.node()
        for (let n = 0; n < blocks; n++) mine()
        // Two equal payments differ only in their block
        vm.expireBlockhash()
      },
      balanceOf: async (address) => (await sol.node()).balance(address),
    } satisfies Chain,
  }
  return { servers, ledgers, commands: { '/xrp': xrp.commands }, close: () => evm.close() }
}
