import type { MultisigConfig } from '@app/okuwallet/baseAppConfig'
import { _t } from '@core/globals'
import { Tools } from '@core/tools'
import { AbiLib } from '../chain/evm/abi'
import { create2Address } from '../chain/evm/create2'
import type { AccountCall } from './network'

// What the phone works out from an entry of the build. A server's answer in its place could have partners sign away
// their own money, or show a thief's address as the account's. Null where the entry doesn't say how: then servers must be believed

const hashOf = (types: string, values: readonly unknown[]): string =>
  `0x${Tools.toHash(Tools.hexToBytes(AbiLib.encodeValues(types, values)))}`

type OrderHash = (chainId: number, account: string, call: AccountCall, nonce: number) => string

/** By `HashKind`. Each binds chain and account, so a signature is worth nothing anywhere else. */
const hashes: Readonly<Record<string, OrderHash>> = {
  call(chainId, account, { to, value, data }, nonce) {
    const dataHash = `0x${Tools.toHash(Tools.hexToBytes(data))}`
    const types = 'uint256, address, address, uint256, bytes32, uint256'
    return hashOf(types, [chainId, account, to, value, dataHash, nonce])
  },
}

/** What the partners of an account sign to have it make a call. Addresses are in the contracts' form. */
export function orderHash(entry: MultisigConfig, account: string, call: AccountCall, nonce: number): string | null {
  const { ChainID, HashKind } = entry
  if (!HashKind) return null
  const hash = hashes[HashKind]
  if (!ChainID || !hash) throw new Error(_t('MultisigEToken.noHashKind'))
  return hash(ChainID, account, call, nonce)
}

/** Where a factory puts an account, from the arguments of `createProxyWithNonce`. */
export function accountAddress(
  chain: string,
  factory: string,
  { AccountCodeHash }: MultisigConfig,
  creation: readonly unknown[],
): string | null {
  if (!AccountCodeHash) return null
  return create2Address(chain, factory, hashOf('address, bytes, uint256', creation), AccountCodeHash)
}
