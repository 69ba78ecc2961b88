import type { Server } from '../servers.ts'
import { feeOf, type Entry, type Ledger, type Output } from './ledger.ts'

export type Fields = Record<string, string | undefined>
export type Answers = Record<string, (fields: Fields) => unknown>

/** The envelope of every data server. */
export const serve =
  (answers: Answers, onRequest?: () => void): Server =>
  async (path, fields, headers) => {
    onRequest?.()
    const answer = answers[path]
    if (!answer) return undefined
    if (!headers.token) return { code: 401, message: 'token missing', data: null }
    try {
      const data = await answer(fields)
      return data instanceof Response ? data : { code: 200, message: 'success', data }
    } catch (error) {
      return { code: 500, message: error instanceof Error ? error.message : String(error), data: null }
    }
  }

/** "asc" and "desc" lead away from the last transaction that the caller knows; without it, from the newest one. */
export function page(history: Entry[], { size, blockDir, unconfirmed, lastTxId }: Fields): Entry[] {
  const known = history.findIndex(({ hash }) => hash === lastTxId)
  const wanted =
    known < 0 ? history : blockDir === 'asc' ? history.slice(0, known).toReversed() : history.slice(known + 1)
  return wanted.filter(({ height }) => height > 0 || unconfirmed === 'true').slice(0, Number(size))
}

export function fail(reason: string): never {
  throw new Error(reason)
}

/** The rows in which the servers of all chains tell a transaction. */
export function rowsOf(ledger: Ledger, addressOf: (script: string) => string) {
  const side = ({ script, amount, index }: Output) => ({ address: addressOf(script), value: Number(amount), no: index })
  const confirmations = ({ height }: Entry) => (height ? ledger.height - height + 1 : -1)
  const common = (entry: Entry) => {
    const { hash, time, height, isCoinBase } = entry
    return { hash, time, height, confirmed: confirmations(entry), isConBase: isCoinBase, fee: Number(feeOf(entry)) }
  }
  return {
    confirmations,
    common,
    find: (hash = '') => ledger.transactions.get(hash) ?? fail('transaction not found'),
    details(entry: Entry) {
      const inputs = entry.inputs.map((output) => ({ ...side(output), inHash: output.hash }))
      return { ...common(entry), inputs, outputs: entry.outputs.map(side) }
    },
  }
}
