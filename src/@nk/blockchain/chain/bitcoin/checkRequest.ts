import { bytesToHex, hexToBytes } from '@noble/hashes/utils.js'
import { addressToScript } from '../utxo/address'
import type { Input } from '../utxo/bytes'
import type { CrystalUTXO } from '../utxo/Crystal'
import { legacyDigest } from '../utxo/sign'
import type { MultiSigBTC } from './coin/MultiSigBTC'

/** What a partner is asked to sign. Nothing in it ties the hashes, one for each input, to the rest. */
export interface HashRequest {
  readonly to: string
  /** In satoshis. */
  readonly amount: string
  readonly fee: string
  readonly hashSignPairs: readonly { readonly hash: string }[]
}

/** Height of its block; infinite while it waits for one. */
type Unspent = Input & { readonly height: number; readonly crystal: CrystalUTXO }

/** So many outputs may have arrived since a payment was made that takes the place of another one. */
const MOST_NEWER = 5

/**
 * What `selectCoins` may have chosen for that much. Any one output, or the largest ones. In place of a payment that the
 * network has dropped, one of the outputs of that comes first, then the smallest that is enough with it, or the largest.
 * Some may have arrived since.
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
}

/**
 * Whether the hashes are those of the payment that the request tells of: it is built anew from the address's unspent
 * outputs. A partner signs with the key of its own bitcoins, so any other hash could spend these, too. Rejects where nobody
 * knows what these outputs are worth.
 */
export async function checkRequest(
  coin: MultiSigBTC,
  { to, amount, fee, hashSignPairs }: HashRequest,
): Promise<boolean> {
  if (hashSignPairs.length === 0 || !coin.isValidatdAduriAddress(to)) return false
  coin.expectNewBalance()
  await coin.getBalance()
  const unspent = coin.outputsInOrder.map((crystal) => {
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
    const change = inputs.reduce((sum, input) => sum + input.amount, 0n) - needed
    if (change < 0n) continue
    const outputs = [output(to, BigInt(amount)), ...(change > 0n ? [output(coin.Address!, change)] : [])]
    const digest = (index: number) => bytesToHex(legacyDigest({ version: 2, inputs, outputs }, index, code))
    if (!hashSignPairs.every(({ hash }, index) => hash === digest(index))) continue
    // All partners may have heard the same wrong values: the rest would go as a fee
    await coin.checkValues(inputs.map(({ crystal }) => crystal))
    return true
  }
  return false
}
