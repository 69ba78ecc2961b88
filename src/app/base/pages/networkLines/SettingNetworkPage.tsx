import { Check, Plus, RefreshCw } from 'lucide-react'
import { Fragment } from 'react'
import { _t, RedEvave, StoreMgr } from '@core/globals'
import { LIMIT } from '@core/spans'
import { PROMISE_TIMEOUT } from '@core/tools'
import type { NetworkMember } from '@nk/blockchain/chain/chains'
import * as change from '@nk/blockchain/facade/lineChange'
import type { ChainNetworkDescriptor as Line, NetworkConfig } from '@nk/blockchain/network/ChainNetworkDescriptor'
import { chainOfNetwork } from '@nk/blockchain/network/chainNetworkSet'
import { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import { hangingOn } from '@nk/blockchain/wallet/holding'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import { NavBarPage } from '../../ui/BasePage'
import { IconButton } from '../../ui/controls'
import { SwipeToDelete } from '../../ui/lists/SwipeToDelete'
import { lossesIn, stepsBefore } from '../coinManagement/openEnds'
import { AddRpcView } from './AddRpcView'
import { hurdleOf, type LineRow, type Section, sectionsOf } from './lines'
import { ethLines } from './rpcOutcome'
import { whyFailed } from '../../ui/whyFailed'
import './networkLines.css'

/** The lines of one wallet, or without one those of the app. */
export class SettingNetworkPage extends NavBarPage<{ wallet?: WalletAccount }> {
  private updatingNetwork = false

  private get NetworkMgr() {
    return RedEvave.Blockchain.NetworkMgr
  }
  private isSelected(member: NetworkMember, line: Line): boolean {
    return line.isSameNetwork((this.props.wallet ?? RedEvave.Blockchain)[member])
  }

  override renderNavigationTitle() {
    return _t('settingPage.networkSelect')
  }
  override navigationRightButton() {
    const update = () => void this.onUpdateNetworkListButtonClicked()
    return <IconButton icon={RefreshCw} label={_t('settingNetworkPage.updateList')} onPress={update} />
  }
  override renderPage() {
    const { wallet } = this.props
    return (
      <>
        <p className="card info">{_t(wallet ? 'settingNetworkPage.forWallet' : 'settingPage.networkSelectMessage')}</p>
        {sectionsOf(wallet).map((section) => (
          <Fragment key={section.member}>
            <div className="section">
              <h2>{section.header}</h2>
            </div>
            <div className="card lines">
              {section.rows.map((row) => this.renderRow(section, row))}
              {section.member === 'EthNetwork' && wallet instanceof HDWallet
                ? this._addEthCustomRpcCell()
                : section.rows.length === 0 && <small>{_t('settingNetworkPage.noLines')}</small>}
            </div>
          </Fragment>
        ))}
      </>
    )
  }
  private renderRow(section: Section, { title, subTitle, line, isCustom }: LineRow) {
    const isSelected = this.isSelected(section.member, line)
    const key = `${title} ${subTitle}`
    const row = (
      <button
        key={key}
        type="button"
        className="row plain"
        aria-pressed={isSelected}
        onClick={() => isSelected || void this.onLineClicked(section, line)}
      >
        <span className={title.length > 50 ? 'grow long' : 'grow'}>
          {title}
          {subTitle && <small>{subTitle}</small>}
        </span>
        {isSelected && <Check />}
      </button>
    )
    if (!isCustom) return row
    const remove = () => this.onDeleteRpcCellClicked(section.member, line)
    return (
      <SwipeToDelete key={key} side="right" text={_t('settingNetworkPage.deleteRpc')} onDelete={remove}>
        {row}
      </SwipeToDelete>
    )
  }
  private _addEthCustomRpcCell() {
    const open = () => this.showPrompt(<AddRpcView addedRpcCallback={(config) => this.onAddCustomEthRpc(config)} />)
    return (
      <button type="button" className="row plain add" onClick={open}>
        <span className="grow">{_t('settingNetworkPage.addRpc')}</span>
        <Plus />
      </button>
    )
  }

  // Choosing

  private async onLineClicked(section: Section, line: Line) {
    const { wallet } = this.props
    const guard = wallet instanceof HDWallet ? wallet : RedEvave.WalletMgr.AllHDWallets[0]
    if (line.RpcUrl && guard) {
      const password = await guard.verifyWalletAccountPassword(_t('settingNetworkPage.ownNode')).catch(() => null)
      if (password === null) return
    }
    const { member } = section
    const hurdle = hurdleOf(section, line, wallet)
    const losses = hurdle === 'question' || hurdle === 'password' ? await this.lossesOf(member) : []
    if (!losses) return
    switch (hurdle) {
      case 'none':
        if (wallet) change.setWalletLine(wallet, member, line)
        else change.setAppLine(member, line)
        return this.refreshPage()
      case 'question': {
        const move = () => (wallet ? change.moveWallet(wallet, member, line) : change.moveApp(member, line))
        if (!(wallet ?? RedEvave.Blockchain)[member]) return void this.changeNetwork(move)
        return this.showAlert(
          _t('settingNetworkPage.changeNetwork'),
          [_t(`settingNetworkPage.${wallet ? 'changeNetworkMsg' : 'changeAppNetworkMsg'}`), ...losses].join('\n'),
          { text: _t('settingNetworkPage.cancel'), style: 'cancel' },
          {
            text: _t('settingNetworkPage.confirm'),
            style: 'destructive',
            onPress: () => void this.changeNetwork(move),
          },
        )
      }
      case 'password':
        if (wallet instanceof HDWallet) return void this.changeBtcNetwork(wallet, line, losses)
        return this.showAlert(_t('settingNetworkPage.refused'), _t('settingNetworkPage.noAddress'))
      case 'refusal':
        return this.showAlert(_t('settingNetworkPage.refused'), _t('settingNetworkPage.refusedMsg'))
    }
  }

  /** Of all that would lose its history. Null when another step has to come first, which the user then reads. */
  private async lossesOf(member: NetworkMember): Promise<string[] | null> {
    const { wallet } = this.props
    await StoreMgr.readHistories()
    const wallets = wallet ? [wallet] : this.NetworkMgr.walletsOn(member)
    const chain = chainOfNetwork(member)
    const hanging = hangingOn(wallets.flatMap((one) => [...one.tokensOfNetwork(chain), ...one.startingAnew(chain)]))
    for (const end of ['account', 'partner'] as const) hanging.delete(end) // accounts of several keys stay
    const steps = stepsBefore(hanging)
    if (steps.length === 0) return lossesIn(hanging)
    this.showAlert(_t('settingNetworkPage.refused'), steps.join('\n'))
    return null
  }

  private async changeBtcNetwork(wallet: HDWallet, line: Line, losses: readonly string[]) {
    const password = await this.passwordOf(
      wallet,
      _t('settingNetworkPage.changeBtcNetwork'),
      [_t('settingNetworkPage.changeBtcNetworkMsg'), ...losses].join('\n'),
      _t('manageHDWalletCoinPage.incorrectPassword'),
      _t('manageHDWalletCoinPage.incorrectPasswordMsg'),
    )
    if (password !== null) await this.changeNetwork(() => change.moveBitcoin(wallet, line, password))
  }

  private async changeNetwork(move: () => Promise<void>) {
    try {
      await this.waitFor(this.pause(200).then(move), { busy: _t('settingNetworkPage.changingNetwork') })
    } catch (error) {
      this.showAlert(_t('common.error'), whyFailed(error))
    }
    this.refreshPage()
  }

  // The service's lists

  async onUpdateNetworkListButtonClicked() {
    if (this.updatingNetwork) return
    this.updatingNetwork = true
    this.showActivityToast(_t('settingNetworkPage.networkListUpdating'))
    const outcome = await this.updateLists()
    this.showActivityToast(_t(`settingNetworkPage.${outcome}`))
    this.refreshPage()
    await this.pause(outcome === 'updateNetworkTimeout' ? 1800 : 1200)
    this.updatingNetwork = false
    this.hideActivityToast()
  }
  private async updateLists() {
    const { wallet } = this.props
    const before = this.NetworkMgr.updateTime
    try {
      const { updateTime } = await this.waitFor(this.NetworkMgr.updateNetworkList(), { limit: LIMIT.quick })
      change.autoFixCurrentNetworkToNewConfig(wallet ? [wallet] : RedEvave.WalletMgr.WalletAccounts)
      return updateTime === before ? 'networkListAlreadyUpToDate' : 'networkListUpToDate'
    } catch (error) {
      return error === PROMISE_TIMEOUT ? 'updateNetworkTimeout' : 'networkListUpdateFail'
    }
  }

  // The user's own nodes

  onAddCustomEthRpc(config: NetworkConfig) {
    const line = ethLines().networkFromDataJson(config)
    if (this.NetworkMgr.customLines('EthNetwork').some((custom) => custom.isSameNetwork(line))) {
      const ok = { text: _t('settingNetworkPage.ok'), onPress: () => this.dismissPrompt() }
      return this.showAlert(_t('settingNetworkPage.hadAddThisRpc'), _t('settingNetworkPage.hadAddThisRpcMsg'), ok)
    }
    this.NetworkMgr.addCustomLine('EthNetwork', config)
    this.refreshPage()
    this.toastMessage(_t('settingNetworkPage.addRpcSuccess'), 1600)
    this.dismissPrompt()
  }

  onDeleteRpcCellClicked(member: NetworkMember, line: Line) {
    if (this.NetworkMgr.isUsedByWallet(member, line) || line.isSameNetwork(RedEvave.Blockchain[member]))
      return this.showAlert(_t('settingNetworkPage.deleteUsedRpc'), _t('settingNetworkPage.deleteUsedRpcMsg'))
    this.NetworkMgr.deleteCustomLine(member, line)
    this.refreshPage()
  }
}
