import { ListChecks } from 'lucide-react'
import type { ReactNode } from 'react'
import { _t } from '@core/globals'
import { LIMIT } from '@core/spans'
import { Tools } from '@core/tools'
import { imageOfChain } from '@nk/blockchain/chain/blockchainTools'
import { isNft } from '@nk/blockchain/wallet/NFTHolder'
import { forgetSentRecords, refreshSentRecords, type SentRecord, sentRecords } from '@nk/blockchain/wallet/sentRecords'
import { EmptyView } from '../../ui/controls'
import { Amount, CoinIcon, headTail } from '../../ui/figures'
import { StateMark } from '../token/TokenTxListCell'
import { receiptStateOf, txRoute } from '../token/txRow'
import { RecordListPage, SortWallet } from './RecordListPage'

const nameOf = (coin: SentRecord['coin']) => (isNft(coin) ? (coin.Name ?? 'NFT') : coin.Symbol)

/** What was sent from this phone, whichever wallet and chain it belongs to. */
export class ManageTransactionListPage extends RecordListPage<SentRecord> {
  protected readonly sortSetting = 'TxListSortType'

  protected async readRecords() {
    const records = await sentRecords()
    // A payment whose coin nobody has opened since would stand as pending for ever
    void refreshSentRecords(records).then(() => this.refreshPage())
    return records
  }
  protected refreshRecords(records: readonly SentRecord[]) {
    return refreshSentRecords(records)
  }
  protected async deleteRecords(records: readonly SentRecord[]) {
    const waiting = records.filter(({ transaction }) => transaction.isWaiting)
    const wait = { busy: _t('manageTxListPage.updating'), limit: LIMIT.usual }
    if (waiting.length > 0) await this.waitFor(refreshSentRecords(waiting), wait).catch(() => {})
    if (forgetSentRecords(records).length > 0) this.toastMessage(_t('manageTxListPage.waitingStay'), 4000)
  }
  protected routeOf({ coin, transaction }: SentRecord) {
    return txRoute(coin, transaction)
  }

  protected coinOf({ coin }: SentRecord) {
    const ofChain = imageOfChain(coin.BelongToChain)
    // Without its picture: the maker's server would hear of each look at this list
    if (isNft(coin)) return { title: nameOf(coin), icon: <CoinIcon image={ofChain} symbol={nameOf(coin)} /> }
    const chain = coin.Contract && ofChain
    return { title: coin.Symbol, icon: <CoinIcon image={coin.ShowIcon} symbol={coin.Symbol} chain={chain} /> }
  }
  protected renderRecord({ wallet, coin, transaction }: SentRecord): ReactNode {
    const isMasked = this.isPinCodeLocked(wallet) || !transaction.FromAddress
    const [label, address] = isMasked ? ['--', '-------'] : [_t('coinPage.to'), transaction.ShowToAddress]
    const amount = isMasked || transaction.isNFTTransaction ? '' : transaction.AmountString().defaultUnit
    return (
      <>
        <small>
          <bdi>{this.sortType === SortWallet ? nameOf(coin) : wallet.NameForTitle}</bdi>
        </small>
        <span className="pair">
          <span>
            {isMasked ? '--' : _t('manageTxListPage.actionSend')} <b>{isMasked ? '--' : <Amount text={amount} />}</b>{' '}
            <span className="symbol">{nameOf(coin)}</span>
          </span>
          <StateMark state={receiptStateOf(transaction)} />
        </span>
        <small className="pair">
          <span>{`${label}: ${headTail(address, 8, 8)}`}</span>
          <time>{Tools.formatTimeStamp(transaction.Time)}</time>
        </small>
      </>
    )
  }
  protected renderEmpty(): ReactNode {
    return <EmptyView icon={ListChecks} title={_t('manageTxListPage.noTxRecorder')} />
  }
}
