import { bytesToHex, hexToBytes } from '@noble/hashes/utils.js'
import { addressToScript } from '../utxo/address'
import type { Input } from '../utxo/bytes'
import type { CrystalUTXO } from '../utxo/Crystal'
import { legacyDigest } from '../utxo/sign'
import type { MultiSigBTC } from './coin/MultiSigBTC'
import { TransactionMultiSigBTC } from './coin/TransactionMultiSigBTC'

/** What a partner is asked to sign. Nothing in it ties the hashes, one for each input, to the rest. */
export interface HashRequest {
  readonly to: string
  /** In satoshis. */
  readonly amount: string
  readonly fee: string
  readonly hashSignPairs: readonly { readonly hash: string }[]
}

/** The same as a payment, for the questions about its fee. */
export function paymentOf(coin: MultiSigBTC, { to, amount, fee, hashSignPairs }: HashRequest): TransactionMultiSigBTC {
  const parties = { WalletID: coin.WalletID!, FromAddress: coin.Address!, ToAddress: to }
  const FeeRate = String(Number(fee) / (hashSignPairs.length * coin.inputBytes))
  return new TransactionMultiSigBTC({ Coin: coin, ...parties, Amount: amount, TxFee: fee, FeeRate })
}

/** Height of its block; infinite while it waits for one. */
type Unspent = Input & { readonly height: number; readonly crystal: CrystalUTXO }

const sumOf = (inputs: readonly Input[]) => inputs.reduce((sum, { amount }) => sum + amount, 0n)

/** So many outputs may have arrived since a payment was made that takes the place of another one. */
const MOST_NEWER = 5
/** Takes a slow phone two or three seconds. */
const MOST_GUESSES = 10_000

/** All choices of so many outputs, those first that pass over the fewest. */
function* choices<T>(outputs: readonly T[], count: number): Generator<readonly T[]> {
  if (count === 0) yield []
  else
    for (let last = count - 1; last < outputs.length; last++)
      for (const others of choices(outputs.slice(0, last), count - 1)) yield [...others, outputs[last]!]
}

/**
 * What `selectCoins` may have chosen for that much. Any one output, or the largest ones. In place of a payment that the
 * network has dropped, one of the outputs of that comes first, then the smallest that is enough with it, or the largest.
 * Some may have arrived since, and only the payer's phone knows which ones it doubts and passes over.
 */
function* selections(unspent: readonly Unspent[], count: number, needed: bigint): Generator<readonly Unspent[]> {
  if (count === 1) return yield* unspent.map((output) => [output])
  let left = unspent.toSorted((a, b) => Number(b.amount - a.amount))
  const known: (typeof left)[] = []
  for (const newest of unspent.toSorted((a, b) => a.height - b.height || 0).toReversed()) {
    if (left.length < count) break
    yield left.slice(0, count)
    known.push(left)
    left = left.filter((output) => output !== newest)
  }
  for (const outputs of known.slice(0, MOST_NEWER + 1))
    for (const first of outputs) {
      const others = outputs.filter((output) => output !== first)
      const enough = count === 2 && others.findLast(({ amount }) => first.amount + amount >= needed)
      yield enough ? [first, enough] : [first, ...others.slice(0, count - 1)]
    }
  let guesses = 0
  for (const outputs of choices(known[0] ?? [], count))
    for (const first of outputs) {
      if (++guesses > MOST_GUESSES) return
      const inputs = [first, ...outputs.filter((output) => output !== first)]
      if (sumOf(inputs.slice(0, -1)) < needed) yield inputs // none is spent in vain
    }
}

/**
 * Whether the hashes are those of the requested payment, built anew from the address's unspent outputs. A partner's key
 * may own bitcoins: any other hash could spend these. Rejects where the outputs' values are unknown.
 */
export async function checkRequest(coin: MultiSigBTC, request: HashRequest): Promise<boolean> {
  if (request.hashSignPairs.length === 0 || !coin.isValidatdAduriAddress(request.to)) return false
  coin.expectNewBalance()
  await coin.getBalance()
  const inputs = inputsOf(coin, request, coin.UnspentCrystal)
  // All partners may have got the same wrong values: the rest would go as a fee
  if (inputs) await coin.checkValues(inputs)
  return !!inputs
}

/** Those of the address's outputs that the payment spends. */
function inputsOf(
  coin: MultiSigBTC,
  { to, amount, fee, hashSignPairs }: HashRequest,
  outputsThere: readonly CrystalUTXO[],
): readonly CrystalUTXO[] | null {
  const unspent = coin.inOrder(outputsThere).map((crystal) => {
    const { TransactionHash, OutIndex, amount: held, BlockNumber } = crystal
    const height = BlockNumber > 0 ? BlockNumber : Infinity
    return { txid: TransactionHash!, index: OutIndex, amount: held, height, crystal }
  })
  const code = hexToBytes(coin.RedeemScript)
  const output = (address: string, value: bigint) => ({
    script: addressToScript(address, coin.chain.net),
    amount: value,
  })

  const needed = BigInt(amount) + BigInt(fee)
  for (const inputs of selections(unspent, hashSignPairs.length, needed)) {
    const change = sumOf(inputs) - needed
    if (change < 0n) continue
    const outputs = [output(to, BigInt(amount)), ...(change > 0n ? [output(coin.Address!, change)] : [])]
    const digest = (index: number) => bytesToHex(legacyDigest({ version: 2, inputs, outputs }, index, code))
    if (hashSignPairs.every(({ hash }, index) => hash === digest(index))) return inputs.map(({ crystal }) => crystal)
  }
  return null
}
