import { AppFileSys } from '@core/files'
import { BlockchainDef, HDownloader } from '@core/globals'
import { Tools } from '@core/tools'
import { isSoundRow } from '../../coin/soundRows'
import type { Callback, Source } from '../../model'
import type { NetworkSpec } from '../../network/ChainNetworkDescriptor'
import { isEmpty, pageOf } from '../../network/DataServerClient'
import { SupportBTC20Token } from './SupportBTC20Token'
import { commonOf, NorvikUtxoClient, type TransactionRow, UtxoNetwork } from '../utxo/NorvikUtxoClient'

export const BTC_NETWORK_NAME = { Mainnet: 'Mainnet', Testnet3: 'Testnet3' } as const

/** The client of the maker's Bitcoin data server. */
export class NorvikBTCNetwork extends NorvikUtxoClient {
  protected override readonly server = {
    address: 'btcAddress',
    listAddress: 'address',
    listPath: '/transactionlist2',
    feeFactors: { standard: 2, fast: 2, fastest: 10 },
    link: '/tx/',
  }

  protected override readListed(row: TransactionRow): Source | null {
    return row.hash ? this.SimpleTxDataToObject(row) : null
  }
  /** The rows of its lists are short: addresses and amount in place of inputs and outputs. */
  SimpleTxDataToObject(row: TransactionRow): Source {
    const { isConBase, fee = 0, amountTransacted = 0, from, to, confirmed } = row
    const isPoolTx = Number(confirmed) < 0
    const listed = { ...commonOf(row), isPoolTx, Amount: String(amountTransacted), ToAddress: to }
    return isConBase
      ? { ...listed, FromAddress: 'CoinBase', TxFee: '0' }
      : { ...listed, FromAddress: from, TxFee: String(fee) }
  }

  /** The BRC-20 tokens that the server knows by a ticker. */
  searchTokenWithName(symbol: string, callback: Callback<SupportBTC20Token[]>): void {
    if (!symbol) return callback({ error: true, msg: 'search brc20 token with empty name.', data: [] })
    const read = (rows: readonly CatalogueRow[] | null) =>
      (pageOf(rows) ?? []).flatMap((row) => this.catalogued(row) ?? [])
    this.get('/brc20/search', { symbol }, callback, read, { isNothing: isEmpty })
  }
  searchTokenWithContractAddress(text: string, callback: Callback<SupportBTC20Token[]>): void {
    this.searchTokenWithName(text, callback)
  }
  private catalogued({ name, symbol, decimals, inscriptionId, icon }: CatalogueRow): SupportBTC20Token | null {
    if (!name || !symbol || !inscriptionId) return null
    if (!isSoundRow({ Name: name, Symbol: symbol, Decimal: Number(decimals) })) return null
    const known = Object.values(BlockchainDef.TOKEN_INFO.BTC20 ?? {}).find((token) =>
      Tools.isSameAddress(token?.InscriptionId, inscriptionId),
    )
    return new SupportBTC20Token({
      Name: known?.Name ?? name,
      Symbol: known?.Symbol ?? symbol,
      Decimal: Number(decimals),
      InscriptionId: inscriptionId,
      IconUrl: icon || null,
      ...(known && { Icon: known.Icon }),
      Network: this.NetworkName,
      ChainID: this.ChainID,
    })
  }

  /** Fetches a token's picture into the file of the path. */
  downloadBrc20Icon(symbol: string, path: string, callback: Callback<string>): void {
    const fail = (reason: unknown) => {
      const message = `downloadBrc20Icon is error: ${reason instanceof Error ? reason.message : reason}`
      console.log(message)
      callback({ error: true, message, data: null })
    }
    const keep = async (file: string) => {
      const { type } = await AppFileSys.read(file)
      if (!type.startsWith('image/')) throw new Error(`no picture, but ${type}`)
      callback({ error: false, message: 'download success', data: await AppFileSys.moveFile(file, path) })
    }
    HDownloader.pushRequest({
      fromUrl: `${this.requestUrl('/brc20/logo')[0]}?symbol=${encodeURIComponent(symbol)}`,
      headers: this.identity,
      onDownloadDone: (file) => void keep(file).catch(fail),
      onDownloadFail: fail,
    })
  }
}

interface CatalogueRow {
  readonly name?: string
  readonly symbol?: string
  readonly decimals?: string | number
  readonly inscriptionId?: string
  readonly icon?: string
}

export class BTCNetwork extends UtxoNetwork {
  declare readonly Network: NorvikBTCNetwork | null
  static override readonly spec: NetworkSpec = {
    list: 'BTC',
    names: { Mainnet: 1, Testnet3: 3 },
    keys: ['url', 'network', 'type?'],
    sources: {
      NorvikBTC: {
        type: 'NorvikBTCNetwork',
        Client: NorvikBTCNetwork,
        needs: ['url'],
        same: ['network', 'type', 'url'],
      },
    },
    unchecked: true,
  }
}
