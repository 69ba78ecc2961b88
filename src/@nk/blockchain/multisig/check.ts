import { RedEvave } from '@core/globals'
import { Tools } from '@core/tools'
import type { AccountCall } from './network'

/** An order may wait behind others that are not carried out yet. */
const NONCES = 5
/** Anybody can send an account tokens of one symbol, which must neither hide the right one nor keep the phone busy for long. */
const MOST_CANDIDATES = 1000

export interface SignRequest {
  readonly BelongToChain: string | null
  readonly TransactionHashToSign: string
  readonly NeedSigner: readonly string[]
}
/** What the hash of a request may stand for. */
export interface Candidate {
  readonly account: string
  readonly call: AccountCall
}
export type Checked<C extends Candidate> = C & { readonly nonce: number }

/**
 * The candidate whose hash is the request's, at the account's nonce or soon after it. Null when there is none, or the
 * chain can't be asked: an honest request may look so too.
 */
export async function checkRequest<C extends Candidate>(
  { BelongToChain, TransactionHashToSign }: SignRequest,
  candidates: AsyncIterable<C> | Iterable<C>,
): Promise<Checked<C> | null> {
  const module = BelongToChain && RedEvave.Blockchain.multisigModuleOfChain(BelongToChain)
  if (!module) return null
  const open = async (account: string) => {
    const network = await module.originOf(account)
    return network && { network, first: await network.updateNonce(account) }
  }
  const accounts = new Map<string, ReturnType<typeof open>>()
  const tried = new Set<string>()
  try {
    for await (const candidate of candidates) {
      const { account, call } = candidate
      const key = [account, call.to, call.value, call.data].join(' ').toLowerCase()
      if (tried.has(key)) continue
      if (tried.add(key).size > MOST_CANDIDATES) break
      if (!accounts.has(account)) accounts.set(account, open(account))
      const contract = await accounts.get(account)
      if (!contract) continue
      const nonces = Array.from({ length: NONCES }, (_, i) => contract.first + i)
      const hashes = await Promise.all(nonces.map((n) => contract.network.hashToSign(account, call, n)))
      const nonce = nonces[hashes.findIndex((hash) => Tools.isSameAddress(hash, TransactionHashToSign))]
      if (nonce !== undefined) return { ...candidate, nonce }
    }
  } catch (error) {
    console.log('checkRequest error: ', error)
  }
  return null
}
