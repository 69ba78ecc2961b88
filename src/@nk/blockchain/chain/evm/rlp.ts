import { concatBytes } from '@noble/hashes/utils.js'

// RLP: appendix B of Ethereum's yellow paper

/** The list format of Ethereum's transactions: byte strings and lists of them. */
export type Rlp = Uint8Array | readonly Rlp[]

const bigEndian = (value: number): Uint8Array => {
  const bytes: number[] = []
  for (let rest = value; rest > 0; rest = Math.floor(rest / 256)) bytes.unshift(rest % 256)
  return Uint8Array.from(bytes)
}

function head(length: number, short: number): Uint8Array {
  if (length < 56) return Uint8Array.of(short + length)
  const size = bigEndian(length)
  return concatBytes(Uint8Array.of(short + 55 + size.length), size)
}

export function encodeRlp(item: Rlp): Uint8Array {
  if (item instanceof Uint8Array)
    return item.length === 1 && item[0]! < 0x80 ? item : concatBytes(head(item.length, 0x80), item)
  const items = concatBytes(...item.map(encodeRlp))
  return concatBytes(head(items.length, 0xc0), items)
}

/** Throws on anything but one whole item. */
export function decodeRlp(data: Uint8Array): Rlp {
  const [item, end] = decodeAt(data, 0)
  if (end !== data.length) throw new Error('RLP: bytes after the end')
  return item
}

function decodeAt(data: Uint8Array, start: number): [item: Rlp, end: number] {
  const first = data[start]
  if (first === undefined) throw new Error('RLP: no data')
  if (first < 0x80) return [data.subarray(start, start + 1), start + 1]
  const isList = first >= 0xc0
  const short = first - (isList ? 0xc0 : 0x80)
  const sizeOfLength = Math.max(0, short - 55)
  const from = start + 1 + sizeOfLength
  const length = sizeOfLength ? data.subarray(start + 1, from).reduce((sum, byte) => sum * 256 + byte, 0) : short
  const end = from + length
  if (end > data.length) throw new Error('RLP: data is cut off')
  if (!isList) return [data.subarray(from, end), end]
  const items: Rlp[] = []
  for (let at = from; at < end;) {
    const [item, next] = decodeAt(data.subarray(0, end), at)
    items.push(item)
    at = next
  }
  return [items, end]
}
