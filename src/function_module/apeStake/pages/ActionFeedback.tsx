import { CircleCheck, CircleX, type LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import { confirmPayment } from '@app/base/pages/payment/questions'
import { highestFeeOf } from '@app/base/pages/payment/signing'
import type { TextKey } from '@app/base/texts'
import type { Page } from '@app/base/ui/BasePage'
import { formatAmount, formatFee } from '@app/base/ui/figures'
import { Layer } from '@app/base/ui/navigation/Layer'
import { _t, RedEvave } from '@core/globals'
import { pause } from '@core/tools'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import type { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import { whyCallFailed } from '@app/base/ui/whyFailed'
import type { StakeToken } from '../StakeReader'
import {
  GAS_RESERVE,
  type StakeMatter,
  type StakeNotice,
  type StakePassword,
  type StakeQuestion,
  type StakeReport,
} from '../states'
import './stake.css'

type Text = Extract<TextKey, `ApeStake.${string}`>

/** Steps that are under way. */
const doing: Partial<Record<StakeNotice, Text>> = {
  SyncingBalance: 'ApeStake.Initializing',
  CheckStakeTokenApproved: 'ApeStake.CheckingApprovedStatue',
  SyncingBeforeSendRegisterAccountTx: 'ApeStake.SyncingRegisterTx',
  SigningRegisterAccountTx: 'ApeStake.SigningRegisterTx',
  SendingRegisterTx: 'ApeStake.SendingRegisterTx',
  SyncingBeforeSendApprovalTx: 'ApeStake.SyncingApprovalTx',
  SigningStakeTokenApprovalTx: 'ApeStake.SigningApprovalTx',
  SendingStakeTokenApprovalTx: 'ApeStake.SendingApprovalTx',
  SyncingBeforeSendStakeTokenTx: 'ApeStake.SyncingStakeTx',
  SigningStakeTokenTx: 'ApeStake.SigningStakeTx',
  SendingStakeTokenTx: 'ApeStake.SendingStakeTx',
  SyncingBeforeSendClaimTokenTx: 'ApeStake.SyncingClaimTx',
  SigningClaimTokenTx: 'ApeStake.SigningClaimTx',
  SendingClaimTokenTx: 'ApeStake.SendingClaimTx',
  SyncingBeforeSendWithdrawTx: 'ApeStake.SyncingWithdrawTx',
  SigningWithdrawTx: 'ApeStake.SigningWithdrawTx',
  SendingWithdrawTx: 'ApeStake.SendingWithdrawTx',
}
const done: Partial<Record<StakeNotice, Text>> = {
  CheckedStakeTokenApproved: 'ApeStake.CheckedApprovedStatue',
  SendedRegisterTx: 'ApeStake.SendedRegisterTx',
  SendedStakeTokenApprovalTx: 'ApeStake.SendedApprovalTx',
  SendedStakeTokenTx: 'ApeStake.SendedStakeTx',
  SendedClaimTokenTx: 'ApeStake.SendedClaimTx',
  SendedWithdrawTx: 'ApeStake.SendedWithdrawTx',
  UserCancel: 'ApeStake.UserCancel',
}

/** What the staking tab and the action pages tell the user of an action, from the password to the result. */
export class ActionFeedback {
  private result: { icon: LucideIcon; text: string } | null = null

  constructor(
    private readonly page: Page,
    private readonly token: StakeToken,
  ) {}

  /** Null when the user has read why nobody can sign. */
  signer(): HDWallet | null {
    const { page } = this
    const wallet = RedEvave.walletWithID(this.token.WalletID)
    if (wallet?.WalletType === 'HD') return wallet as HDWallet
    if (!wallet) page.showAlert(_t('paymentETHPage.notLocalWallet'), _t('paymentETHPage.notLocalWalletMsg'))
    else page.showAlert(_t('T2TExchange.NotSupport'), _t('T2TExchange.NotSupportWalletType'), { text: 'OK' })
    return null
  }
  /** Null when the user gives up, too. */
  async _requireWalletPassword(message = _t('ApeStake.inputPasswordToAction')): Promise<string | null> {
    const wallet = this.signer()
    const question = [_t('ApeStake.inputPassword'), message, _t('ApeStake.incorrectPassword')] as const
    return wallet && this.page.passwordOf(wallet, ...question)
  }

  /** Starts an action, which asks for the password once its fee is known. `message` tells what it is for. */
  start(action: (password: StakePassword) => void, busy: string, message: string): void {
    const { page } = this
    if (!this.signer()) return
    page.showActivityToast(busy)
    action(async (transaction) => {
      if (!(await this.agreesTo(transaction))) return null
      const password = await this._requireWalletPassword(`${message}\n${highestFeeOf(transaction)}`)
      if (password !== null) page.showActivityToast(`${_t('ApeStake.Initializing')}...`)
      return password
    })
  }
  /** Nothing runs while the user thinks. */
  private async agreesTo(transaction: BlockchainTransaction | undefined): Promise<boolean> {
    const { page } = this
    page.hideActivityToast()
    const goesOn = page.didMount && (!transaction || (await confirmPayment(page, transaction, 'call')))
    return goesOn && page.didMount
  }

  onActionStateChangeUniversal(...[state, detail, extra]: StakeReport): void {
    if (state === 'Error') {
      const title = _t('ApeStake.actionFail')
      if (!extra) return this.showFailure(title, this.reason(detail))
      return this.showFailure(_t('sendTxPage.unclear'), _t('ApeStake.noAnswer'))
    }
    if (detail) return void this.ask(state, detail, extra)
    const text = doing[state] ? `${_t(doing[state])}...` : done[state] && _t(done[state])
    if (text) this.page.changeActivityToastText(text)
    if (state === 'UserCancel') void this._showFailPrompt(text)
  }

  /** The form has checked the tokens, so the coin for the fee is missing. Of that there must be a reserve. */
  reason(detail: string): string {
    const { GasToken } = this.token
    if (!detail.includes('insufficient balance') || !GasToken) return whyCallFailed(detail)
    const reserve = formatFee(GasToken.formatValue(GAS_RESERVE).defaultUnit, GasToken.Symbol)
    return _t('stableTokenInfoPage.notEnoughBalanceMsg').replace('{}', () => reserve)
  }
  showFailure(title: string, message: string): void {
    this.page.hideActivityToast()
    this.page.runDelay(() => this.page.showAlert(title, message), 100)
  }

  private async ask(
    question: StakeQuestion,
    answer: (isAgreed: boolean) => void,
    matter: StakeMatter = {},
  ): Promise<void> {
    const { page, token } = this
    const { earlier, transaction, next } = matter
    const cost = formatFee(transaction?.MaxFeeString?.defaultUnit ?? 0, transaction?.feeSymbol)
    const amount = earlier?.Amount && formatAmount(token.formatValue(earlier.Amount).defaultUnit, token.Symbol)
    const approval = [_t('ApeStake.Approval'), _t('ApeStake.Disagree'), _t('ApeStake.Approval')] as const
    const warning = [_t('sendTxPage.warning'), _t('sendTxPage.cancelSend'), _t('sendTxPage.sendContinue')] as const
    const repeat = amount ? _t('ApeStake.repeatAmount').replace('{}', () => amount) : _t('ApeStake.repeatClaim')
    const [message, title, no, yes] = {
      WaitingForUserAuthorizeCreateAccount: [_t('ApeStake.CreateAccountMsg'), ...approval] as const,
      WaitingForUserAuthorizeApproved: [_t('ApeStake.ApprovalMsg'), ...approval] as const,
      WaitingForUserAuthorizeRepeat: [repeat, ...warning] as const,
      WaitingForUserAuthorizeReplace: [
        _t(earlier ? 'ApeStake.stillWaits' : 'sendTxPage.conflictNonce'),
        ...warning,
      ] as const,
      WaitingForUserAuthorizeCost: [
        [next && doing[next] && _t(doing[next]), `${_t('sendTxPage.maxFee')}: ${cost}`].filter(Boolean).join('\n'),
        _t('sendTxPage.title'),
        _t('common.cancel'),
        _t('sendTxPage.sendContinue'),
      ] as const,
    }[question]
    await pause(100) // not the page's timer: the driver stays busy until it has an answer
    if (!(await this.agreesTo(transaction))) return answer(false)
    page.showAlert(
      title,
      message,
      { text: no, style: 'cancel', onPress: () => answer(false) },
      {
        text: yes,
        onPress: () => {
          page.showActivityToast(`${_t('ApeStake.Initializing')}...`)
          answer(true)
        },
      },
    )
  }

  // The result toasts. Their promises resolve when they have gone, and never once the page has closed

  async _showSuccessPrompt(text = ''): Promise<void> {
    this.page.changeActivityToastText(_t('ApeStake.ActionSuccess'))
    await this.page.pause(100)
    await this.showResult(CircleCheck, text, 2300)
  }
  _showFailPrompt(text = ''): Promise<void> {
    return this.showResult(CircleX, text, 2000)
  }
  private async showResult(icon: LucideIcon, text: string, ms: number): Promise<void> {
    const { page } = this
    this.result = { icon, text }
    page.refreshPage()
    page.hideActivityToast()
    await page.pause(ms)
    this.result = null
    page.refreshPage()
  }

  _renderResultToast(): ReactNode {
    if (!this.result) return null
    const { icon: Icon, text } = this.result
    return (
      <Layer className="toast-layer" role="status" aria-label={text}>
        <div className="toast busy stake-result">
          <Icon />
          {text}
        </div>
      </Layer>
    )
  }
}
