import type { MultisigAccount } from '@nk/blockchain/multisig/multisigModule'
import type { T2TDexOrderBase } from '@function_module/exchange'
import type { DefiPushMessage } from '@function_module/push/DefiPushMessage'
import type { Message } from '@coldwallet/qr/coder'
import type { HashSignCode, ReceiptCode } from '@coldwallet/qr/payment'
import type { URRequest } from '@coldwallet/ur/offlineWallet'
import type { nstAdminAction } from '@nk/blockchain/chain/evm/stableTokenV2/action'
import type { MoneroUTXO } from '@nk/blockchain/chain/monero/MoneroUTXO'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import type { TransferEvent } from '../platform/btClassic'
import type { AppSettings } from './settings'

/** The app's events: key → text. Native modules deliver theirs under the same texts. */
export const APP_EVENT = {
  loadAppDataDone: 'loadAppDataDone',
  hadAddWallet: 'hadAddWallet',
  hadRemovedWallet: 'hadRemovedWallet',
  hadChangeCurrentWallet: 'hadChangeCurrentWallet',
  hadChangeCurrentMainToken: 'hadChangeCurrentMainToken',
  hadBindWallet: 'hadBindWallet',
  hadAddTokenToWallet: 'hadAddTokenToWallet',
  hadRemoveTokenFromWallet: 'hadRemoveTokenFromWallet',
  hadAddNftToken: 'hadAddNftToken',
  hadRemoveNftToken: 'hadRemoveNftToken',
  hadSendTransaction: 'hadSendTransaction',
  scanQRReceiptCode: 'scanQRReceiptCode',
  scanQRAddress: 'scanQRAddress',
  scanQRHashSignCode: 'scanQRHashSigCode',
  scanQRSignTxCode: 'scanQRSignTxCode',
  scanNorvikFormatQRCode: 'scanNKFormatQRCode',
  scanQRCodeString: 'scanQRCodeString',
  shouldRecheckPinCode: 'shouldRecheckPinCode',
  scanQRReceiptCode_CommonPage: 'scanQRReceiptCodeCommonPage',
  scanQRCode_RUDA_REZo: 'scanREZoQRCode',
  scanQRMnemonic: 'scanMnemonicQRCode',
  scanQRCodeUR: 'scanQRCodeURCode',
  caWallet_Ota_BlueTooth_Trans: 'OtaAndroidBlueTooth20TransNotify',
  getCSWalletSignXmrUtxoKeyImage: 'getCSWalletSignXmrUtxoKeyImage',
  getDefiNewPushMessage: 'getDefiNewPushMessage',
  onTablePageChanged: 'onTablePageChanged',
  scanHDWalletMultiSign: 'scanHDWalletMultiSign',
  multiSigBTCUnTransactionChange: 'MultiSigBTCUnTransactionChange',
  multiKeyTRXUnTransactionChange: 'MultiKeyTRXUnTransactionChange',
  multiKeyCoinSymbolChange: 'MultiKeyCoinSymbolChange',
  hadSendStakeTransaction: 'hadSendStakeTransaction',
  ApiTesterReSelectNetworkConfig: 'ApiTesterReSelectNetworkConfig',
  hadBindMultisigAccount: 'hadBindMultisigAccount',
  hadRemoveMultisigAccount: 'hadRemoveMultisigAccount',
  MultisigAccountInfoChange: 'MultisigAccountInfoChange',
  MultisigAccountAddTxOrder: 'MultisigAccountAddTxOrder',
  MultisigAccountRemoveTxOrder: 'MultisigAccountRemoveTxOrder',
  MultisigAccountSentTxOrder: 'MultisigAccountSentTxOrder',
  NKSTV2TokenAdminDidNewAction: 'NKSTV2TokenAdminDidNewAction',
  NKSTV2TokenAdminRemoveAction: 'NKSTV2TokenAdminRemoveAction',
  NKSTV2TokenAdminActionSendTx: 'NKSTV2TokenAdminActionSendTx',
  T2TDExchangeTabSwitch: 'T2TDExchangeTabSwitch',
  T2TDExchangeTabAttention: 'T2TDExchangeTabAttention',
  onHadSendT2TDExchangeOrder: 'onHadSendT2TDExchangeOrder',
  T2TDExchangeOrderStatusUpdate: 'T2TDExchangeOrderStatusUpdate',
  shouldRecheckCreatePage: 'shouldRecheckCreatePage',
  refreshChainHomePage: 'refreshChainHomePage',
  LanguageChange: 'LanguageChange',
  AppLanguageChanged: 'AppLanguageChanged',
  appSettingChanged: 'appSettingChanged',
  hadChangeDefaultWallet: 'hadChangeDefaultWallet',
  UserHadAddFavoriteArtwork: 'UserHadAddFavoriteArtwork',
  UserHadRemoveFavoriteArtwork: 'UserHadRemoveFavoriteArtwork',
  UserHadAddLikeArtwork: 'UserHadAddLikeArtwork',
  UserHadRemoveLikeArtwork: 'UserHadRemoveLikeArtwork',
} as const

interface OrderNews {
  readonly Account: MultisigAccount
  readonly TransactionOrder: MultisigAccount['TransactionOrders'][number]
}

/** What an event carries, by its key above. One that is absent here carries nothing. */
interface Payloads {
  scanNorvikFormatQRCode: Message
  scanHDWalletMultiSign: Message
  scanQRCodeString: string
  caWallet_Ota_BlueTooth_Trans: TransferEvent
  getCSWalletSignXmrUtxoKeyImage: readonly MoneroUTXO[]
  NKSTV2TokenAdminDidNewAction: nstAdminAction
  NKSTV2TokenAdminRemoveAction: nstAdminAction
  NKSTV2TokenAdminActionSendTx: nstAdminAction
  scanQRMnemonic: string
  scanQRReceiptCode: ReceiptCode
  scanQRAddress: string
  scanQRReceiptCode_CommonPage: ReceiptCode
  scanQRHashSignCode: HashSignCode
  scanQRCode_RUDA_REZo: string
  scanQRCodeUR: URRequest
  hadSendTransaction: BlockchainTransaction
  hadAddTokenToWallet: BlockChainCoin
  hadRemoveTokenFromWallet: BlockChainCoin
  hadAddNftToken: BlockChainCoin
  hadRemoveNftToken: BlockChainCoin
  hadAddWallet: WalletAccount
  hadRemovedWallet: WalletAccount
  hadBindWallet: WalletAccount
  shouldRecheckPinCode: WalletAccount | null
  hadChangeCurrentWallet: WalletAccount | null
  hadChangeDefaultWallet: WalletAccount
  hadBindMultisigAccount: MultisigAccount
  hadRemoveMultisigAccount: MultisigAccount
  MultisigAccountInfoChange: MultisigAccount
  MultisigAccountAddTxOrder: OrderNews
  MultisigAccountRemoveTxOrder: OrderNews
  MultisigAccountSentTxOrder: MultisigAccount
  getDefiNewPushMessage: readonly DefiPushMessage[]
  onTablePageChanged: string
  T2TDExchangeTabSwitch: boolean
  T2TDExchangeTabAttention: boolean
  onHadSendT2TDExchangeOrder: T2TDexOrderBase
  T2TDExchangeOrderStatusUpdate: T2TDexOrderBase
  AppLanguageChanged: string
  appSettingChanged: Partial<AppSettings>
}

type Keys = typeof APP_EVENT
export type AppEvent = Keys[keyof Keys]
type KeyOf<E extends AppEvent> = { [K in keyof Keys]: Keys[K] extends E ? K : never }[keyof Keys]
type Arguments<E extends AppEvent> = KeyOf<E> extends keyof Payloads ? [payload: Payloads[KeyOf<E>]] : []

export interface Subscription {
  remove(): void
}

type Handler = (...payload: unknown[]) => void
const subscribers = new Map<AppEvent, Set<{ handler: Handler }>>()

export function addAppEventListener<E extends AppEvent>(
  name: E,
  handler: (...payload: Arguments<E>) => void,
): Subscription {
  const entry = { handler: handler as Handler }
  const entries = subscribers.get(name) ?? new Set()
  subscribers.set(name, entries.add(entry))
  return { remove: () => void entries.delete(entry) }
}

export function sendAppEvent<E extends AppEvent>(name: E, ...payload: Arguments<E>): void {
  const entries = subscribers.get(name) ?? new Set()
  const current = [...entries]
  for (const entry of current) {
    if (!entries.has(entry)) continue // ended by a handler before it
    try {
      entry.handler(...payload)
    } catch (error) {
      console.error(`${name} handler error: `, error)
    }
  }
}

export const removeAppEventListener = (subscription: Subscription): void => subscription.remove()

export const EvtEmitter = {
  addListener: addAppEventListener,
  sendEvent: sendAppEvent,
  removeListener: removeAppEventListener,
}
