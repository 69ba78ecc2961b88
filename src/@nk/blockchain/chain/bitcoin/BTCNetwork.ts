import { _t } from '@core/globals'
import type { Callback, Source } from '../../model'
import type { NetworkSpec } from '../../network/ChainNetworkDescriptor'
import { NorvikUtxoClient, type TransactionRow, UtxoNetwork } from '../utxo/NorvikUtxoClient'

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
    const { isConBase, fee = 0, amountTransacted = 0, from, to } = row
    const listed = { ...this.readCommon(row), Amount: String(amountTransacted), ToAddress: to }
    return isConBase
      ? { ...listed, isCoinBase: true, FromAddress: 'CoinBase', TxFee: '0' }
      : { ...listed, FromAddress: from, TxFee: String(fee) }
  }

  override sendRawTx(rawTx: string, callback: Callback<{ readonly transactionHash: string }>): void {
    super.sendRawTx(rawTx, (reply) => {
      const isConflict = reply.error && reply.msg?.includes('txn-mempool-conflict')
      callback(isConflict ? { ...reply, msg: _t('sendTxPage.sendFail_MempoolConflict') } : reply)
    })
  }
}

export class BTCNetwork extends UtxoNetwork {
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
