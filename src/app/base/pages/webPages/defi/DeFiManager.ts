import type { RegisterKind } from '@app/okuwallet/deFiBusinessUtil'
import { BlockchainDef, DeFiBusinessUtil, RedEvave } from '@core/globals'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import type { RelatedCoins } from '../requests'
import { DeFiNetwork } from './DeFiNetwork'
import { DeFiWebProtocol as P, parseReceiveMessage, selectValidWallets } from './DeFiWebProtocol'
import { serializeResultData, type SiteMessage } from './DeFiWebProtocol'
import { DeFiGetAddressTask, DeFiSelectWalletTask, DeFiSignEthHashTask, DeFiSignTxTask } from './tasks'
import type { ActionInterface, PaymentKind } from './tasks'

const tokens = () => BlockchainDef.TOKEN_INFO
const payments = new Map<unknown, PaymentKind>([
  [P.DEFI_Action_SendBtcTx, { TxType: 'BTCTX', ConfirmTxActionType: P.DEFI_Action_ConfirmBtcTx }],
  [
    P.DEFI_Action_SendUSDTOmniTx,
    { TxType: 'OMNITX', token: () => tokens().OMNI?.USDT, ConfirmTxActionType: P.DEFI_Action_ConfirmUSDTOmniTx },
  ],
  [
    P.DEFI_Action_SendUSDTTrc20Tx,
    { TxType: 'TRC20TX', token: () => tokens().TRC20?.USDT, ConfirmTxActionType: P.DEFI_Action_ConfirmUSDTTrc20Tx },
  ],
  [
    P.DEFI_Action_SendYGoldTx,
    { TxType: 'YCSTTX', token: () => tokens().YCST?.YGOLD, ConfirmTxActionType: P.DEFI_Action_ConfirmYGoldTx },
  ],
  [
    P.DEFI_Action_SendYUSDTx,
    { TxType: 'YCSTTX', token: () => tokens().YCST?.YUSD, ConfirmTxActionType: P.DEFI_Action_ConfirmYUSDTx },
  ],
])
const confirmActions = new Set<unknown>(Array.from(payments.values(), (kind) => kind.ConfirmTxActionType))

const register = (wallet: WalletAccount, kind: RegisterKind) =>
  new DeFiNetwork()._registerWalletDevice(
    DeFiBusinessUtil.RegisterWalletUrl,
    DeFiBusinessUtil.RegisterWalletUrlParams(wallet, kind),
  )

/** Turns the messages of a DeFi site into tasks, which run side by side. */
export class DeFiManager {
  /** The wallet from which the site is served. */
  CurrentWallet: WalletAccount | null = null
  /** The payments by their `ActionID`, for the Confirm actions. */
  private readonly _TaskArray = new Map<unknown, DeFiSignTxTask>()

  constructor(private readonly page: ActionInterface) {}

  /** Has the DeFi service send this phone the wallet's messages. */
  static registerWalletDevice(wallet: WalletAccount): Promise<void> {
    return register(wallet, 0)
  }
  static async unRegisterWalletDevice(wallet: WalletAccount): Promise<void> {
    if (!DeFiBusinessUtil.RegisterWalletUrl) throw new Error('not need unregister')
    if (!DeFiBusinessUtil.canUnregisterWallet(wallet))
      throw new Error('can not unregister wallet cause of exist other wallet.')
    return register(wallet, 1)
  }

  initDefaultWallet(related: RelatedCoins | null): void {
    const { wallets } = selectValidWallets(related)
    const current = wallets.find(({ UID }) => UID === RedEvave.CurrentWallet?.UID)
    this.CurrentWallet = current ?? wallets[0] ?? this.CurrentWallet
  }

  onReceiveMessage(text: string): void {
    const message = parseReceiveMessage(text)
    if (!message) return this.page.sendDataToWebView('Invalid message format')
    const { ActionType, ActionID } = message
    if (confirmActions.has(ActionType)) return this.confirm(message)
    const task = this.taskFor(message)
    if (task) return void task.run(this.CurrentWallet)
    this.page.sendDataToWebView(
      serializeResultData(ActionType, ActionID, { error: true, message: 'Unknown action type' }),
    )
  }

  private taskFor(message: SiteMessage) {
    const { page } = this
    switch (message.ActionType) {
      case P.DEFI_Action_GetAddress:
        return new DeFiGetAddressTask(message, page)
      case P.DEFI_Action_ReSelectWallet:
        return new DeFiSelectWalletTask(message, page, (wallet) => (this.CurrentWallet = wallet))
      case P.DEFI_Action_SignEthHash:
        return new DeFiSignEthHashTask(message, page)
    }
    const kind = payments.get(message.ActionType)
    return kind && this.pushTaskArray(new DeFiSignTxTask(message, page, kind))
  }

  /** An id belongs to the first payment that has it, until that one has its answer. */
  private pushTaskArray(task: DeFiSignTxTask): DeFiSignTxTask {
    for (const [id, { ActionState }] of this._TaskArray) if (ActionState === 'Finish') this._TaskArray.delete(id)
    const { ActionID } = task.message
    if (!this._TaskArray.has(ActionID)) this._TaskArray.set(ActionID, task)
    return task
  }

  /** By the id alone, whichever of the Confirm actions it is. It gets no answer of its own. */
  private confirm({ ActionID, ActionData }: SiteMessage): void {
    const task = this._TaskArray.get(ActionID)
    this._TaskArray.delete(ActionID)
    const { result, message }: Record<string, unknown> = Object(ActionData)
    task?.onConfirmedTxReturn?.({ isConfirmed: result === P.DEFI_Message_TxConfirmed, message })
  }
}
