import { Tools } from '@core/tools'
import { chains } from '../chains'

/**
 * Where CREATE2 puts a contract (EIP-1014): no server has to be believed. Salt and the hash of the creation code have
 * 32 bytes. The hash begins with 0xff, on TRON with the first byte of its addresses.
 */
export function create2Address(chain: string, factory: string, salt: string, codeHash: string): string {
  const parts = [factory, salt, codeHash].map((part) => Tools.removeHexHeader(part).toLowerCase())
  if (parts.map(({ length }) => length).join() !== '40,64,64') throw new Error('This is no place for a contract')
  const first = chain === chains.Tron.name ? '41' : 'ff'
  return `0x${Tools.toHash(Tools.hexToBytes(first + parts.join(''))).slice(-40)}`
}
