import { BigNumber } from '@core/bigNumber'
import { Tools } from '@core/tools'
import type { AbiFunction, AbiParameter, Hex } from 'viem'
import { decodeAbiParameters, decodeFunctionData, encodeFunctionData, parseAbi } from 'viem/utils'

const isWhole = (type: string) => /^u?int\d*$/.test(type)
const arrayOf = /^(.*)\[\d*\]$/

/** Callers give numbers as text or big numbers, and addresses in any case. */
function toAbi({ type, ...parameter }: AbiParameter, value: unknown): unknown {
  const [, item] = arrayOf.exec(type) ?? []
  if (item !== undefined) return (value as unknown[]).map((one) => toAbi({ ...parameter, type: item }, one))
  if (type === 'tuple') {
    const { components = [] } = parameter as { components?: readonly AbiParameter[] }
    const field = ({ name }: AbiParameter, i: number) => Reflect.get(value as object, Array.isArray(value) ? i : name!)
    return components.map((component, i) => toAbi(component, field(component, i)))
  }
  if (isWhole(type)) return BigInt(value instanceof BigNumber ? value.toFixed() : (value as string | number | bigint))
  if (type === 'address') return Tools.addHexHeader(String(value).toLowerCase())
  if (type.startsWith('bytes') && typeof value === 'string') return Tools.addHexHeader(value)
  return value
}

/** All integers come back as big numbers, whatever their size. */
function fromAbi(value: unknown): unknown {
  if (typeof value === 'bigint' || typeof value === 'number') return BigNumber(String(value))
  if (Array.isArray(value)) return value.map(fromAbi)
  if (typeof value !== 'object' || value === null) return value
  return Object.fromEntries(Object.entries(value).map(([name, one]) => [name, fromAbi(one)]))
}

/** The standard coder of contract calls. It takes one entry of an interface, since names may be overloaded. */
export const AbiLib = {
  encodeMethod: (entry: AbiFunction, values: readonly unknown[]): Hex =>
    encodeFunctionData({ abi: [entry], args: entry.inputs.map((input, i) => toAbi(input, values[i])) }),

  /** The outputs in order. */
  decodeMethod: (entry: AbiFunction, result: string): unknown[] =>
    decodeAbiParameters(entry.outputs, Tools.addHexHeader(result) as Hex).map(fromAbi),

  /** The arguments of a call. */
  decodeCall: (entry: AbiFunction, data: string): unknown[] =>
    (decodeFunctionData({ abi: [entry], data: Tools.addHexHeader(data) as Hex }).args ?? []).map(fromAbi),
}
export type AbiCoder = Pick<typeof AbiLib, 'encodeMethod' | 'decodeMethod'>

/** Callers take entries 2, 3 and 4 by position. */
export const ERC20 = parseAbi([
  'function totalSupply() view returns (uint256)',
  'function balanceOf(address owner) view returns (uint256)',
  'function name() view returns (string)',
  'function symbol() view returns (string)',
  'function decimals() view returns (uint8)',
  'function transfer(address to, uint256 value) returns (bool)',
  'function approve(address spender, uint256 value) returns (bool)',
  'function allowance(address owner, address spender) view returns (uint256)',
  'function transferFrom(address from, address to, uint256 value) returns (bool)',
  'event Transfer(address indexed from, address indexed to, uint256 value)',
  'event Approval(address indexed owner, address indexed spender, uint256 value)',
])
