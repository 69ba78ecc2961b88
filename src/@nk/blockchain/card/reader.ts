import type { BlockChainCoin } from '../coin/BlockChainCoin'
import type { BlockchainTransaction } from '../coin/BlockchainTransaction'
import type { KeyNode } from '../chain/keys'
import type { SignedTransaction } from '../wallet/HDWallet'
import type { WalletAccount } from '../wallet/WalletAccount'

/** What a read of a key card reports on its way. */
export type ReadingNFCMessage =
  | 'InvalidCardData'
  | 'InvalidServerData'
  | 'IncorrectPassword'
  | 'NotAimWalletID'
  | 'ConnectionError'
  | 'ConnectionTimeout'
  | 'UserCancel'
  | 'StartConnectServer'
  | 'StartAnalysisCardInfo'
  | 'LegalEmptyCard'
  | 'CardWalletPwCorrect'
  | 'GetCardData'
  | 'GetCardWalletInfo'

export interface CardReport {
  readonly error: boolean
  /** One of the names above, or the text of another error. */
  readonly message: ReadingNFCMessage | (string & {})
  readonly data?: unknown
}
type Listener = (report: CardReport) => void

/** What stands on the card in clear. */
export interface CardInfo {
  readonly WalletID: string
}
/** The card's wallet, once its password has opened it. */
export interface WalletCardCore extends CardInfo {
  readonly Mnemonic: string
  readonly Key0: string
}
/** A coin of the card, with the key that signs for it. */
export type CardToken = BlockChainCoin & { readonly hdNode: KeyNode }

/** A wallet whose keys are on a card. */
export interface CardWallet extends WalletAccount {
  signTransaction(transaction: BlockchainTransaction, node: KeyNode): Promise<SignedTransaction>
  /** r, s and v in hexadecimal; null without a hash or a key. */
  signMessageHashWithPrivKey(hash: string, privateKey: string): string | null
}

/** Reads cards and derives what they hold. */
export interface CardReader {
  /** Ends with `GetCardWalletInfo`. */
  startReadNFCCardWallet(walletID: string | null, listener: Listener): void
  /** Only asks whether the user knows the card's password. Ends with `CardWalletPwCorrect`. */
  startVerifyNFCCardPassword(walletID: string, listener: Listener): void
  /** The card alone, without password and server. Ends with `GetCardData`. */
  startReadNFCCardData(listener: Listener): void
  stopReadingNFCCardWallet(): void
  /** Null when the card lists no such coin. */
  mainTokenFromCardCoreData(card: WalletCardCore, chain: string): Promise<CardToken | null>
  tokenListFromCardCoreData(card: WalletCardCore): Promise<readonly CardToken[]>
  /** The pass phrase of the card's words. */
  key0ToAccountPassword(key0: string): string
}
