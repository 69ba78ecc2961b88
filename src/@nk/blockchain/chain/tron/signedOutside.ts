import { bytesToHex } from '@noble/hashes/utils.js'
import { Tools } from '@core/tools'
import { isSignedBy } from '../evm/signedOutside'
import { Raw, Transaction } from './protobuf'
import { TronUtil } from './util'

/** Throws unless the bytes are this transaction, field for field, signed by the sender's key. */
export function checkSigned({ raw_data }: Transaction, sender: string, txHex: string) {
  const RawTxData = bytesToHex(Tools.hexToBytes(txHex))
  const [signature = ''] = Transaction.decode(Tools.hexToBytes(txHex)).signature
  if (signature.length !== 130) throw new Error('It is not signed.')
  if (bytesToHex(Transaction.encode({ raw_data, signature: [signature] })) !== RawTxData)
    throw new Error('It is another transaction.')
  const Hash = TronUtil.toTronHash(bytesToHex(Raw.encode(raw_data)))
  const parts = { r: signature.slice(0, 64), s: signature.slice(64, 128), v: signature.slice(128) }
  if (!isSignedBy(TronUtil.addressToContractHex(sender), Hash, parts)) throw new Error('Another key has signed it.')
  return { Hash, RawTxData }
}
