import { install, StoreMgr } from '@core/globals'
import type { NewRecord } from '@store/storeMgr'
import type { KeyNode } from '../chain/keys'
import type { BlockChainCoin } from '../coin/BlockChainCoin'
import type { BlockchainTransaction } from '../coin/BlockchainTransaction'
import { type Source, take } from '../model'
import { askForWalletPassword, HDWallet, type SignedTransaction } from '../wallet/HDWallet'
import { messageHashForSign } from '../wallet/messages'
import { WatchedWallet } from '../wallet/WatchedWallet'
import { NFCManager } from './nfcManager'
import * as reader from './reader'
import * as tokens from './tokens'

type CardWalletRecord = NewRecord<'DUDWalletMgr'>

export interface CardWalletInfo {
  readonly walletName: string
  readonly walletID: string | null
  readonly tokenList: readonly object[]
  readonly NFCID: string | null
  readonly CardID: string | null
}

/** A wallet whose keys come from a key card. The phone keeps no secret of it: every signature begins with a read. */
export class DUDWallet extends WatchedWallet<CardWalletRecord> {
  static readonly startReadNFCCardWallet = reader.startReadNFCCardWallet
  static readonly startVerifyNFCCardPassword = reader.startVerifyNFCCardPassword
  static readonly startReadNFCCardData = reader.startReadNFCCardData
  static readonly stopReadingNFCCardWallet = reader.stopReadingNFCCardWallet
  static readonly tokenListFromCardCoreData = tokens.tokenListFromCardCoreData
  static readonly mainTokenFromCardCoreData = tokens.mainTokenFromCardCoreData
  static readonly seedOfCard = tokens.seedOfCard

  /** The hardware id of the card's tag. */
  declare NFCID: string | null
  /** The number that is printed on the card. */
  declare CardID: string | null

  override get WalletType() {
    return 'DUD' as const
  }
  protected override setDefaults(): void {
    super.setDefaults()
    this.NFCID = this.CardID = null
  }
  override initWithSourceData(source: Source<CardWalletRecord>): void {
    super.initWithSourceData(source)
    take(this as DUDWallet, source, 'NFCID', 'CardID')
  }

  protected override get store() {
    return StoreMgr.DUDWalletMgr
  }
  protected override record(): CardWalletRecord {
    const { NFCID, CardID, _HashSigOrderKeys: HashSigOrder } = this
    return { ...this.commonRecord(), NFCID, CardID, HashSigOrder }
  }
  override migrationInfo(): object {
    const { WalletType, NFCID, CardID } = this
    return { WalletType, NFCID, CardID, ...this.migrationWalletBaseInfo() }
  }
  /** No password passes here: only a read of the card tells its owner. */
  override verifyWalletAccountPassword(): Promise<string> {
    return askForWalletPassword(this)
  }

  /** At the first bind and at each later one. The keys of the card's coins stay behind. */
  importCoinToKeystoreCardWallet(infos: readonly object[] = []): Promise<BlockChainCoin[]> {
    return this.importCoins(infos.map((info) => ({ ...info, hdNode: undefined })))
  }

  /** Binds a card. One that is known keeps its wallet, and only gets its coins anew. */
  static async createCardWallet(info: CardWalletInfo, known: DUDWallet | null = null): Promise<DUDWallet> {
    const { walletName: Name, walletID: UID, tokenList, NFCID, CardID } = info
    if (!UID) throw new Error('wallet ID is NULL !!')
    const wallet = known ?? new DUDWallet({ Name, UID, NFCID, CardID })
    await wallet.importCoinToKeystoreCardWallet(tokenList)
    if (!(await wallet.saveWhole())) throw new Error('The wallet could not be saved')
    return wallet
  }

  // Signatures, with the keys that a read has given

  signTransaction(transaction: BlockchainTransaction, node: KeyNode): Promise<SignedTransaction> {
    return HDWallet.signTransactionWithHDNode(transaction, node)
  }
  /** r, s and v in hexadecimal; null without a hash or a key. */
  signMessageHashWithPrivKey(hash: string, privateKey: string): string | null {
    return HDWallet._signMessageHashWithPrivKey(hash, privateKey)
  }
  signMessageWithPrivKey(message: string, privateKey: string, personal = true): string | null {
    return message ? this.signMessageHashWithPrivKey(messageHashForSign(message, personal), privateKey) : null
  }
}

/** In a build with key cards, before the wallets are read. */
export async function installCards(): Promise<void> {
  install({ DUDWallet, NFCManager })
  await NFCManager.isSupported().catch(() => {}) // then the phone has none
}
