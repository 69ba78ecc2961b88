/*
 * Turns typed values into the hexadecimal data of contract calls, and answers back into values.
 * Encoding and decoding both recurse: a list hands each value to the coder of single values, which
 * calls the list coder again for arrays and tuples. In a list, a value of fixed size stands in
 * place, while a late one leaves a word that says where it begins. A function's selector is the
 * start of the hash of its signature, and it stands before the arguments without counting in those
 * places. Interface entries are built from short text when the module loads.
 */
import { keccak_256 } from '@noble/hashes/sha3.js'
import { bytesToHex, hexToBytes, utf8ToBytes } from '@noble/hashes/utils.js'
import { BigNumber } from '@core/bigNumber'
import { Tools } from '@core/tools'
import type { Abi, AbiEvent, AbiFunction, AbiParameter, Hex } from 'viem'
import { toChecksumAddress } from './address'

// The standard coder of contract calls: https://docs.soliditylang.org/en/latest/abi-spec.html
// Data is hexadecimal text without "0x", in words of 32 bytes

const WORD = 64 // digits

interface Shape {
  /** Of an array: its items, and their number where the type fixes it. */
  item?: AbiParameter
  /**
   * Undefined for `uint256[]`, but also for a type that is no array, so `item` has to be looked at
   * first.
   */
  length?: number
  /** Of a tuple. */
  components: readonly AbiParameter[]
}

function shapeOf(parameter: AbiParameter): Shape {
  const { components = [] } = parameter as { components?: readonly AbiParameter[] }
  // The greedy first group leaves the last pair of brackets to the second, so arrays are taken
  // apart from the outside: `uint256[2][]` is a list of any length whose items are `uint256[2]`.
  const [, type, length] = /^(.+)\[(\d*)\]$/.exec(parameter.type) ?? []
  // The item copies the whole parameter, so the items of `tuple[]` keep their components.
  return type
    ? { item: { ...parameter, type }, length: length ? Number(length) : undefined, components }
    : { components }
}

/** Such values stand behind the others, which hold their places. */
function isDynamic(parameter: AbiParameter): boolean {
  const { item, length, components } = shapeOf(parameter)
  // A fixed number of items is not enough: `uint256[2]` stands in place, but `string[2]` is late
  // because its items are.
  if (item) return length === undefined || isDynamic(item)
  return parameter.type === 'tuple' ? components.some(isDynamic) : /^(string|bytes)$/.test(parameter.type)
}

/**
 * Takes no negative number, whose minus sign would land among the digits; `encode` wraps such
 * numbers first.
 */
const word = (value: bigint | number): string => value.toString(16).padStart(WORD, '0')
/**
 * Fills to the right up to whole words: 6 digits become 64, 66 become 128, and empty text stays
 * empty.
 */
const fill = (digits: string): string => digits.padEnd(Math.ceil(digits.length / WORD) * WORD, '0')

/** The type of a whole number: whether it may be negative, and its bits. */
function wholeType(type: string): { isSigned: boolean; bits: number } | null {
  // `uint8` gives "u" and "8", `int` gives two empty texts and so 256 bits. For other types
  // nothing matches, and `bits` is undefined.
  const [, unsigned, bits] = /^(u?)int(\d*)$/.exec(type) ?? []
  return bits === undefined ? null : { isSigned: !unsigned, bits: Number(bits || 256) }
}

function encodeList(parameters: readonly AbiParameter[], values: readonly unknown[]): string {
  const parts = parameters.map((parameter, i) => ({ data: encode(parameter, values[i]), isLate: isDynamic(parameter) }))
  // Where the first late value begins, in bytes, hence the division of digits by 2. For an address
  // and a string, the heads take 64 + 64 digits, so the string's place is 64, written as a word
  // ending in 40.
  let end = parts.reduce((sum, { data, isLate }) => sum + (isLate ? WORD : data.length), 0) / 2
  const heads = parts.map(({ data, isLate }) => {
    if (!isLate) return data
    const place = word(end)
    end += data.length / 2
    return place
  })
  // The late values must follow in the order in which their places were given out above.
  return heads.join('') + parts.map(({ data, isLate }) => (isLate ? data : '')).join('')
}

/** Callers give numbers as text or big numbers, and addresses in any case. */
function encode(parameter: AbiParameter, value: unknown): string {
  const { type } = parameter
  const { item, length, components } = shapeOf(parameter)
  const refuse = () => new Error(`This is no ${type}: ${String(value)}`)
  if (item) {
    // A fixed length must be met exactly; without one, the array's own length passes.
    if (!Array.isArray(value) || value.length !== (length ?? value.length)) throw refuse()
    const data = encodeList(Array(value.length).fill(item), value)
    // The number of items stands before the list, and places within the list count from behind
    // that number.
    return length === undefined ? word(value.length) + data : data
  }
  if (type === 'tuple') {
    // A tuple may come as an array, read by position, or as an object, read by the components'
    // names.
    const field = ({ name }: AbiParameter, i: number) => Reflect.get(value as object, Array.isArray(value) ? i : name!)
    return encodeList(components, components.map(field))
  }
  if (type === 'bool') return word(value ? 1 : 0)
  if (type === 'address') {
    const digits = Tools.removeHexHeader(String(value)).toLowerCase()
    if (!/^[0-9a-f]{40}$/.test(digits)) throw refuse()
    return digits.padStart(WORD, '0')
  }
  const whole = wholeType(type)
  if (whole) {
    // `toFixed` writes all digits. The plain text of a large BigNumber, such as "1e+21", would
    // make `BigInt` throw, as a fraction does.
    const number = BigInt(value instanceof BigNumber ? value.toFixed() : (value as string | number | bigint))
    const { isSigned, bits } = whole
    // Wrapping to the type's bits changes a number that doesn't fit: 256 as `uint8` becomes 0 and
    // is refused, while -128 as `int8` stays the same.
    if ((isSigned ? BigInt.asIntN : BigInt.asUintN)(bits, number) !== number) throw refuse()
    // Negative numbers become their two's complement over the full word, so -1 is 64 times "f".
    return word(BigInt.asUintN(256, number))
  }
  if (type === 'string') return encodeBytes(utf8ToBytes(String(value)))
  const bytes = value instanceof Uint8Array ? value : hexToBytes(Tools.removeHexHeader(String(value)))
  if (type === 'bytes') return encodeBytes(bytes)
  // `bytes4` wants exactly 4 bytes; a shorter value isn't filled up to the size of its type.
  if (type !== `bytes${bytes.length}`) throw refuse()
  // Fixed bytes stand at the left of their word, unlike numbers and addresses.
  return fill(bytesToHex(bytes))
}
/**
 * The length counts the bytes before filling, so the reader can tell content from zeros.
 */
const encodeBytes = (bytes: Uint8Array): string => word(bytes.length) + fill(bytesToHex(bytes))

/** Reads from one list of values: places of late values count from its start. Answers come from servers: all is bounded. */
class Reader {
  constructor(
    private readonly data: string,
    private at = 0,
  ) {}

  /**
   * `slice` gives a shorter text at the end instead of failing, so the length has to be checked.
   */
  take(digits: number): string {
    const text = this.data.slice(this.at, this.at + digits)
    if (text.length < digits) throw new Error('The answer of the contract is cut off')
    this.at += digits
    return text
  }
  count(): number {
    // Compared while still a BigInt: a huge number from a server throws here, before it can size
    // an array or lose digits in `Number`.
    const number = BigInt('0x' + this.take(WORD))
    if (number > this.data.length) throw new Error('The answer of the contract is cut off')
    return Number(number)
  }
  list(parameters: readonly AbiParameter[]): unknown[] {
    // Cut before any head is read, since places count from the list's start. They are in bytes, so
    // they are doubled; a late value gets its own reader, and this one moves on by just the
    // place's word.
    const from = this.data.slice(this.at)
    return parameters.map((parameter) =>
      isDynamic(parameter) ? new Reader(from, this.count() * 2).value(parameter) : this.value(parameter),
    )
  }

  /** All integers are big numbers, whatever their size. */
  value(parameter: AbiParameter): unknown {
    const { type } = parameter
    const { item, length, components } = shapeOf(parameter)
    // For an array of open length, the count is read first, so the list starts behind it.
    if (item) return this.list(Array(length ?? this.count()).fill(item))
    if (type === 'tuple') {
      const values = this.list(components)
      // One nameless component makes the whole tuple an array, as its value would have no key.
      const isNamed = components.length > 0 && components.every(({ name }) => name)
      return isNamed ? Object.fromEntries(components.map(({ name }, i) => [name, values[i]])) : values
    }
    if (type === 'string') return new TextDecoder().decode(hexToBytes(this.take(this.count() * 2)))
    if (type === 'bytes') return '0x' + this.take(this.count() * 2)
    const digits = this.take(WORD)
    if (type === 'bool') return BigInt('0x' + digits) !== 0n
    if (type === 'address') return toChecksumAddress(digits.slice(-40))
    const whole = wholeType(type)
    // What is left is `bytes` with a number: `bytes4` takes the first 8 digits of the word.
    if (!whole) return '0x' + digits.slice(0, Number(type.slice('bytes'.length)) * 2)
    const number = BigInt('0x' + digits)
    return BigNumber(String(whole.isSigned ? BigInt.asIntN(whole.bits, number) : number))
  }
}

/** How the signature of a function writes a type. */
const plainType = (parameter: AbiParameter): string =>
  parameter.type.replace(/^tuple/, () => `(${shapeOf(parameter).components.map(plainType).join()})`)
/**
 * Types are hashed as written, so an entry must say `uint256` and not `uint`. Names of parameters
 * don't count: `transfer(address,uint256)` gives a9059cbb.
 */
const selector = ({ name, inputs }: AbiFunction): string =>
  bytesToHex(keccak_256(utf8ToBytes(`${name}(${inputs.map(plainType).join()})`)).subarray(0, 4))

/** Takes one entry of an interface, since names may be overloaded. */
export const AbiLib = {
  encodeMethod: (entry: AbiFunction, values: readonly unknown[]): Hex =>
    `0x${selector(entry)}${encodeList(entry.inputs, values)}`,

  /** The outputs in order. */
  decodeMethod: (entry: AbiFunction, result: string): unknown[] =>
    new Reader(Tools.removeHexHeader(result)).list(entry.outputs),

  /** The arguments of a call. */
  decodeCall(entry: AbiFunction, data: string): unknown[] {
    const digits = Tools.removeHexHeader(data)
    if (digits.slice(0, 8).toLowerCase() !== selector(entry)) throw new Error(`This is no call of ${entry.name}`)
    // Without cutting off the selector's 8 digits, every word and place would be read from the
    // wrong spot.
    return new Reader(digits.slice(8)).list(entry.inputs)
  },

  /** As contracts' `abi.encode` does it. Types are listed as in `method`. */
  encodeValues: (types: string, values: readonly unknown[]): Hex => `0x${encodeList(parameters(types), values)}`,
}
export type AbiCoder = Pick<typeof AbiLib, 'encodeMethod' | 'decodeMethod'>

/**
 * Splits at a comma with one space: "address to, uint256 value" gives two parameters, and empty
 * text gives none. Tuples can't be written this way, as no components are set.
 */
const parameters = (list: string): AbiParameter[] =>
  list.split(', ').flatMap((one) => {
    const [type, name] = one.split(' ')
    return type ? { type, name } : []
  })
export const method = (name: string, inputs: string, output: string, isRead = false): AbiFunction => ({
  type: 'function',
  name,
  inputs: parameters(inputs),
  outputs: parameters(output),
  stateMutability: isRead ? 'view' : 'nonpayable',
})
/**
 * The indexed parameters come first, in the order given, and then the others.
 */
const event = (name: string, indexed: string, value: string): AbiEvent => ({
  type: 'event',
  name,
  inputs: [...parameters(indexed).map((one) => ({ ...one, indexed: true })), ...parameters(value)],
})

/**
 * Each read decodes to a list of one value, and `decimals` too comes as a big number.
 */
export const ERC20 = [
  method('totalSupply', '', 'uint256', true),
  method('balanceOf', 'address owner', 'uint256', true),
  method('name', '', 'string', true),
  method('symbol', '', 'string', true),
  method('decimals', '', 'uint8', true),
  method('transfer', 'address to, uint256 value', 'bool'),
  method('approve', 'address spender, uint256 value', 'bool'),
  method('allowance', 'address owner, address spender', 'uint256', true),
  method('transferFrom', 'address from, address to, uint256 value', 'bool'),
  event('Transfer', 'address from, address to', 'uint256 value'),
  event('Approval', 'address owner, address spender', 'uint256 value'),
] as const satisfies Abi
