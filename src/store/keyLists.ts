import type { ObjectDatabase, Table } from '../platform/objectDatabase'

/**
 * A coin's record lists the keys of its transactions, newest first. Each payment would write a long list anew, so its older
 * keys stand in parts, which stay as they are. `3["new","next"]` goes on with the third part and ends with the first.
 */
export const KEY_PART = 'KeyPart'
export const keyPart: Table = {
  key: 'Key',
  adopt: ({ Key, WalletID, Keys }) => ({ Key, WalletID, Keys }),
  isAddition: true,
}

const LENGTH = 16_000 // characters of a part; the record keeps up to two as many

export const partsOfList = (kept: unknown): number => (typeof kept === 'string' && Number.parseInt(kept)) || 0

/** `"older","old"`; nothing where it can't be read. */
export const keysOfPart = (file: ObjectDatabase, list: string, part: number): string =>
  String(file.get(KEY_PART, `${list} ${part}`)?.Keys ?? '')

/**
 * Inside a write: gives what the record keeps of a list, where it kept `before`. The text may be the whole list, or the
 * newer keys with the number of the parts that go on from there.
 */
export function keepKeys(
  file: ObjectDatabase,
  list: string,
  text: unknown,
  before: unknown,
  WalletID: unknown,
): unknown {
  const known = partsOfList(before)
  const keep = (part: number, keys: string) => {
    const Keys: unknown = JSON.parse(JSON.stringify(keys)) // a mere slice holds the whole text in memory
    file.put(KEY_PART, { Key: `${list} ${part}`, WalletID, Keys })
  }
  const newer = typeof text === 'string' ? text.slice(text.indexOf('[')) : ''
  let parts = Math.min(partsOfList(text), known)
  let end = newer.length - 1
  while (parts < known) {
    const keys = keysOfPart(file, list, parts + 1)
    if (keys && newer.endsWith(`,${keys}`, end)) {
      end -= keys.length + 1
      parts++
      continue
    }
    // Where only this part has changed, the next one goes on before it
    const next = keysOfPart(file, list, parts + 2)
    const last = newer.slice(Math.max(0, end - next.length - 2 * LENGTH), end)
    const start = next ? last.lastIndexOf(`,${next},`) : -1
    if (start < 0) break
    const changed = last.slice(start + next.length + 2)
    keep(++parts, changed)
    end -= changed.length + 1
  }
  for (let part = known; part > parts; part--) file.remove(KEY_PART, `${list} ${part}`)
  while (end > 2 * LENGTH) {
    const start = newer.lastIndexOf('","', end - LENGTH) + 2
    if (start < 2) break
    keep(++parts, newer.slice(start, end))
    end = start - 1
  }
  if (!newer.startsWith('[')) return text
  return `${parts || ''}${newer.slice(0, end)}]`
}
