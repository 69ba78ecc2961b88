import { CircleCheck, CircleX } from 'lucide-react'
import type { ReactNode } from 'react'
import { TAG_LENGTH } from '@core/fields'
import { _t, RedEvave } from '@core/globals'
import type { NorvikDAduriMainToken } from '@nk/blockchain/chain/evm/coin'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import type { AccountConfig, CreateMultisigAccountState, CreationStep } from '@nk/blockchain/multisig/creator'
import type { MultisigAccount } from '@nk/blockchain/multisig/multisigModule'
import type { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import type { TextKey } from '../../texts'
import { chainTitle } from '../../ui/chainTitle'
import { firstEmpty, MainButton } from '../../ui/MainButton'
import { NavBarPage } from '../../ui/BasePage'
import { TextInputA } from '../../ui/controls'
import { Layer } from '../../ui/navigation/Layer'
import { whyCallFailed } from '../../ui/whyFailed'
import { confirmPayment } from '../payment/questions'
import { highestFeeOf } from '../payment/signing'
import { AddressFact, Fact, Section, typeOf, Verdict } from './parts'
import { passwordOf } from './signing'

interface Props {
  accountConfig: Omit<AccountConfig, 'Name'> & { readonly PayToken: NorvikDAduriMainToken }
  /** One whose creation was lost: it is sent once more. */
  again?: MultisigAccount
}
interface State {
  /** The account's name. */
  tag: string
  outcome: { readonly isSuccess: boolean; readonly text: string } | null
}

const steps: Record<CreationStep, TextKey> = {
  PrepareCreateParams: 'MultisigEToken.PrepareParams',
  SyncingBalance: 'MultisigEToken.SyncingData',
  SyncingBeforeSendCreateAccountTx: 'MultisigEToken.SyncingData',
  SigningCreateAccountTx: 'MultisigEToken.SigningRegisterTx',
  SendingCreateTx: 'MultisigEToken.SendingRegisterTx',
  SendedCreateAccountTx: 'MultisigEToken.SendedRegisterTx',
  CreatingLocalAccount: 'MultisigEToken.CreatingLocalAccount',
}
const successes = {
  AccountHadAdded: 'MultisigEToken.AccountHadAdded',
  AccountRecovered: 'MultisigEToken.AccountRecovered',
  CreateAccountSuccess: 'MultisigEToken.CreateTxHadSendAndWaitingConfirm',
} as const

/** A new account once more, with its name; then its creation, step by step. */
export class ConfirmMultisigPage extends NavBarPage<Props, State> {
  override state: State = { tag: this.props.again?.Name ?? '', outcome: null }
  private readonly PayToken = this.props.accountConfig.PayToken
  private readonly module = RedEvave.Blockchain.multisigModuleOfChain(this.PayToken.BelongToChain)
  private readonly Creator = this.module?.accountCreator(this.PayToken)

  async onConfirmButtonClicked(): Promise<void> {
    if (!this.Creator) return this.showAlert(_t('MultisigEToken.noCreator'))
    const wallet = this.PayToken.BelongToWallet
    if (!wallet) return this.showAlert(_t('paymentETHPage.notLocalWallet'), _t('paymentETHPage.notLocalWalletMsg'))
    if (wallet.WalletType !== 'HD') return this.showAlert(_t('MultisigEToken.notSupportWalletType'))
    this.showActivityToast(_t('MultisigEToken.Initializing'))
    const { accountConfig, again } = this.props
    const listener = (...report: CreateMultisigAccountState) => this.onStateChanged(report)
    const password = (call: BlockchainTransaction) => this.askForPassword(wallet as HDWallet, call)
    const config = { ...accountConfig, Name: this.state.tag.trim() }
    if (again) await this.Creator.createAgain(again, password, listener)
    else await this.Creator.createAccount(config, password, listener)
  }
  private async askForPassword(wallet: HDWallet, call: BlockchainTransaction): Promise<string | null> {
    this.hideActivityToast() // nothing runs while the user thinks
    return (await confirmPayment(this, call, 'call')) ? passwordOf(this, wallet, highestFeeOf(call)) : null
  }

  private onStateChanged([state, payload]: CreateMultisigAccountState): void {
    if (payload === undefined)
      return this.changeActivityToastText(_t(steps[state]) + (state === 'SendedCreateAccountTx' ? '' : '...'))
    this.hideActivityToast()
    if (state === 'Error') {
      if (!payload) return
      const text = `${_t('MultisigEToken.actionFail')}: ${whyCallFailed(payload)}`
      this.setState({ outcome: { isSuccess: false, text } })
      this.runDelay(() => this.setState({ outcome: null }), 2000)
    } else {
      RedEvave.CurrentWallet = payload
      this.setState({ outcome: { isSuccess: true, text: _t(successes[state]) } })
      this.runDelay(() => this.popToPage('tabAssessmentHome'), 2300)
    }
  }

  override renderNavigationTitle(): ReactNode {
    return _t('MultisigEToken.infoConfirm')
  }
  override renderPage(): ReactNode {
    const { accountConfig, again } = this.props
    const { tag, outcome } = this.state
    const chain = this.PayToken.BelongToChain
    return (
      <>
        {again ? (
          <Verdict title={_t('MultisigEToken.unconfirmed')} text={_t('MultisigEToken.creationLost')} />
        ) : (
          <TextInputA
            label={_t('MultisigEToken.accountName')}
            placeholder={_t('MultisigEToken.tagInputPrompt')}
            maxLength={TAG_LENGTH}
            value={tag}
            onChangeText={(text) => this.setState({ tag: text })}
          />
        )}
        <div className="card">
          <Fact title={_t('common.blockChain')}>{chainTitle(chain)}</Fact>
          <Fact title={_t('MultisigEToken.type')}>{typeOf(accountConfig)}</Fact>
          <Fact title={_t('MultisigEToken.threshold')}>{accountConfig.Threshold}</Fact>
        </div>
        <Section title={_t('MultisigEToken.partner')} />
        <div className="card facts">
          {accountConfig.Partners.map(({ Address, Tag = '' }) => (
            <AddressFact key={Address} title={Tag} chain={chain} address={Address} />
          ))}
        </div>
        {!this.module?.accountManager(this.PayToken) && <p className="card info">{_t('MultisigEToken.keepAddress')}</p>}
        {outcome && (
          <Layer className="toast-layer" role="status" aria-label={outcome.text}>
            <div className="toast outcome">
              {outcome.isSuccess ? <CircleCheck /> : <CircleX />}
              {outcome.text}
            </div>
          </Layer>
        )}
      </>
    )
  }
  override renderFoot(): ReactNode {
    const { tag, outcome } = this.state
    return (
      <MainButton
        isReady={!!tag.trim() && !outcome}
        missing={firstEmpty([_t('MultisigEToken.accountName'), tag])}
        onPress={() => void this.onConfirmButtonClicked()}
      >
        {_t('MultisigEToken.confirmCreateButton')}
      </MainButton>
    )
  }
}
