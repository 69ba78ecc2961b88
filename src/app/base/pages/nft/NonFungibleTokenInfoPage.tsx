import { Button } from 'antd-mobile'
import { ArrowUpRight, ChevronDown, ChevronUp, Trash2, TriangleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import { APP_EVENT } from '@core/events'
import { _t } from '@core/globals'
import { LIMIT } from '@core/spans'
import { PROMISE_TIMEOUT, Tools } from '@core/tools'
import { type NftHistoryRow, NorvikDAduriRC721Token } from '@nk/blockchain/chain/evm/nft'
import type { NorvikDAduriMultisigTxOrder as Order } from '@nk/blockchain/multisig/order'
import { CSWallet } from '@nk/blockchain/wallet/CSWallet'
import type { NFT } from '@nk/blockchain/wallet/NFTHolder'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import { chainTitle } from '../../ui/chainTitle'
import { ActionLocker } from '../../ui/ActionLocker'
import { NavBarPage } from '../../ui/BasePage'
import { IconButton, ListCell } from '../../ui/controls'
import { Address } from '../../ui/Address'
import { formatAmount } from '../../ui/figures'
import { UIMgr } from '../../ui/navigation/navigation'
import { PullRefresh } from '../../ui/lists/PullRefresh'
import { refreshCoin } from '../payment/refreshCoin'
import { MultisigTxOrderListPrompt } from '../multisigDAduriToken/MultisigTxOrderListPrompt'
import { DeviceCaveat } from '../token/DeviceCaveat'
import { NFTImageComp } from '../token/NFTImageComp'
import { RowView } from '../transaction/parts'
import { NFTAnimationPlayerComp } from './animation'
import { HistoryHead, historyKey, HistoryRow } from './history'
import './nftPages.css'

interface State {
  historyList: readonly NftHistoryRow[]
  isShowHistory: boolean
  /** Null until the contract has answered. */
  isOwned: boolean | null
}

const SHORT_HISTORY = 10
const MOST_PROPERTIES = 100

const isPlain = (value: unknown) => ['string', 'number', 'boolean'].includes(typeof value)

/** Metadata gives a list of {trait_type, value}, or a record of names and values. */
function propertiesOf(attributes: unknown): [name: string, value: string][] {
  const pairs = Array.isArray(attributes)
    ? attributes.map((trait) => [trait?.trait_type, trait?.value])
    : Object.entries(Object(attributes))
  const shown = pairs.filter(([, value]) => isPlain(value)).slice(0, MOST_PROPERTIES)
  return shown.map(([name, value]) => [isPlain(name) ? String(name) : '', String(value)])
}

/** One NFT of a wallet. What its contract says decides whether it can be sent. */
export class NonFungibleTokenInfoPage extends NavBarPage<{ token: NFT }, State> {
  override state: State = { historyList: [], isShowHistory: true, isOwned: null }
  private readonly updateBalanceLocker = new ActionLocker()

  get NFToken(): NFT {
    return this.props.token
  }
  get Wallet(): WalletAccount | null {
    return this.NFToken.BelongToWallet
  }

  override componentDidMount(): void {
    super.componentDidMount()
    this.addEvent(APP_EVENT.hadSendTransaction, () => void this._refreshCurrentInfo())
    this.addEvents([APP_EVENT.MultisigAccountAddTxOrder, APP_EVENT.MultisigAccountRemoveTxOrder], () =>
      this.refreshPage(),
    )
    void this._refreshCurrentInfo()
  }

  async _refreshCurrentInfo(): Promise<void> {
    this.NFToken.getNftTokenHistorysList(SHORT_HISTORY).then(
      (historyList) => this.setState({ historyList }),
      () => this.toastMessage(_t('NFTPage.historyGetError')),
    )
    try {
      await this.waitFor(this.askContract(), { limit: LIMIT.patient })
    } catch (error) {
      console.log('update nft info fail: ', error)
      this.toastMessage(_t(error === PROMISE_TIMEOUT ? 'NFTPage.updateTimeOut' : 'NFTPage.ownerGetError'), 1500)
    }
  }
  private async askContract(): Promise<void> {
    const { NFToken: nft } = this
    this.setState({ isOwned: await nft.refreshIsOwned() })
    if (nft.TokenUrl) await nft.getMetadata()
    this.refreshPage()
  }

  // Sending

  private get sendRoute() {
    const { NFToken, Wallet } = this
    const isSingle = NFToken.isNorvikDAduriRC721Token
    const kind = Wallet?.WalletType
    if (!kind || kind === 'OB') return null
    if (Wallet instanceof CSWallet && Wallet.QRCodeVersion < 3) return null // its requests have no room for the call
    if (kind === 'MultisigAccount') return isSingle ? 'SendDAduriMultisigRC721Page' : 'SendDAduriMultisigRC1155Page'
    return isSingle ? 'SendRC721Page' : 'SendRC1155Page'
  }

  onSendButtonClicked(): void {
    const [first] = this.NFToken.TransactionOrders
    if (!first) this.runInCurrentScene(() => this._updateBalanceAndPushToSendPage())
    else if (this.NFToken.isNorvikDAduriRC721Token) this._pushToCollectMultisigTxOrderSignPage(first)
    else this._promptUnfinishedTxOrderListSheet()
  }
  _updateBalanceAndPushToSendPage(): void {
    const { NFToken: token, sendRoute } = this
    const prepare = async () => {
      await refreshCoin(this, token, { limit: LIMIT.long })
      const way = this.Wallet?.isDAduriMultisigAccount ? { popBackToPageKey: UIMgr.currentScene } : {}
      if (sendRoute) this.pushPage(sendRoute, { token, ...way })
    }
    this.updateBalanceLocker.asyncLockRun(prepare).catch((error: unknown) => console.log('not ready to send: ', error))
  }
  _pushToCollectMultisigTxOrderSignPage(txOrder: Order): void {
    this.pushPage('CollectDAduriMultisigTxSignPage', { txOrder })
  }
  _promptUnfinishedTxOrderListSheet(): void {
    this.showPrompt(
      <MultisigTxOrderListPrompt
        listHolder={this.NFToken}
        onSelectedOrder={(order) => this._pushToCollectMultisigTxOrderSignPage(order)}
        onCreateButtonClicked={() => this._updateBalanceAndPushToSendPage()}
      />,
    )
  }

  // Deleting

  private askToDelete(): void {
    this.showAlert(
      _t('NFTPage.deleteNft'),
      _t('NFTPage.deleteNftMsg'),
      { text: _t('common.cancel'), style: 'cancel' },
      { text: _t('common.delete'), style: 'destructive', onPress: () => this._onDeleteButtonClicked() },
    )
  }
  _onDeleteButtonClicked(): void {
    const { NFToken: removeNft, Wallet } = this
    if (!Wallet) return
    Wallet.removeNFTokenFromWallet(removeNft)
    this.sendEvent(APP_EVENT.hadRemoveNftToken, removeNft)
    this.popPage({ removeNft, forceUpdateNumber: Date.now() })
  }

  // The screen

  override renderNavigationTitle(): ReactNode {
    return Tools.ellipsizeStrMiddle(this.NFToken.Name || 'NFT', 14, 8, '…')
  }
  override navigationRightButton(): ReactNode {
    if (!this.NFToken.isManuallyAdd) return null
    return <IconButton icon={Trash2} label={_t('common.delete')} onPress={() => this.askToDelete()} />
  }
  override renderPage(): ReactNode {
    const { NFToken: nft } = this
    const properties = propertiesOf(nft.Attributes)
    return (
      <PullRefresh onRefresh={() => this._refreshCurrentInfo()} refreshingText={_t('NFTPage.updatingInfo')}>
        <div className="card nft-stage" style={{ backgroundColor: nft.AccessibleBackgroundColor }}>
          {nft.AccessibleAnimationUrl ? (
            <NFTAnimationPlayerComp nftoken={nft} />
          ) : (
            <NFTImageComp nftoken={nft} isAlone />
          )}
        </div>
        {this.renderOwnership()}
        <DeviceCaveat coin={nft} />
        {nft.Description && (
          <div className="card nft-text">
            <small>{_t('NFTPage.makerSays')}</small>
            <h2>{nft.Name}</h2>
            <p>{nft.Description}</p>
          </div>
        )}
        <div className="card nft-text">
          <h2>{_t('NFTPage.details')}</h2>
          <RowView title={_t('NFTPage.tokenID')} value={BigInt(nft.TokenID ?? 0).toString()} />
          <RowView title={_t('NFTPage.tokenStandard')} value={nft.ShowContract} />
          <RowView title={_t('common.blockChain')} value={chainTitle(nft.BelongToChain)} />
          <small>{_t('NFTPage.contractAddress')}</small>
          <Address text={nft.ContractAddress ?? ''} />
        </div>
        {properties.length > 0 && (
          <div className="card nft-text">
            <h2>{_t('NFTPage.properties')}</h2>
            {properties.map(([title, value], i) => (
              <RowView key={i} title={title} value={value} />
            ))}
          </div>
        )}
        {this.renderHistory()}
      </PullRefresh>
    )
  }

  /** How many the wallet has, or who has it now. */
  private renderOwnership(): ReactNode {
    const { NFToken: nft } = this
    const count = nft.Balance.defaultUnit
    if (!(nft instanceof NorvikDAduriRC721Token))
      return (
        <div className="card">
          <RowView title={_t('NFTPage.balance')} value={formatAmount(count)} isWrong={count === '0'} />
        </div>
      )
    if (this.state.isOwned !== false) return null
    return (
      <div className="card wrong">
        <span role="alert">
          <TriangleAlert />
          {_t('NFTPage.ownerAddress')}
        </span>
        <Address text={nft.OwnerAddress ?? ''} />
      </div>
    )
  }

  private renderHistory(): ReactNode {
    const { NFToken: token } = this
    const { historyList, isShowHistory } = this.state
    const toggle = () => this.setState({ isShowHistory: !isShowHistory })
    return (
      <div className="card">
        <button type="button" className="row plain" aria-expanded={isShowHistory} onClick={toggle}>
          <b className="grow">{_t('NFTPage.historyTitle')}</b>
          {isShowHistory ? <ChevronUp /> : <ChevronDown />}
        </button>
        {isShowHistory && (
          <>
            {historyList.length > 0 && <HistoryHead token={token} />}
            {historyList.map((row, i) => (
              <HistoryRow key={historyKey(row, i)} token={token} row={row} onPress={() => this.onMoreListClick()} />
            ))}
            <ListCell title={_t('NFTPage.wholeHistory')} onPress={() => this.onMoreListClick()} />
          </>
        )}
      </div>
    )
  }
  onMoreListClick(): void {
    this.pushPage('NFTHistoryListPage', { token: this.NFToken })
  }

  override renderFoot(): ReactNode {
    const { sendRoute } = this
    if (!this.state.isOwned || !sendRoute) return null
    return (
      <Button block color="primary" onClick={() => this.onSendButtonClicked()}>
        <ArrowUpRight />
        {_t(this.NFToken.TransactionOrders.length > 0 ? 'MultisigEToken.continueUnfinishedTxOrder' : 'NFTPage.send')}
      </Button>
    )
  }
}
