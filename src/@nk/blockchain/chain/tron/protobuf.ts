import { bytesToHex, concatBytes, hexToBytes, utf8ToBytes } from '@noble/hashes/utils.js'

// The wire format of Protocol Buffers 3: https://protobuf.dev/programming-guides/encoding/

/** A kind of value: with its field's tag in front, and read back. An empty value takes no bytes. */
interface Kind<T> {
  empty: T
  write(field: number, value: T): Uint8Array
  read(content: Uint8Array, before: T): T
}

export interface Message<T> extends Kind<T> {
  encode(value: Partial<T>): Uint8Array
  decode(bytes: Uint8Array): T
}
export type ValueOf<M> = M extends Message<infer T> ? T : never

const none = new Uint8Array()

function varint(n: bigint): Uint8Array {
  if (n < 0n || n >> 63n) throw new RangeError(`number out of range: ${n}`)
  const bytes: number[] = []
  for (; n > 127n; n >>= 7n) bytes.push(Number(n & 127n) | 128)
  return Uint8Array.of(...bytes, Number(n))
}
const chunk = (field: number, bytes: Uint8Array) =>
  bytes.length === 0 ? none : concatBytes(varint(BigInt((field << 3) | 2)), varint(BigInt(bytes.length)), bytes)

const int: Kind<bigint> = {
  empty: 0n,
  write: (field, n) => (n === 0n ? none : concatBytes(varint(BigInt(field << 3)), varint(n))),
  read: (content) => content.reduceRight((n, byte) => (n << 7n) | BigInt(byte & 127), 0n),
}
/** Bytes are hexadecimal text, as in TRON's JSON form of a transaction. */
const bytes: Kind<string> = { empty: '', write: (field, hex) => chunk(field, hexToBytes(hex)), read: bytesToHex }
const text: Kind<string> = {
  empty: '',
  write: (field, s) => chunk(field, utf8ToBytes(s)),
  read: (content) => new TextDecoder().decode(content),
}
const list = <T>(kind: Kind<T>): Kind<T[]> => ({
  empty: [],
  write: (field, values) => concatBytes(...values.map((value) => kind.write(field, value))),
  read: (content, before) => [...before, kind.read(content, kind.empty)],
})

function message<T extends object>(fields: { [K in keyof T]: readonly [field: number, kind: Kind<T[K]>] }): Message<T> {
  const names = Object.keys(fields) as (keyof T)[]
  const empty = Object.fromEntries(names.map((name) => [name, fields[name][1].empty])) as T
  const encode = (value: Partial<T>) =>
    concatBytes(...names.map((name) => fields[name][1].write(fields[name][0], value[name] ?? empty[name])))

  function decode(source: Uint8Array): T {
    const value = { ...empty }
    let at = 0
    const take = (length: number) => {
      if (at + length > source.length) throw new RangeError('message is cut off')
      return source.subarray(at, (at += length))
    }
    const takeVarint = () => {
      const length = source.subarray(at, at + 10).findIndex((byte) => byte < 128) + 1
      if (length === 0) throw new RangeError('message is cut off')
      return take(length)
    }
    while (at < source.length) {
      const tag = Number(int.read(takeVarint(), 0n))
      const name = names.find((each) => fields[each][0] === tag >> 3)
      // The signer must know all that is in there.
      if (name === undefined || (tag & 7) !== (fields[name][1] === int ? 0 : 2))
        throw new Error(`unknown field ${tag >> 3}`)
      const content = tag & 7 ? take(Number(int.read(takeVarint(), 0n))) : takeVarint()
      value[name] = fields[name][1].read(content, value[name])
    }
    return value
  }
  return { empty, encode, decode, write: (field, value) => chunk(field, encode(value)), read: decode }
}

const Key = message({ address: [1, bytes], weight: [2, int] })
const Permission = message({
  type: [1, int],
  id: [2, int],
  permission_name: [3, text],
  threshold: [4, int],
  operations: [6, bytes],
  keys: [7, list(Key)],
})

/** The contracts that the wallet signs, with the number of each. */
export const contracts = {
  TransferContract: [1n, message({ owner_address: [1, bytes], to_address: [2, bytes], amount: [3, int] })],
  TriggerSmartContract: [
    31n,
    message({ owner_address: [1, bytes], contract_address: [2, bytes], call_value: [3, int], data: [4, bytes] }),
  ],
  AccountPermissionUpdateContract: [
    46n,
    message({ owner_address: [1, bytes], owner: [2, Permission], actives: [4, list(Permission)] }),
  ],
} as const

const Any = message({ type_url: [1, text], value: [2, bytes] })
const Contract = message({ type: [1, int], parameter: [2, Any], Permission_id: [5, int] })
export const Raw = message({
  ref_block_bytes: [1, bytes],
  ref_block_hash: [4, bytes],
  expiration: [8, int],
  data: [10, bytes],
  contract: [11, list(Contract)],
  timestamp: [14, int],
  fee_limit: [18, int],
})
export const Transaction = message({ raw_data: [1, Raw], signature: [2, list(bytes)] })
export type Transaction = ValueOf<typeof Transaction>
