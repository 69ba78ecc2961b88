import type { CoreAnswer, CoreCall } from './coreCalls'
import { MoneroUTXO } from './MoneroUTXO'
import { type MoneroKeys, MoneroUtil } from './util'

/** Amounts are piconero. */
export interface PaymentRequest {
  readonly from: string
  readonly to: string
  readonly amount: string
  readonly feeRate: string
  readonly feeMask: number
  readonly paymentId: string | null
  readonly outputs: readonly MoneroUTXO[]
  readonly keys: MoneroKeys
}
export interface Decoy {
  readonly public_key: string
  readonly global_index: string | number
  readonly rct: string
}
/** The decoys of one input. */
export interface DecoyGroup {
  readonly amount: '0'
  readonly outputs: readonly Decoy[]
}
export interface BuiltPayment {
  readonly tx_hash: string
  readonly signed_serialized_tx: string
  readonly tx_key: string
  /** With their key images. */
  readonly using_outs: MoneroUTXO[]
  readonly using_fee: string
  readonly change_amount: string
}

/** Rings of 16 and Bulletproofs+. */
const FORK_VERSION = 16

/** Node has one instance for all tasks: each would add its listeners to the process for good. */
let onNode: ((call: CoreCall) => Promise<CoreAnswer>) | undefined

/** The core needs `eval`, which the page's policy forbids, and it keeps keys between calls: so it lives in a worker. */
async function open(): Promise<{ run(call: CoreCall): Promise<CoreAnswer>; close(): void }> {
  if (import.meta.env.SSR) return { run: (onNode ??= (await import('./coreCalls')).startCore()), close() {} }
  const worker = new Worker(new URL('./moneroCore.worker.ts', import.meta.url), { type: 'module' })
  const failed = new Promise<CoreAnswer>((resolve) =>
    worker.addEventListener('error', () => resolve({ failure: 'MoneroUtil not ready' })),
  )
  const ask = (call: CoreCall) =>
    new Promise<CoreAnswer>((resolve) => {
      const { port1, port2 } = new MessageChannel()
      port1.addEventListener('message', ({ data }) => (port1.close(), resolve(data)))
      port1.start()
      worker.postMessage(call, [port2])
    })
  return { run: (call) => Promise.race([ask(call), failed]), close: () => worker.terminate() }
}

/** The Monero core for one task. It remembers a prepared payment until that is built. */
export class MoneroCore {
  private constructor(private readonly run: (call: CoreCall) => Promise<CoreAnswer>) {}

  /** Loads the core, and ends it with all that it knows when the work is done. */
  static async use<T>(work: (core: MoneroCore) => Promise<T>): Promise<T> {
    const { run, close } = await open()
    return work(new MoneroCore(run)).finally(close)
  }

  private async call(...call: CoreCall): Promise<string> {
    const answer = await this.run(call)
    if ('failure' in answer) throw new Error(answer.failure)
    return answer.text
  }
  private async step<T>(name: 'prepareTx' | 'createAndSignTx', request: object): Promise<T> {
    const answer = JSON.parse(await this.call(name, JSON.stringify(request)))
    if (answer.err_msg) throw new Error(answer.err_msg)
    return answer
  }

  keyImageOfUtxo({ TransactionPublicKey, OutIndex }: MoneroUTXO, keys: MoneroKeys): Promise<string> {
    const { PrivateViewKey: view, PublicSpendKey, PrivateSpendKey: spend } = keys
    return this.call('generateKeyImage', TransactionPublicKey ?? '', view, PublicSpendKey, spend, OutIndex)
  }

  /** Chooses the outputs to spend. Tells only their number, and how many decoys each needs. */
  async prepareTransactionParams(request: PaymentRequest): Promise<{ inputs: number; mixin: number }> {
    const outputs = request.outputs.map((output) => ({
      amount: output.Piconero,
      public_key: output.PublicKey,
      global_index: output.GlobalIndex,
      index: output.OutIndex,
      tx_pub_key: output.TransactionPublicKey,
      rct: output.RCT,
      spend_key_images: [],
    }))
    const { amounts, count } = await this.step<{ amounts: string[]; count: string }>('prepareTx', {
      destinations: [{ to_address: request.to, send_amount: MoneroUtil.toMonero(request.amount, 'piconero') }],
      is_sweeping: false,
      from_address_string: request.from,
      sec_viewKey_string: request.keys.PrivateViewKey,
      sec_spendKey_string: request.keys.PrivateSpendKey,
      pub_spendKey_string: request.keys.PublicSpendKey,
      priority: '1',
      nettype_string: 'MAINNET',
      manuallyEnteredPaymentID: request.paymentId ?? '',
      unspentOuts: { outputs, per_byte_fee: request.feeRate, fee_mask: request.feeMask, fork_version: FORK_VERSION },
    })
    return { inputs: amounts.length, mixin: Number(count) - 1 }
  }

  /** Builds and signs the prepared payment. Null: its fee was too low, and it must be built again. */
  async tryCreateTransaction(request: PaymentRequest, decoys: readonly DecoyGroup[]): Promise<BuiltPayment | null> {
    type Signed = { tx_hash?: string; serialized_signed_tx: string; tx_key: string; used_fee: string }
    const signed = await this.step<Signed>('createAndSignTx', { amount_outs: decoys })
    const { tx_hash, serialized_signed_tx: signed_serialized_tx, tx_key, used_fee: using_fee } = signed
    if (!tx_hash) return null
    // The core doesn't name the outputs that it chose, but their key images stand in the transaction
    const withImage = async (output: MoneroUTXO) =>
      new MoneroUTXO({ ...output, SpendKeyImage: await this.keyImageOfUtxo(output, request.keys) })
    const offered = await Promise.all(request.outputs.map(withImage))
    const using_outs = offered.filter(({ SpendKeyImage }) => signed_serialized_tx.includes(SpendKeyImage!))
    const spent = using_outs.reduce((sum, { Piconero }) => sum + BigInt(Piconero), 0n)
    const change_amount = String(spent - BigInt(request.amount) - BigInt(using_fee))
    return { tx_hash, signed_serialized_tx, tx_key, using_outs, using_fee, change_amount }
  }
}
