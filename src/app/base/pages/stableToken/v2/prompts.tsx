import type { nstAdminAction } from '@nk/blockchain/chain/evm/stableTokenV2/action'
import type { nstAdmin, nstContractOwnerAdmin } from '@nk/blockchain/chain/evm/stableTokenV2/roles'
import { _t } from '@core/globals'
import { SECOND } from '@core/spans'
import type { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import type { Page } from '../../../ui/BasePage'
import { Sheet } from '../../../ui/sheets'
import { signByWalletKind } from '../../payment/signing'
import { type Field, Fields, type Step, StepButtons, text } from '../parts'
import { askChain, signAndSendAction } from './execute'
import { NSTV2PageTools } from './NSTV2PageTools'

// The actions that need no form. A sheet shows what holds when it opens, and is not drawn again

const SEND_LIMIT = 40 * SECOND

function executeAction(page: Page, action: nstAdminAction | null): void {
  const transaction = action?.createActionTx()
  if (!action || !transaction) return
  action.ActionTx = transaction
  signByWalletKind(action.BelongToWallet, {
    async HD(wallet) {
      transaction.Coin?.GasToken?.expectNewBalance() // the admin may have filled it up a moment ago
      if (!(await askChain(page, transaction.updatePreSendInfos()))) return
      const outcome = await signAndSendAction(page, wallet as HDWallet, action, SEND_LIMIT)
      if (outcome !== 'unsigned' && outcome !== 'refused') page.dismissPrompt()
    },
    async MultisigAccount() {
      const adminAction = await askChain(page, action.placeOrder())
      if (!adminAction) return
      page.dismissPrompt(() => page.pushPage('NKSTV2CollectDAduriMultisigAdminActionSignPage', { adminAction }))
    },
  })
}

function show(page: Page, title: string, info: { message?: string; fields?: Field[] }, steps: Step[]): void {
  page.showPrompt(
    <Sheet title={title}>
      <div className="quick-action">
        {info.message && <p>{info.message}</p>}
        <Fields fields={info.fields ?? []} />
        <StepButtons steps={steps} />
      </div>
    </Sheet>,
  )
}

function pendingChange({ PendingSchedule, PendingAdminAddress, isRenouncePending }: nstAdmin): Field[] {
  if (!PendingSchedule || !PendingAdminAddress) return []
  const when: Field = { label: 'requestWillEffectWhen', value: NSTV2PageTools.scheduleToString(PendingSchedule) }
  return isRenouncePending ? [when] : [{ label: 'adminWillChangeToAddress', address: PendingAdminAddress }, when]
}

/** For the admin to be. */
export function showAcceptChangeAdminPrompt(page: Page, admin: nstAdmin): void {
  show(page, text('changeAdmin'), { fields: pendingChange(admin) }, [
    {
      title: text('acceptChangeAdmin'),
      color: 'primary',
      disabled: !admin.holderIsPendingAdmin || !admin.isPendingChangeDue,
      run: () => executeAction(page, admin.acceptChangeAdminAction()),
    },
    {
      title: text('rejectChangeAdmin'),
      disabled: !admin.holderIsPendingAdmin,
      run: () => executeAction(page, admin.cancelChangeAdminRequestAction()),
    },
  ])
}

/** For the admin whose change or renounce waits. */
export function showCancelChangeAdminPrompt(page: Page, admin: nstAdmin, onResend: () => void): void {
  const { isRenouncePending } = admin
  const cancel: Step = {
    title: text(isRenouncePending ? 'cancelRenounceAdmin' : 'cancelChangeAdmin'),
    color: 'primary',
    run: () => executeAction(page, admin.cancelChangeAdminRequestAction()),
  }
  const resend: Step = { title: text('resendChangeAdmin'), run: () => page.dismissPrompt(onResend) }
  const renounce: Step = {
    title: text('acceptRenounceAdmin'),
    color: 'danger',
    disabled: !admin.isPendingChangeDue,
    run: () => executeAction(page, admin.acceptRenounceAdminAction()),
  }
  const fields = pendingChange(admin)
  if (isRenouncePending)
    show(page, text('requestRenounceAdmin'), { message: text('renounceTip'), fields }, [cancel, resend, renounce])
  else show(page, text('changeAdmin'), { fields }, [cancel, resend])
}

export function showPauseContractPrompt(page: Page, owner: nstContractOwnerAdmin): void {
  const { isContractPaused: isPaused } = owner.BelongToToken
  const name = isPaused ? 'resumeContract' : 'pauseContract'
  show(page, text(name), { message: text(`${name}Msg`) }, [
    {
      title: text(name),
      color: isPaused ? 'primary' : 'danger',
      run: () => executeAction(page, isPaused ? owner.resumeContractAction() : owner.pauseContractAction()),
    },
    { title: _t('common.cancel'), run: () => page.dismissPrompt() },
  ])
}
