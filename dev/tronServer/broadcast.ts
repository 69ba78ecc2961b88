import { utils } from 'tronweb'

interface ProtoTransaction {
  getRawData(): { serializeBinary(): Uint8Array; getContractList(): { getType(): number }[] }
  getSignatureList_asU8(): Uint8Array[]
}
declare global {
  /** The library keeps its message classes here. */
  var TronWebProto: { Transaction: { deserializeBinary(bytes: Uint8Array): ProtoTransaction } }
}

const contractTypes = {
  1: 'TransferContract',
  31: 'TriggerSmartContract',
  46: 'AccountPermissionUpdateContract',
} as const
const isKnown = (type: number): type is keyof typeof contractTypes => type in contractTypes

export interface Permission {
  type?: string
  id?: number
  permission_name: string
  threshold: number
  keys: { address: string; weight: number }[]
}
/** TRON's JSON form of the raw data, as the library reads it. Addresses are 21 bytes in hexadecimal. */
interface RawData {
  ref_block_bytes: string
  ref_block_hash: string
  expiration: number
  fee_limit: number
  contract: {
    Permission_id: number
    parameter: {
      value: {
        owner_address: string
        to_address?: string
        amount?: number
        contract_address?: string
        call_value?: number
        data?: string
        owner?: Permission
        actives?: Permission[]
      }
    }
  }[]
}
export type Broadcast = ReturnType<typeof readBroadcast>

/** Reads a signed transaction with the chain's own library. */
export function readBroadcast(hex: string) {
  const bytes = Buffer.from(hex.replace(/^0x/, ''), 'hex')
  const transaction = TronWebProto.Transaction.deserializeBinary(bytes)
  const rawBytes = Buffer.from(transaction.getRawData().serializeBinary())
  if (!bytes.includes(rawBytes)) throw new Error('The raw data is not in its one valid form')
  const [contract, more] = transaction.getRawData().getContractList()
  const type = contract?.getType() ?? 0
  if (more || !isKnown(type)) throw new Error('A transaction holds one contract of a known type')

  const raw: RawData = utils.deserializeTx.deserializeTransaction(contractTypes[type], rawBytes.toString('hex'))
  const id = Buffer.from(utils.crypto.SHA256([...rawBytes])).toString('hex')
  const signatures = transaction.getSignatureList_asU8().map((signature) => Buffer.from(signature).toString('hex'))
  return {
    id,
    type: contractTypes[type],
    raw,
    permissionId: raw.contract[0]!.Permission_id,
    value: raw.contract[0]!.parameter.value,
    /** The network counts 64 bytes for the result. */
    size: bytes.length + 64,
    signers: signatures.map((signature) => utils.address.fromHex(utils.crypto.ecRecover(id, signature))),
  }
}
