import { AppConfig, BlockchainDef } from '@core/globals'
import { Tools } from '@core/tools'
import { OKU_COINBASE_TX_CONFIRMATION_BLOCK } from '../../coin/BlockchainTransaction'
import type { Callback, Source } from '../../model'
import type { GasPrices } from '../../network/ChainDataSource'
import type { NetworkSpec } from '../../network/ChainNetworkDescriptor'
import { pageOf } from '../../network/DataServerClient'
import {
  type AddressHistory,
  NorvikUtxoClient,
  type TransactionRow,
  type UnspentRow,
  UtxoNetwork,
} from '../utxo/NorvikUtxoClient'
import { DOVUruvUtil } from './DOVUruvUtil'

/** The web page that shows the chain: by default the one beside the app, which has an origin of its own. */
const okuExplorer = (): string =>
  AppConfig.Settings.explorers.OKU || `${globalThis.location?.protocol}//explorer.${globalThis.location?.host}/explorer`

/** The client of the maker's OKU data server. */
export class NorvikOKUNetwork extends NorvikUtxoClient {
  protected override readonly server = {
    address: 'okuAddress',
    listAddress: 'address',
    link: '/#/Transactionpage?data=',
  }
  protected override readonly leastHeight = DOVUruvUtil.OKUChainForkList.at(-1)!.StartBlock
  override urlToBrowserTransaction(hash: string): string {
    return okuExplorer() + this.server.link + Tools.removeHexHeader(hash)
  }

  /** Where the chain has seen the address's public key; null while it has not. */
  getPublicKeyPos(address: string, callback: Callback<{ address: string; publicKeyPos: string | null }>): void {
    const read = (publicKeyPos: string | null) => ({ address, publicKeyPos })
    this.post('/publickeypos', { addr: address }, callback, read, { otherwise: read(null) })
  }

  /** What waits for a block. */
  getPoolTransactionList(address: string, callback: Callback<AddressHistory>): void {
    const read = (rows: readonly TransactionRow[] | null) => {
      const records = (pageOf(rows) ?? []).map((row) => this.TxDataToObject(row))
      return { address, transactionList: records.filter((record) => record !== null) }
    }
    this.post('/pendingtxs', { addr: address, size: 50 }, callback, read)
  }

  /** The chain has no service for fee rates. */
  override async getRecommendedGasPrices(): Promise<GasPrices> {
    throw new Error('Not ready')
  }

  /** Newly mined coins are settled later than others. */
  override TxDataToObject(row: TransactionRow): Source | null {
    const record = super.TxDataToObject(row)
    const { ACCEPT, PENDING } = BlockchainDef.TX_RECEIPT_STATUS
    if (!record || !row.isConBase) return record
    return { ...record, ReceiptStatus: Number(row.confirmed) > OKU_COINBASE_TX_CONFIRMATION_BLOCK ? ACCEPT : PENDING }
  }
  protected override readUnspent(row: UnspentRow, owner: string): Source {
    return { ...super.readUnspent(row, owner), isCoinBase: row.coinBase ?? false }
  }
}

export class DOVUruvNetwork extends UtxoNetwork {
  declare readonly Network: NorvikOKUNetwork | null
  static override readonly spec: NetworkSpec = {
    list: 'OKU',
    names: { Mainnet: 1, testnet: 1 },
    keys: ['network', 'type', 'sourceConfig?', 'browserUrl?', 'apiUrls?'],
    sources: { NorvikOKU: { type: 'NorvikOKUNetwork', Client: NorvikOKUNetwork, same: ['network', 'type'] } },
    unchecked: true,
  }
}
