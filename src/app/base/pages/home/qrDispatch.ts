import { agrees } from '@core/agrees'
import { BigNumber } from '@core/bigNumber'
import { _t, Alert, Android, AppConfig, QRScanMgr, RedEvave, StoreMgr } from '@core/globals'
import { LIMIT } from '@core/spans'
import { fewWords, pause } from '@core/tools'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import type { SiteOrder } from '@function_module/dcExchange/codec'
import { NorvikQRCoder, type Message, type ParsedMessage } from '@coldwallet/qr/coder'
import { contractAccount } from '@nk/blockchain/chain/evm/source'
import type { AdminSignRequest } from '@nk/blockchain/chain/evm/stableTokenV2/check'
import type { SignResult } from '@nk/blockchain/multisig/order'
import type { PaymentSignRequest } from '@nk/blockchain/multisig/payment'
import type { SharedAccount } from '@coldwallet/qr/multisig'
import { isAnswerTo, type PendingPayment, takeAnswer } from '@coldwallet/qr/sharedAddress'
import { orderServerOf } from '@coldwallet/qr/QRPaymentNetwork'
import type { HashSignCode, ReceiptCode } from '@coldwallet/qr/payment'
import { MULTISIG_FUNCTION, NorvikQRCodeAction as ACTION } from '@coldwallet/qr/protocol'
import { OfflineWalletModule, type URRequest } from '@coldwallet/ur/offlineWallet'
import type { Destination, ParamsArgument, RouteName } from '../../routes'
import type { Page } from '../../ui/BasePage'
import { UIMgr } from '../../ui/navigation/navigation'
import { paymentRoute, whyNotNow } from '../payment/paymentRoute'
import { txRoute } from '../token/txRow'
import { whenUnlocked } from './pinLock'
import { refreshCoin } from '../payment/refreshCoin'
import { whyFailed } from '../../ui/whyFailed'

// What each scanned code leads to, whichever wallet is current

const tell = (title: string, message?: string) => Alert(title, message, [{ text: 'OK' }])
/** The way back from the scanner ends first. Not a page's delay: the home may give way to that of another wallet. */
const pushLater = <Name extends RouteName>(ms: number, route: Name, ...params: ParamsArgument<Name>) =>
  void setTimeout(() => whenUnlocked(() => UIMgr.push(route, ...params)), ms)

/** Null, and the user knows why, when the current wallet can't sign. */
export function signingWallet(): WalletAccount | null {
  const wallet = RedEvave.CurrentWallet
  if (!wallet) tell(_t('assetHomePage.noWalletForCode'))
  else if (wallet.WalletType === 'OB')
    tell(_t('qrPaymentReceiptPage.obWalletNotSupport'), _t('qrPaymentReceiptPage.obWalletNotSupportMsg'))
  else return wallet
  return null
}
export const tellNoCoin = () => tell(_t('qrPaymentReceiptPage.haveNoToken'), _t('qrPaymentReceiptPage.haveNoTokenMsg'))
const tellTooLittle = () => tell(_t('QRPaymentPage.notEnoughBalance'), _t('QRPaymentPage.notEnoughBalanceMsg'))

/** Somebody asks for a payment: its form, filled in. */
export async function dealReceiptQRCode(home: Page, { tx }: ReceiptCode): Promise<void> {
  const wallet = signingWallet()
  if (!wallet) return
  if (contractAccount(wallet)?.isConfirmed === false) return tell(_t('MultisigEToken.notUsableYet'))
  if (!tx.BelongToChain || !AppConfig.isSupportChain(tx.BelongToChain))
    return tell(_t('qrPaymentReceiptPage.walletNotSupportToken'), _t('qrPaymentReceiptPage.walletNotSupportTokenMsg'))
  const coin = QRScanMgr.PaymentQRManager.paymentTokenForReceiptCode(wallet, tx)
  if (!coin) return tellNoCoin()
  const why = await whyNotNow(coin)
  if (why) return tell(why)
  try {
    await refreshCoin(home, coin)
  } catch {
    return // the user has read why
  }
  const form = paymentRoute(coin, wallet)
  if (!form) return home.toastMessage(_t('common.notSupportedNow'), 1000)
  const chooses = form.route === 'PaymentOKUPage' && { canReSelectPaymentToken: true }
  // The drawer's pages reach the scanner without a PIN
  const open = () => UIMgr.pushForCoin(form.route, { ...form.params, txInfo: tx, ...chooses })
  setTimeout(() => whenUnlocked(open), 300)
}

/** A server asks for the signature of a hash. */
export async function dealSignalHashQRCode(home: Page, code: HashSignCode): Promise<void> {
  const server = orderServerOf(code)
  if (!server) return tell(_t('QRPaymentPage.singFail'), _t('QRPaymentPage.unknownServer'))
  const wallet = signingWallet()
  if (!wallet || !code.OrderID) return
  if (contractAccount(wallet)) return tell(_t('MultisigEToken.notSupportWalletType'))
  const { PaymentQRManager } = QRScanMgr
  const coin = PaymentQRManager.signTokenForSignalCode(wallet, code)
  if (!coin) return tellNoCoin()
  try {
    await refreshCoin(home, coin)
  } catch {
    return // the user has read why
  }
  const balance = BigNumber(coin.Balance.minimumUnit)
  if (balance.isZero()) return tellTooLittle()
  try {
    const { BelongToChain, ShowAddress: Address } = coin
    const asked = PaymentQRManager.checkoutOrderInfoWithID(
      { BelongToChain, OrderServer: code.OrderServer, OrderID: code.OrderID },
      { Address, Nonce: 'Nonce' in coin ? Number(coin.Nonce) : undefined },
    )
    // Nothing else can be tapped meanwhile
    const order = await home.waitFor(asked, { busy: _t('QRPaymentPage.updatingOrder'), limit: LIMIT.patient })
    if (!order) throw new Error(_t('QRPaymentPage.orderStatus_haveNoOrderHash'))
    order.WalletID = wallet.WalletID
    if (balance.lt(BigNumber(order.GasPrice || 0).times(order.GasLimit || 0))) return tellTooLittle()
    pushLater(300, 'QRPaymentHashSigOrderSignalPage', { order, codeHost: server.host })
  } catch (error) {
    tell(_t('QRPaymentPage.singFail'), whyFailed(error))
  }
}

interface Step {
  readonly to: (message: ParsedMessage) => Destination
  /** Other screens wait for such messages, too: only the wallet tab opens the page by itself. */
  readonly onlyHere?: true
  /** Not every build has them. */
  readonly ofColdWallets?: true
}
const steps: Readonly<Record<string, Step | undefined>> = {
  [ACTION.BindCSWallet]: { to: (QRCodeScanData) => ['bindWalletHome', { QRCodeScanData }], ofColdWallets: true },
  [ACTION.BindOBWallet]: { to: (QRCodeScanData) => ['bindWalletHome', { QRCodeScanData }] },
  [ACTION.CheckCSWalletOta]: { to: (inputQRData) => ['CSWalletOTAHomePage', { inputQRData }], ofColdWallets: true },
  [ACTION.VerifyCSWalletGenuine]: { to: (inputQRData) => ['CSWalletGVHomePage', { inputQRData }], ofColdWallets: true },
  [ACTION.ReqXmrMixinUtxo]: { to: (inputQRData) => ['SyncXMRMixinUtxoPage', { inputQRData }], ofColdWallets: true },
  [ACTION.BindDAduriMultisigAccount]: {
    to: ({ data }) => ['BindDAduriMultisigAccountPage', { accountInfo: data as SharedAccount | null }],
    onlyHere: true,
  },
  [ACTION.RequestSigDAduriMultisigTx]: {
    to: ({ data }) => ['SignDAduriMultisigTxHashPage', { requestInfo: data as PaymentSignRequest | null }],
    onlyHere: true,
  },
  [ACTION.RequestSigDAduriMultisigSTV2AdminAction]: {
    to: ({ data }) => ['NKSTV2SignDAduriMultisigAdminActionPage', { requestInfo: data as AdminSignRequest | null }],
    onlyHere: true,
  },
}

/** A device answers the page that has asked. That may have ended with the app. */
const answers: readonly unknown[] = [ACTION.SendRawTx, ACTION.MessageSignHash, ACTION.ResXmrUtxoKeyImage]

/** A partner's code is for the current wallet; a device's code brings its own, as the drawer does without a PIN. */
function take({ to, onlyHere }: Step, message: ParsedMessage, scannedFrom: RouteName): void {
  const destination = to(message)
  if (destination[0] === scannedFrom) return // that page has the message, and may have gone on since
  const open = () => UIMgr.open(destination)
  if (onlyHere) whenUnlocked(open)
  else open()
}

/** A message of an offline device, of an observed wallet's phone, or of a partner. */
export function dealNorvikFormatQRCode(message: Message): void {
  const parsed = NorvikQRCoder.parseData(message)
  if (!parsed) return
  const { action } = parsed
  const scannedFrom = UIMgr.currentScene
  setTimeout(() => {
    const isHere = UIMgr.currentScene === 'tabAssessmentHome'
    // Else a page had asked for it, and may have led back here since
    const isUnasked = isHere && scannedFrom === 'tabAssessmentHome'
    const step = steps[action ?? '']
    if (isUnasked && answers.includes(action))
      tell(_t('assetHomePage.pleaseCreateTxFromHDWalletTitle'), _t('assetHomePage.pleaseCreateTxFromHDWallet'))
    else if (isUnasked && action === ACTION.ResponseSigDAduriMultisigTx)
      void takeOrderSignature(parsed.data as SignResult | null)
    else if (step?.ofColdWallets && !AppConfig.isSupportCSWallet) tell(_t('scanQRCodePage.noColdWallets'))
    else if (action === ACTION.CheckCSWalletOta && !Android) Alert(_t('common.notReadyForIOSNow'))
    else if (step && (isHere || !step.onlyHere)) take(step, parsed, scannedFrom)
  }, 200)
  if (isMultiSig(parsed)) dealMultiSigQRCode(message)
}

const multiSigFunctions: readonly string[] = Object.values(MULTISIG_FUNCTION)
const isMultiSig = (parsed: ParsedMessage) => multiSigFunctions.includes(parsed.function ?? '')

/** A partner has signed. The page of the payment takes that itself; who scans it on the wallet tab is led there. */
async function takeSignature(answer: ParsedMessage): Promise<void> {
  await pause(200)
  if (UIMgr.currentScene !== 'tabAssessmentHome') return
  const accounts = (RedEvave.CurrentWallet?.HoldingChainCoin ?? []).filter(
    ({ isMultiKeyGasToken, isMultiKeyTRC20 }) => isMultiKeyGasToken || isMultiKeyTRC20,
  )
  await Promise.all(accounts.map((coin) => coin.readStoredHistory()))
  const payments = accounts.flatMap(({ UnTransactions }) => UnTransactions) as PendingPayment[]
  const payment = payments.find((one) => isAnswerTo(one, answer))
  if (!payment) return tell(_t('MultiSigBTC.notAskedFor'))
  const refusal = takeAnswer(payment, answer)
  if (refusal) tell(refusal)
  const destination = txRoute(payment.Coin!, payment)
  whenUnlocked(() => destination && UIMgr.open(destination))
}

/** The same for an account that is a contract. */
async function takeOrderSignature(result: SignResult | null): Promise<void> {
  await StoreMgr.readHistories()
  const txOrder = result && RedEvave.CurrentWallet?.TransactionOrders.find((order) => order.isSignedBy(result))
  if (!txOrder) return tell(_t('MultiSigBTC.notAskedFor'))
  txOrder.recordPartnerSign(result)
  whenUnlocked(() => UIMgr.open(['CollectDAduriMultisigTxSignPage', { txOrder }]))
}

/** A partner shares an account, asks for a signature, or gives one. */
export function dealMultiSigQRCode(message: Message): void {
  const parsed = NorvikQRCoder.parseData(message)
  if (!parsed) return
  if (parsed.function === MULTISIG_FUNCTION.SIGNED) return void takeSignature(parsed)
  const wallet = signingWallet()
  if (!wallet || !isMultiSig(parsed)) return
  const { data } = parsed
  if (parsed.function === MULTISIG_FUNCTION.SHARE) pushLater(200, 'AddMultiSigTokenPage', { tokenInfo: data })
  else if (['HD', 'Cold'].includes(wallet.WalletType))
    pushLater(200, 'QRSignMultiSigTransactionPage', { wallet, signData: data })
  else tell(_t('MultiSigBTC.notForThisWallet'))
}

/** An exchange site binds a wallet, or has an order paid or signed. */
export async function dealKEPXDCExQRCode(home: Page, text: string): Promise<void> {
  const site = QRScanMgr.REZoQRManager
  if (!AppConfig.isSupportKEPDCExchange)
    return Alert('', _t('scanQRCodePage.errMsg_invalidFormat'), [{ text: _t('common.okButton') }])
  const code = site.decodeQRCodeString(text)
  if (!code) return
  try {
    // Nothing else can be tapped meanwhile: the order would open over it
    const wait = { busy: _t('QRPaymentPage.updatingOrder'), limit: LIMIT.patient }
    const order = await home.waitFor(site.getREZoQRCodeData(code), wait)
    if (order.Action === 'bindWallet')
      return whenUnlocked(() =>
        UIMgr.push('BindWalletToKepREZoPage', { SupportChains: order.Chains, Feedback: order.Callback }),
      )
    const wallet = await checkAndChangeCurrentWallet(order)
    if (!wallet) return console.log('Not select valid wallet for the order')
    RedEvave.CurrentWallet = wallet
    if (order.Action === 'tx')
      pushLater(300, 'PaymentOrderPage', { paymentWallet: wallet, paymentData: order, paymentType: 'isDCE' })
    else pushLater(300, 'SignOrderPage', { signWallet: wallet, signAction: order, signType: 'isDCE' })
  } catch (error) {
    tell(_t('sendTxPage.err'), whyFailed(error))
  }
}

/** The wallet that an order names, if the user agrees to switch to it. */
async function checkAndChangeCurrentWallet({ WalletID }: SiteOrder): Promise<WalletAccount | null> {
  const wallet = RedEvave.WalletMgr.WalletAccounts.find(({ UID }) => UID === WalletID)
  if (!wallet) Alert(_t('PaymentOrder.noAvailableWalletForPayment'))
  if (!wallet || wallet.WalletID === RedEvave.CurrentWallet?.WalletID) return wallet ?? null
  const question = _t('PaymentOrder.switchWalletForPayMsg') + fewWords(wallet.Name)
  const [yes, no] = [_t('PaymentOrder.switchWallet'), _t('PaymentOrder.cancelPayment')]
  return (await agrees(_t('PaymentOrder.switchWalletForPay'), question, yes, no)) ? wallet : null
}

/** Another wallet, which has no keys, wants a signature. */
export function dealURQRCode(request: URRequest): void {
  if (!signingWallet()) return
  const isListed = !!OfflineWalletModule.tokenWithURCode(request).token
  const txInfo = isListed ? request : OfflineWalletModule.asCall(request)
  const { wallet, token } = OfflineWalletModule.tokenWithURCode(txInfo)
  if (!wallet || !token) {
    const { fromAddress, chainId, ContractAddress } = request
    const contract = ContractAddress ? [`${_t('qrURPage.contract')}: ${ContractAddress}`] : []
    return tell(
      _t('qrURPage.noWallet'),
      [`${_t('qrURPage.address')}: ${fromAddress}`, `${_t('qrURPage.chainID')}: ${chainId}`, ...contract].join('\n'),
    )
  }
  RedEvave.CurrentWallet = wallet
  if (token.isETHChainToken || token.isNorvikDAduriToken) pushLater(300, 'PaymentURETHPage', { token, wallet, txInfo })
}

/** Backup words: their wallet is recovered. */
export const dealMnemonicQRCode = (mnemonicStr: string): void =>
  void setTimeout(() => UIMgr.push('InputMnemonicPage', { mnemonicStr }), 200)
