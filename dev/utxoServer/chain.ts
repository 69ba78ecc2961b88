import { hex } from '@scure/base'
import { Address, Decimal, OutScript } from '@scure/btc-signer'
import { decode, encode, type Entry, Ledger } from './ledger.ts'
import type { Node } from './node.ts'
import { dataScript } from './omni.ts'

export interface ChainOptions {
  /** Pays every address that asks for its balance, once. */
  faucet?: boolean
  /** Milliseconds from one block to the next; without it only `mine` makes blocks. */
  blockTime?: number
  /** Has the last word on transactions and makes the blocks. Its addresses look different, their hashes are the same. */
  node?: Node
  /** Whether who pays more takes the place of what waits. */
  replaces?: boolean
}

const REGTEST = { bech32: 'rltc', pubKeyHash: 0x6f, scriptHash: 0x3a, wif: 0xef }
/** Of 1BitcoinEaterAddressDontSendf59kuE. */
const TREASURY = hex.decode('76a914759d6677091e973b9e9d99f19c68fbf43e3f05f988ac')

export type Destination = ReturnType<ReturnType<typeof Address>['decode']>

/** A ledger in memory, alone or following a real node, with a treasury that pays anybody. */
export function openChain({ blockTime, node, replaces }: ChainOptions) {
  const ledger = new Ledger(node ? 0 : 1, replaces)
  let clock: NodeJS.Timeout | undefined

  const mine = async () => ledger.mine(await node?.mine())

  async function send(raw: string): Promise<Entry> {
    await node?.call('sendrawtransaction', raw)
    return ledger.accept(raw)
  }

  function payFromTreasury(script: string, amount: bigint, data: string | null): Entry {
    const coin = ledger.mint(TREASURY, amount + 1000n)
    const input = { txid: hex.decode(coin.hash), index: 0, finalScriptSig: new Uint8Array(), sequence: 0xffffffff }
    const outputs = [{ script: hex.decode(script), amount }]
    if (data) outputs.push({ script: dataScript(data), amount: 0n })
    return ledger.accept(encode([input], outputs))
  }

  async function payFromNode({ call }: Node, script: string, amount: bigint, data: string | null): Promise<Entry> {
    const address = Address(REGTEST).encode(OutScript.decode(hex.decode(script)) as Destination)
    const outputs = [{ [address]: Decimal.encode(amount) }]
    if (data) outputs.push({ data })
    const draft = await call('createrawtransaction', [], outputs)
    const funded = await call<{ hex: string }>('fundrawtransaction', draft, { changePosition: 0 })
    const signed = await call<{ hex: string }>('signrawtransactionwithwallet', funded.hex)
    for (const { txid } of decode(signed.hex).inputs) {
      ledger.accept(await call('getrawtransaction', hex.encode(txid)))
    }
    return send(signed.hex)
  }

  return {
    ledger,
    mine,
    send,
    /** `data` goes into an output of its own. The next block confirms the payment. */
    pay: async (script: string, amount: bigint, data: string | null = null): Promise<Entry> =>
      node ? payFromNode(node, script, amount, data) : payFromTreasury(script, amount, data),
    /** Blocks begin with the first request. */
    tick() {
      if (blockTime) clock ??= setInterval(mine, blockTime).unref()
    },
    close: () => clearInterval(clock),
  }
}
