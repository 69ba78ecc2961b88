import { keccak_256 } from '@noble/hashes/sha3.js'
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js'
import { BigNumber } from '@core/bigNumber'
import { secp256k1 } from '@core/keyCode'
import { Tools } from '@core/tools'
import { ask, type Callback } from '../../model'
import { BlockchainTools } from '../abiTools'
import type { Abi } from '../Chain'
import { unitsOf } from '../units'
import { AbiLib, type AbiCoder } from './abi'
import { toChecksumAddress } from './address'
import type { Signature } from './codec'
import { decodeRlp } from './rlp'
import type { EvmDataSource, RpcRequest } from './source'

/** In wei. */
const unitMap = {
  wei: 1,
  kwei: 1e3,
  babbage: 1e3,
  mwei: 1e6,
  lovelace: 1e6,
  gwei: 1e9,
  shannon: 1e9,
  nano: 1e9,
  szabo: 1e12,
  micro: 1e12,
  finney: 1e15,
  milli: 1e15,
  ether: 1e18,
  kether: 1e21,
  grand: 1e21,
  mether: 1e24,
  gether: 1e27,
  tether: 1e30,
}
const units = unitsOf(unitMap, { coin: 'ether', toSmallest: 'toWei', toCoin: 'toEther', fromFiat: 'fiatToWei' })

const machineForm = (address: string): string => Tools.addHexHeader(address.toLowerCase())

/** One letter case, or the mixed case of EIP-55, which catches typing errors. */
function isValidatdAduriAddress(address: string): boolean {
  if (!/^0x[0-9a-f]{40}$/i.test(address) || address[1] !== 'x') return false
  const digits = address.slice(2)
  return digits === digits.toLowerCase() || digits === digits.toUpperCase() || address === toChecksumAddress(address)
}

const rpcRequest = (method: string, params: readonly unknown[]): RpcRequest => ({
  jsonrpc: '2.0',
  method,
  params,
  id: 1 + Math.floor(Math.random() * 1000),
})

async function callRpcMethod<T = string>(
  client: Pick<EvmDataSource, 'callRpc'> | null | undefined,
  method: string,
  params: readonly unknown[],
): Promise<T> {
  if (!client) throw new Error('null network to call')
  return (await ask<unknown>((callback) => client.callRpc(rpcRequest(method, params), callback))) as T
}

/** A question to a contract. */
export interface ContractRead {
  readonly toContractAddress: string
  readonly abiList: Abi
  readonly methodName: string
  readonly values?: readonly unknown[]
  readonly from?: string
  /** The node's name for `eth_call`, where it has one of its own. */
  readonly rpcMethod?: string
}

/** The answer's outputs in order. */
async function callAbiMethod(
  client: Pick<EvmDataSource, 'callRpc'> | null | undefined,
  { toContractAddress: to, abiList, methodName, values = [], from, rpcMethod = 'eth_call' }: ContractRead,
  coder: AbiCoder = AbiLib,
): Promise<unknown[]> {
  const entry = BlockchainTools.abiFromListWithName(abiList, methodName)
  if (!entry) throw new Error(`The contract has no ${methodName}`)
  const data = coder.encodeMethod(entry, values)
  const result = await callRpcMethod(client, rpcMethod, [{ ...(from && { from }), to, data }, 'latest'])
  return coder.decodeMethod(entry, result)
}

const txFields = ['nonce', 'gasPrice', 'gasLimit', 'to', 'value', 'data']
const signatureFields = ['v', 'r', 's']

/** Names the items of a decoded list; an empty one gives no key. */
function format_fields(names: readonly string[], items: readonly Uint8Array[], toHex: boolean, prefix: boolean) {
  const form = (item: Uint8Array) => (toHex ? (prefix ? '0x' : '') + bytesToHex(item) : item)
  const filled = names.map((name, i) => [name, items[i]] as const).filter(([, item]) => item?.length)
  return Object.fromEntries(filled.map(([name, item]) => [name, form(item!)]))
}

/** The fields and the signature of a signed transaction of the first type. */
function unsignRawTx(rawTx: string | Uint8Array, toHex = true, prefixTxData = true, prefixSignature = false) {
  if (typeof rawTx !== 'string' && !(rawTx instanceof Uint8Array))
    throw new Error('TypeError: raw transaction must be either a Buffer or hex-encoded String value')
  const items = decodeRlp(typeof rawTx === 'string' ? Tools.hexToBytes(rawTx) : rawTx)
  if (items instanceof Uint8Array) throw new Error('TypeError: raw transaction is not RLP encoded')
  if (items.length < txFields.length + signatureFields.length)
    throw new Error('FormatError: RLP encoded raw transaction contains too few data fields')
  const fields = items as Uint8Array[]
  const v = Number(`0x${bytesToHex(fields[txFields.length]!)}`)
  return {
    txData: {
      ...format_fields(txFields, fields, toHex, prefixTxData),
      chainId: Math.max(0, Math.floor((v - 35) / 2)),
    },
    signature: format_fields(signatureFields, fields.slice(txFields.length), toHex, prefixSignature),
  }
}

/** Who signed the plain hash of a text. */
async function verifySignatureAddress(message: string, { r, s, v }: Signature): Promise<string> {
  const [r32, s32] = [r, s].map((part) => Tools.removeHexHeader(part).padStart(64, '0'))
  const recovery = Number(`0x${Tools.removeHexHeader(v)}`) % 27 // 27 and 28, or 0 and 1
  const signature = secp256k1.Signature.fromHex(`${r32}${s32}`).addRecoveryBit(recovery)
  const publicKey = signature.recoverPublicKey(keccak_256(utf8ToBytes(message))).toBytes(false)
  return `0x${bytesToHex(keccak_256(publicKey.subarray(1)).subarray(12))}`
}

export const NorvikDAduriUtil = {
  ...units,
  toGwei: (amount: string | number, unit = 'ether'): string => units.unitToUnit(amount, unit, 'gwei'),
  /** To whole coins of 18 decimals. */
  toDefault18: units.toEther,

  isValidatdAduriAddress,
  toChecksumAddress,
  isChecksumAddress: (address: string): boolean => address === toChecksumAddress(address),
  toMachineAddress: machineForm,
  toHumanAddress: machineForm,

  toHash: Tools.toHash,
  bufferToHex: (bytes: Uint8Array): string => '0x' + bytesToHex(bytes),
  format_fields,
  unsignRawTx,
  verifySignatureAddress,

  callRpcMethod,
  callAbiMethod,
}

/** A chain's general estimate. Transactions ask the node about themselves instead. */
export const gasEstimate =
  (client: () => { getEstimatedGas(transaction: unknown, callback: Callback<string | number>): void } | null) =>
  (transaction: unknown, callback: Callback<string>): void => {
    const source = client()
    if (!source) return callback({ error: true, msg: 'No server is set for this network.', data: null })
    source.getEstimatedGas(transaction, ({ error, msg, data }) => {
      if (error || !data) return callback({ error: true, msg: msg || 'The server gave no estimate.', data: null })
      const gas = BigNumber(data)
      // The server says one unit too much for a plain transfer, and a huge number when it doesn't know
      const adjusted = data === '0x5209' ? '21000' : gas.gt(4_000_000) ? '-1' : gas.toFixed()
      callback({ error: false, msg: '', data: adjusted })
    })
  }
