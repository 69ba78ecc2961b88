import { createHash } from 'node:crypto'
import type { Server } from './servers.ts'

type Fields = Record<string, string | undefined>

const success = (data: unknown = null) => ({ code: 0, message: 'success', data })
const failure = (code: number, message: string) => ({ code, message, data: null })
const noRecord = failure(1001, 'Wallet not exist!')

/** Every tag counts as a genuine card, with a number of the series HZ that follows from its id. */
export function numberOfTag(id: string): string {
  const hash = createHash('sha256').update(id.toLowerCase()).digest().readBigUInt64BE()
  return `HZ${String(hash).padStart(14, '0').slice(-14)}`
}

/** The server of the key cards. Its records end with it, and the wallets of their cards too. */
export function cardServer() {
  const records = new Map<string | undefined, Fields>()
  /** Tags that it doesn't know. */
  const forged = new Set<string>()
  const isGenuine = (id = '') => /^[\da-f]+$/i.test(id) && !forged.has(id.toLowerCase())
  const recordOf = (index?: string, psk?: string) =>
    psk && records.get(index)?.psk === psk ? records.get(index) : null

  const calls: Record<string, (fields: Fields) => unknown> = {
    '': ({ nfcid }) => ({ isLegal: isGenuine(nfcid) }),
    '/card/cid': ({ cid, cno }) =>
      isGenuine(cid) && cno === numberOfTag(cid!) ? success() : failure(1002, 'not exist'),
    '/card/queryCno': ({ cid }) =>
      isGenuine(cid) ? success({ cardId: cid, cardNo: numberOfTag(cid!) }) : failure(1002, 'not exist'),
    '/card/add'(fields) {
      const isWhole = ['index', 'psk', 'encMnemonic', 'mh', 'mke'].every((name) => fields[name])
      if (!isWhole || !isGenuine(fields.cid)) return failure(1003, 'Invalid record')
      if (records.has(fields.index)) return failure(1000, 'Already existing recorder.')
      records.set(fields.index, fields)
      return success()
    },
    '/card/query'({ index, psk }) {
      const record = recordOf(index, psk)
      if (!record) return noRecord
      return success({ index, psk, encMnemonic: record.encMnemonic, needResetPsk: Number(record.needResetPsk) })
    },
    '/card/update'({ index, oldPsk, psk, encMnemonic, needResetPsk }) {
      const record = recordOf(index, oldPsk)
      if (!record) return noRecord
      Object.assign(record, { psk, encMnemonic, needResetPsk })
      return success()
    },
    '/card/recover'({ mh, psk }) {
      const record = [...records.values()].findLast((each) => each.mh === mh && each.psk === psk)
      return record ? success({ mke: record.mke }) : noRecord
    },
  }
  const handle: Server = (path, fields) => calls[path]?.(fields)
  return { handle, records, forged }
}
