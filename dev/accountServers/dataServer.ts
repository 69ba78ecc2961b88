import type { Server } from '../servers.ts'

type Operation = (fields: Parameters<Server>[1]) => unknown

/** The envelope of the data servers around operations by path. Undefined is "nothing found", an error a refusal. */
export const dataServer =
  (operations: Readonly<Record<string, Operation>>, start: () => void): Server =>
  async (path, fields, headers) => {
    if (!Object.hasOwn(operations, path)) return undefined
    try {
      if (!headers.token) throw new Error('no token')
      start()
      const data = await operations[path]!(fields)
      return data === undefined
        ? { code: 1000, message: 'no data', data: null }
        : { code: 200, message: 'success', data }
    } catch (error) {
      return { code: 500, message: (error as Error).message, data: null }
    }
  }

/** The rows after the one named `lastTxId`: towards the newest with "asc", else the older ones. `rows` are newest first. */
export function pageOf<Row extends { readonly hash: string }>(rows: Row[], fields: Parameters<Server>[1]): Row[] {
  const ordered = fields.blockDir === 'asc' ? rows.toReversed() : rows
  const start = ordered.findIndex(({ hash }) => hash === fields.lastTxId) + 1
  return ordered.slice(start, start + Number(fields.size))
}
