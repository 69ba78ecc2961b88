import type { AbiFunction } from 'viem'
import type { Abi } from './Chain'
import { AbiLib } from './evm/abi'

/** Calls of contracts by the names of their functions. Null for a function that the contract lacks. */
export const BlockchainTools = {
  abiFromListWithName: (abi: Abi, name: string): AbiFunction | null =>
    abi.find((entry): entry is AbiFunction => entry.type === 'function' && entry.name === name) ?? null,

  encodeAbiMethodData(abi: Abi, name: string, values: readonly unknown[]): string | null {
    const entry = BlockchainTools.abiFromListWithName(abi, name)
    return entry && AbiLib.encodeMethod(entry, values)
  },
  decodeAbiMethodData(abi: Abi, name: string, data: string): unknown[] | null {
    const entry = BlockchainTools.abiFromListWithName(abi, name)
    return entry && AbiLib.decodeCall(entry, data)
  },
}
