import { equalBytes } from '@noble/ciphers/utils.js'
import { bytesToHex } from '@noble/hashes/utils.js'
import { decode, Tagged } from 'cborg'
import { decodeRlp, encodeRlp } from '@nk/blockchain/chain/evm/rlp'
import { CONTRACT_TYPE, type URRequest } from './offlineWallet'

// The request "eth-sign-request" of EIP-4527. All that is shown of a transaction is read from the bytes to sign

export const TAG = { uuid: 37, keyPath: 304 }
const KEY = { requestId: 1, signData: 2, dataType: 3, chainId: 4, keyPath: 5, address: 6 }
const DATA_TYPE = { transaction: 1, typedTransaction: 4 }

const call = ['gasLimit', 'to', 'value', 'data'] as const
/** By the transaction's type: EIP-155, EIP-2930, EIP-1559. Without a chain id, a signature would hold on every chain. */
const layouts = [
  ['nonce', 'gasPrice', ...call, 'chainId', 'r', 's'],
  ['chainId', 'nonce', 'gasPrice', ...call, 'accessList'],
  ['chainId', 'nonce', 'priorityFee', 'gasPrice', ...call, 'accessList'],
] as const

/** `transfer(address,uint256)` of ERC-20. Contracts don't look at the blanks before the address, nor at what follows. */
const TRANSFER = /^a9059cbb[\da-f]{24}([\da-f]{40})([\da-f]{64})/

const whole = (digits: string) => BigInt(`0x0${digits}`).toString()

/** Reads its fields as hexadecimal digits. Throws on anything but a transaction of a known type. */
function fieldsOf(tx: Uint8Array, isTyped: boolean) {
  const [Type, body] = isTyped ? [tx[0]!, tx.subarray(1)] : [0, tx]
  const layout: readonly (typeof layouts)[number][number][] = (isTyped === Type > 0 && layouts[Type]) || []
  const items = decodeRlp(body)
  const isKnown = layout.length > 0 && !(items instanceof Uint8Array) && items.length === layout.length
  if (!isKnown || !equalBytes(encodeRlp(items), body)) throw new Error('no transaction of a known type')
  const field = (name: (typeof layout)[number]) => {
    const item = items[layout.indexOf(name)]
    if (!(item instanceof Uint8Array) || (name !== 'data' && item.length > 32)) throw new Error(`bad ${name}`)
    return bytesToHex(item)
  }
  return { Type, field }
}

/** Throws unless the signature would hold on one chain alone. */
function readTransaction(tx: Uint8Array, isTyped: boolean) {
  const { Type, field } = fieldsOf(tx, isTyped)
  const chainId = Number(whole(field('chainId')))
  if (chainId === 0 || !Number.isSafeInteger(chainId) || (Type === 0 && (field('r') || field('s'))))
    throw new Error('bound to no chain')
  const fees = { MaxFeePerGas: whole(field('gasPrice')), GasLimit: whole(field('gasLimit')) }
  const to = field('to') && `0x${field('to')}`
  return { tx, Type, chainId, ...fees, ...readCall(to, whole(field('value')), field('data')) }
}

/** Coins that go along with a token's transfer must not stay out of sight: then it is no plain transfer. */
function readCall(to: string, value: string, data: string) {
  const [, receiver, amount = ''] = (to && value === '0' && TRANSFER.exec(data)) || []
  const TxData = data && `0x${data}`
  if (receiver) {
    const transfer = { ContractAddress: to, ToAddress: `0x${receiver}`, Amount: whole(amount) }
    return { ...transfer, TxData, TxContractType: CONTRACT_TYPE.TRANSFER }
  }
  const TxContractType = data ? CONTRACT_TYPE.UNDECODE : CONTRACT_TYPE.NONE
  return { ToAddress: to, Amount: value, TxData, TxContractType }
}

/** Its last number, as 3 in m/44'/60'/0'/0/3. Only the signature shows whether the address is there. */
function indexIn(keyPath: unknown): number {
  const steps: unknown = keyPath instanceof Tagged && keyPath.value instanceof Map && keyPath.value.get(1)
  return Array.isArray(steps) ? Number(steps.at(-2)) || 0 : 0
}

/** Throws unless the request names its account. One for anything but a transaction has no `tx`. */
export function readSignRequest(cbor: Uint8Array): URRequest {
  const tags = Tagged.preserve(TAG.uuid, TAG.keyPath)
  const fields: Map<number, unknown> = decode(cbor, { useMaps: true, rejectDuplicateMapKeys: true, tags })
  const [id, signData, address] = [KEY.requestId, KEY.signData, KEY.address].map((key) => fields.get(key))
  if (!(signData instanceof Uint8Array && address instanceof Uint8Array && address.length === 20))
    throw new Error('The request names no account')
  const request = {
    requestId: id instanceof Tagged && id.value instanceof Uint8Array && id.value.length === 16 ? id.value : undefined,
    fromAddress: `0x${bytesToHex(address)}`,
    chainId: Number(fields.get(KEY.chainId) ?? 1),
    AddressIndex: indexIn(fields.get(KEY.keyPath)),
    ToAddress: '',
  }
  const dataType = fields.get(KEY.dataType) ?? DATA_TYPE.transaction
  if (dataType !== DATA_TYPE.transaction && dataType !== DATA_TYPE.typedTransaction) return request
  try {
    return { ...request, ...readTransaction(signData, dataType === DATA_TYPE.typedTransaction) }
  } catch (error) {
    console.log('UR request error: ', error)
    return request
  }
}
