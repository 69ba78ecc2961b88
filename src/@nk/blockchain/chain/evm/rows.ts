import { BlockchainDef } from '@core/globals'
import { Tools } from '@core/tools'
import { readRows, type Row } from '../../coin/soundRows'
import type { EvmChain } from './EvmChain'
import { textOfMaker } from './metadata'
import type { EvmWire } from './wire'

/** One of the token transfers that a transaction makes. */
export interface TokenTransfer {
  readonly ContractAddress: string
  readonly FromAddress: string
  readonly ToAddress: string
  readonly Amount: string
  readonly InnerIndex: number
}

export const text = (value: unknown): string | undefined =>
  value === undefined || value === null ? undefined : String(value)

export function needed(row: Row, field: string): string {
  const value = text(row[field])
  if (!value) throw new Error(`a row has no ${field}`)
  return value
}
export function whole(value: unknown): number {
  const number = Number(value ?? 0)
  if (!Number.isSafeInteger(number)) throw new Error('a row has no whole number where one belongs')
  return number
}

/** Of smallest units, in decimal. Some servers write hexadecimal, as nodes do. */
function amount(value: unknown): string | undefined {
  const written = text(value)
  return written && /^0x[\da-f]{1,64}$/i.test(written) ? BigInt(written).toString() : written
}

export function receiptStatus(status: string): number {
  const { ACCEPT, FAIL, PENDING } = BlockchainDef.TX_RECEIPT_STATUS
  if (status === '0x1') return ACCEPT
  return status === '0x0' || status === '0x2' ? FAIL : PENDING
}

/** A transaction in the names of the models. */
export function transactionInfo(row: Row, wire: EvmWire) {
  const [list, index, topIndex] = wire.transfers
  const address = (value: unknown): string =>
    value && !wire.keepsAddresses ? Tools.addHexHeader(String(value)) : (text(value) ?? '')
  // Old blocks tell no outcome, and what waits for its block has none
  const status = text(row.status) ?? (whole(row.blockNumber) > 0 ? '0x1' : '')
  const transfers = readRows(row[list], (transfer): TokenTransfer => ({
    ContractAddress: needed(transfer, 'contractAddress'),
    FromAddress: needed(transfer, 'from'),
    ToAddress: needed(transfer, 'to'),
    Amount: amount(needed(transfer, 'value'))!,
    InnerIndex: whole(transfer[index]),
  }))
  return {
    Hash: needed(row, 'hash').toLowerCase(),
    Time: whole(row.time) * 1000,
    FromAddress: address(row.from),
    ToAddress: address(row.to),
    Amount: amount(row.value) ?? '0',
    GasPrice: amount(row.gasPrice),
    GasLimit: amount(row.gasLimit),
    GasUsed: amount(row.gasUsed),
    CumulativeGasUsed: amount(row[wire.cumulativeGas ?? 'cumulativeGasUsed']),
    Nonce: whole(row.nonce),
    ReceiptStatus: receiptStatus(status),
    BlockNumber: whole(row.blockNumber),
    BlockHash: text(row.blockHash),
    ConfirmBlock: whole(row.confirmed),
    ContractStatus: status,
    InnerIndex: whole(row[topIndex]),
    ...(row.contractAddress ? { ContractAddress: String(row.contractAddress) } : {}),
    ...(status === '0x1' && row.logs ? { ContractRunLogs: row.logs } : {}),
    ...(transfers.length > 0 ? { RC20Txs: transfers } : {}),
  }
}
export type TransactionInfo = ReturnType<typeof transactionInfo>

/** A token that an address holds or a search found. Of the build's own tokens, our tables know name and icon better. */
export function tokenInfo(row: Row, chain: EvmChain, standards: readonly string[], isHeld: boolean) {
  const Version = whole(row.Version)
  const Contract = standards[Version] ?? standards[0]!
  const ContractAddress = needed(row, 'address')
  const ours = Object.values(chain.tokens?.[Contract]?.infos ?? {}).find(
    (info) => Version < standards.length && Tools.isSameAddress(info.ContractAddress, ContractAddress),
  )
  const named = { Name: needed(row, 'tokenName'), Symbol: needed(row, 'symbol') }
  const { ProxyContractAddress, StoreContractAddress } = (isHeld && ours) || row
  return {
    Contract,
    Version,
    ContractAddress,
    ...(ours ? { Name: ours.Name, Symbol: ours.Symbol, Icon: ours.Icon } : named),
    // A server may leave them out: then the contract is asked
    Decimal: text(row.decimals) ? whole(row.decimals) : ours?.Decimal,
    IconUrl: text(row.icon) ?? null,
    ...(row.balance === undefined ? {} : { Balance: String(row.balance) }),
    ...(Version === 1 && standards[1] && ProxyContractAddress && StoreContractAddress
      ? { ProxyContractAddress: String(ProxyContractAddress), StoreContractAddress: String(StoreContractAddress) }
      : {}),
  }
}

/** The collection entry of an NFT. */
export function nftInfo(row: Row, { nfts: [erc721, erc1155], rawNftRows }: EvmWire) {
  const id = needed(row, 'tokenId')
  const hex = Tools.addHexHeader(Tools.numberToHexStr(id)) // refuses what is no number
  const TokenID = rawNftRows ? id : hex
  const ContractAddress = needed(row, 'contract')
  const { name, description, imageUrl, animationUrl, externalUrl } = Object(row.metaData) as Row
  const MetaData = {
    Name: textOfMaker(name) || `#${TokenID}`,
    Description: name ? textOfMaker(description) : `${ContractAddress} #${TokenID}`,
    Image: textOfMaker(imageUrl),
    AnimationUrl: textOfMaker(animationUrl),
    ExternalUrl: textOfMaker(externalUrl),
  }
  return {
    ContractAddress,
    TokenID,
    MetaData,
    ...(row.tokenUrl ? { TokenUrl: textOfMaker(row.tokenUrl) } : {}),
    ...(row.time === undefined ? {} : { CollectTime: whole(row.time) }),
    ...(row.type === 'erc721' ? { Contract: erc721, OwnerAddress: text(row.owner) } : {}),
    ...(row.type === 'erc1155' ? { Contract: erc1155, Balance: text(row.balance) } : {}),
  }
}

/** One change of hands in an NFT's history. */
export const nftHistoryInfo = (row: Row, { rawNftRows }: EvmWire) => ({
  From: text(row.from),
  To: text(row.to),
  Hash: needed(row, 'hash'),
  Value: text(row.value) ?? '0',
  BlockNumber: whole(row.blockNumber),
  Time: whole(row.time) * (rawNftRows ? 1 : 1000),
  TxIndex: row.txIndex,
  TxType: row.type === 'erc1155' ? 3 : 2,
})
