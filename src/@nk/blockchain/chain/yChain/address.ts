import { Tools } from '@core/tools'
import type { Source } from '../../model'

// Records, requests and transactions carry "0x" and 40 digits; people read and type "0xych" and the same digits

const toMachineAddress = (address?: string | null): string =>
  address ? `0x${address.toLowerCase().replace(/^(0x)?(ych)?/, '')}` : ''

export const yChainAddresses = {
  toMachineAddress,
  /** "0x0" stands for the missing recipient of a contract's creation. */
  toHumanAddress: (address?: string | null): string =>
    !address || address === '0x0' ? (address ?? '') : `0xych${toMachineAddress(address).slice(2)}`,

  /** Forms ask strictly, with their network's name: what a person enters must say that it is meant for this chain. */
  isValidatdAduriAddress(address: string, strict: boolean | string = false): boolean {
    if (!address.startsWith('0x') || (strict && !/^0xych/i.test(address))) return false
    return /^0x[\da-f]{40}$/.test(toMachineAddress(address))
  },
  isSameAddress: (a?: string | null, b?: string | null): boolean =>
    Tools.isSameAddress(toMachineAddress(a), toMachineAddress(b)),
}

/** The record of a transaction, with its addresses as the chain knows them. */
export function inMachineForm(source: Source): Source {
  const given = ['FromAddress', 'ToAddress', 'ContractAddress'].filter((field) => source[field])
  return { ...source, ...Object.fromEntries(given.map((field) => [field, toMachineAddress(String(source[field]))])) }
}
