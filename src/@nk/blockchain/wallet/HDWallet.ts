import { APP_EVENT, sendAppEvent } from '@core/events'
import { _t, BlockchainDef, passwordPrompt, RedEvave, StoreMgr } from '@core/globals'
import { fewWords, pause, Tools } from '@core/tools'
import { untilRight } from '@core/untilRight'
import type { NewRecord } from '@store/storeMgr'
import {
  addressOfHDNode,
  ethV3KeystoreOfHDNode,
  hasEvmKey,
  HDNodeForToken,
  type KeyNode,
  privateKeyOfHDNode,
  publicKeyOfHDNode,
  toV3,
} from '../chain/keys'
import type { SignedMessage } from '../chain/Chain'
import { registered, type WalletType } from '../chain/registry'
import { defaultTokens, mainCoinsOfChain } from '../chain/supportedCoins'
import type { MultiKeyTRX } from '../chain/tron/coin/multiKey'
import type { MultiKeyTransfer } from '../chain/tron/coin/multiKeyTransfers'
import type { SignRequest } from '../chain/tron/MultiKeyTRXHelper'
import type { AddressCaveat, BlockChainCoin } from '../coin/BlockChainCoin'
import { isNamed } from '../coin/blockchainCoinTools'
import type { BlockchainTransaction } from '../coin/BlockchainTransaction'
import { isMultiSigBTC } from '../coin/kinds'
import { type Source, take } from '../model'
import { messageHashForSign, signHash, signInputHash, type TypedData, typedDataHash } from './messages'
import * as secrets from './mnemonic'
import { WalletAccount } from './WalletAccount'

type HDRecord = NewRecord<'HDWalletMgr'>

/** Which role the password plays: it only unlocks the wallet, or it is the passphrase of its words, too. */
const tPasswordType = { PIN: 'PIN', Passphrase: 'Passphrase' } as const

export interface SignedTransaction {
  hash: string
  rawTx: string
}
interface MessageHashReply {
  error: boolean
  message: string
  data: string | null
}

/** Rejects without a reason when the user gives up. */
export async function askForWalletPassword(wallet: WalletAccount, why = ''): Promise<string> {
  // The password of one wallet may guard another
  const name = RedEvave.WalletMgr.WalletAccounts.length > 1 ? fewWords(wallet.Name) : ''
  const question = [_t('common.inputWalletPassword'), name, why].filter(Boolean).join('\n')
  const ask = () => passwordPrompt('', question)
  const isRight = (password: string) => wallet.isPasswordCorrect(password)
  return (await untilRight(ask, isRight, _t('common.walletAccountPwIncorrect'))) ?? Promise.reject()
}

const hasHadMoney = ({ _BalanceCache, history }: BlockChainCoin) => _BalanceCache !== '0' || history.text !== '[]'
const mayBeTold = ({ isBalanceKnown, isKnownToServers }: BlockChainCoin) => !isBalanceKnown && isKnownToServers

/** A wallet whose keys all come from words that the phone keeps. Seed and keys exist while one operation runs. */
export class HDWallet extends WalletAccount<HDRecord> {
  static readonly tPasswordType = tPasswordType
  static readonly generateRandomMnemonic = secrets.generateRandomMnemonic
  static readonly isValidMnemonic = secrets.isValidMnemonic
  static readonly isValidMnemonicWord = secrets.isValidMnemonicWord
  static readonly languageOfMnemonic = secrets.languageOfMnemonic
  static readonly mnemonicToSeed = secrets.mnemonicToSeed
  static readonly EncryptMnemonicData = secrets.EncryptMnemonicData
  static readonly DecryptMnemonicData = secrets.DecryptMnemonicData
  static readonly EncryptPassphraseData = secrets.EncryptPassphraseData
  static readonly DecryptPassphraseData = secrets.DecryptPassphraseData
  static readonly EncryptPasswordHash = secrets.EncryptPasswordHash
  static readonly generateUniqueTag = secrets.generateUniqueTag
  static readonly HDNodeForToken = HDNodeForToken
  static readonly addressOfHDNode = addressOfHDNode
  static readonly publicKeyOfHDNode = publicKeyOfHDNode
  static readonly privateKeyOfHDNode = privateKeyOfHDNode
  static readonly ethV3KeystoreOfHDNode = ethV3KeystoreOfHDNode
  static readonly toV3 = toV3

  // Enciphered under the password, as stored
  declare Mnemonic: string
  declare Passphrase: string | null
  declare PasswordHash: string
  declare PasswordType: string | null
  declare MnemonicLanguage: string
  declare AccountIndex: number
  declare Remarks: string | null
  declare Unproven: boolean
  declare private renewal: Promise<void> | null
  /** Whatever is under way may have been begun with a wrong address. */
  declare private hasCorrected: boolean

  protected override setDefaults(): void {
    super.setDefaults()
    Object.assign(this, {
      Mnemonic: '',
      Passphrase: null,
      PasswordHash: '',
      PasswordType: null,
      MnemonicLanguage: 'en',
      AccountIndex: 0,
      Remarks: null,
      Unproven: false,
      renewal: null,
      hasCorrected: false,
    })
  }
  override initWithSourceData(source: Source<HDRecord>): void {
    super.initWithSourceData(source)
    take(this as HDWallet, source, 'Mnemonic', 'Passphrase', 'PasswordHash', 'PasswordType')
    take(this as HDWallet, source, 'MnemonicLanguage', 'AccountIndex', 'Remarks', 'Unproven')
  }
  override get WalletType(): WalletType {
    return BlockchainDef.WALLET_TYPE.HD
  }

  protected override get store() {
    return StoreMgr.HDWalletMgr
  }
  private get secretFields() {
    const { Mnemonic, MnemonicLanguage, AccountIndex, PasswordHash, PasswordType, Passphrase } = this
    return { Mnemonic, MnemonicLanguage, AccountIndex, PasswordHash, PasswordType, Passphrase }
  }
  protected override record(): HDRecord {
    const { UniqueTag, BiometricsPay, Remarks, Unproven, _HashSigOrderKeys: HashSigOrder } = this
    return { ...this.commonRecord(), ...this.secretFields, UniqueTag, BiometricsPay, Remarks, Unproven, HashSigOrder }
  }

  override migrationInfo(): object {
    return { WalletType: this.WalletType, ...this.secretFields, ...this.migrationWalletBaseInfo() }
  }
  /** The words tell its own addresses, but not who the partners of a shared one are. */
  override caveatOf(coin: BlockChainCoin): AddressCaveat {
    return super.caveatOf(coin) && (isMultiSigBTC(coin) ? 'uncompared' : 'unchecked')
  }

  /** A wrong word or password opens another wallet, in which nothing has ever been. */
  get looksMistyped(): boolean {
    return this.Unproven && this.HoldingChainCoin.every((coin) => !mayBeTold(coin) && !hasHadMoney(coin))
  }
  override async updateHoldingChainCoinBalance(onEach?: () => void, goesOn?: () => boolean): Promise<boolean> {
    const isComplete = await super.updateHoldingChainCoinBalance(onEach, goesOn)
    if (this.Unproven && this.HoldingChainCoin.some(hasHadMoney)) {
      this.Unproven = false
      this.updatePureProperty({ Unproven: false })
    }
    return isComplete
  }

  // Password and seed

  /** Every password passes here, so this is also the first moment at which addresses can be derived anew. */
  override isPasswordCorrect(password: string): boolean {
    if (!password || !secrets.isPasswordOfHash(this.PasswordHash, password)) return false
    this.renewAddresses(password).catch((error: unknown) => console.error('renewAddresses error: ', error))
    return true
  }

  /**
   * The same without a stop of the screen. Unchecked addresses of a backup code are derived anew before it resolves, so
   * that the next signature finds its key.
   */
  async checkPassword(password: string): Promise<boolean> {
    if (password) await Tools.stretchAside(password, this.PasswordHash)
    if (!this.isPasswordCorrect(password)) return false
    if (this.isUnchecked) await this.renewAddresses(password).catch(() => {}) // it was logged
    return true
  }

  override verifyWalletAccountPassword(why?: string): Promise<string> {
    return askForWalletPassword(this, why)
  }

  /** The words and their passphrase. Null under a wrong password, or when they are damaged. */
  private seedSource(password: string, type = this.PasswordType): [words: string, passphrase?: string] | null {
    if (!this.isPasswordCorrect(password)) {
      console.log('Incorrect password!')
      return null
    }
    const words = secrets.DecryptMnemonicData(this.Mnemonic, password)
    if (!secrets.languageOfMnemonic(words)) return null
    if (type !== tPasswordType.PIN) return [words, password]
    if (!this.Passphrase) return [words]
    const passphrase = secrets.DecryptPassphraseData(this.Passphrase, password)
    return passphrase ? [words, passphrase] : null
  }
  _getSeed(password: string, type = this.PasswordType): Uint8Array | null {
    const source = this.seedSource(password, type)
    return source && secrets.mnemonicToSeed(...source)
  }

  /** Where the password is the words' passphrase, another one would lead to other coins. */
  async modifyPINPassword(oldPassword: string, newPassword: string): Promise<string> {
    if (this.PasswordType !== tPasswordType.PIN) throw new Error('This password is part of the wallet and stays')
    if (!this.isPasswordCorrect(oldPassword)) throw new Error('incorrect old password!')
    if (!newPassword) throw new Error('The new password is empty')
    const words = secrets.DecryptMnemonicData(this.Mnemonic, oldPassword)
    const passphrase = this.Passphrase && secrets.DecryptPassphraseData(this.Passphrase, oldPassword)
    if (!words || passphrase === '') throw new Error('The stored words are damaged')
    const changed = {
      Mnemonic: secrets.EncryptMnemonicData(words, newPassword),
      Passphrase: passphrase && secrets.EncryptPassphraseData(passphrase, newPassword),
      PasswordHash: secrets.EncryptPasswordHash(newPassword),
    }
    const { Mnemonic, Passphrase, PasswordHash } = this
    const change = (fields: typeof changed) => this.updatePureProperty({ ...fields }) && !!Object.assign(this, fields)
    if (!change(changed)) throw new Error('The new password could not be saved')
    await StoreMgr.flushed().catch((error: unknown) => {
      change({ Mnemonic, Passphrase, PasswordHash }) // else it would hold later, though the user has read that it doesn't
      throw error
    })
    return newPassword
  }

  // Keys

  _HDNodeForCoin(coin: BlockChainCoin, seed: Uint8Array): KeyNode | null {
    return HDNodeForToken(seed, coin)
  }
  HDNodeForCoin(coin: BlockChainCoin, password: string): KeyNode | null {
    const seed = this._getSeed(password)
    return seed && this._HDNodeForCoin(coin, seed)
  }
  async addressOfWalletCoin(coin: BlockChainCoin, password: string) {
    const source = this.seedSource(password)
    const seed = source && (await secrets.mnemonicToSeedAside(...source))
    await pause() // the key takes a slow phone long enough by itself
    return this.addressOf(coin, seed && this._HDNodeForCoin(coin, seed))
  }
  /** As the network writes it that the wallet is on. */
  addressOf({ BelongToChain }: BlockChainCoin, node: KeyNode | null) {
    return addressOfHDNode(node, this.networks.getNetworkOfChain(BelongToChain)?.NetworkName)
  }
  /** Another key would pay from another address than the one that the user sees. Accounts of several keys have none of their own. */
  private async isKeyOf(coin: BlockChainCoin, node: KeyNode): Promise<boolean> {
    if (coin.isMultiKeyGasToken || coin.GasToken?.isMultiKeyGasToken) return true
    const address = await this.addressOf(coin, node)
    return !!address && coin.toMachineAddress(address) === coin.Address
  }

  /** It has addresses from a backup code that are not checked yet. */
  get isUnchecked(): boolean {
    return this.HoldingChainCoin.some(({ addressCaveat }) => addressCaveat === 'unchecked')
  }
  /** Puts a new coin in the place of each whose address is outdated, or was another one in a backup code. */
  renewAddresses(password: string): Promise<void> {
    const isOutdated = this.HoldingChainCoin.some(({ addressCaveat }) => addressCaveat === 'outdated')
    if (!isOutdated && !this.isUnchecked) return Promise.resolve()
    this.renewal ??= StoreMgr.readHistories()
      .then(() => import('./renewal'))
      .then(({ renew }) => renew(this, password))
      .then((hasCorrected) => void (this.hasCorrected ||= hasCorrected))
      .finally(() => (this.renewal = null))
    return this.renewal
  }
  /** Nothing is signed from or for an address of a backup code before it has been checked. */
  private async checkAddresses(password: string): Promise<void> {
    if (this.isUnchecked) await this.renewAddresses(password)
    if (!this.hasCorrected) return
    this.hasCorrected = false
    throw new Error(_t('common.addressesCorrected'))
  }
  /** Puts saved coins in the places of held ones. What `along` changes reaches the disk with them, or not at all. */
  async replaceCoins(renewed: ReadonlyMap<BlockChainCoin, BlockChainCoin>, along = () => {}): Promise<void> {
    // Coins have a file of their own: whenever the app is killed, the wallet's list names records that exist
    await StoreMgr.flushed()
    this.HoldingChainCoin = this.HoldingChainCoin.map((coin) => renewed.get(coin) ?? coin)
    this.saveHoldingKeys()
    along()
    await StoreMgr.flushed()
    for (const [old, coin] of renewed) {
      old.removeFromDataBase()
      sendAppEvent(APP_EVENT.hadAddTokenToWallet, coin)
    }
  }

  /** Gives a new wallet the main coin of every chain, with the tokens that the build lists for it. */
  async createDefaultCoinToHDWallet(password: string): Promise<BlockChainCoin[]> {
    if (this.HoldingChainCoin.length > 0) return this.HoldingChainCoin
    if (!password) throw new Error('need password to create hd address')
    const seed = this._getSeed(password)
    const coins: BlockChainCoin[] = []
    for (const chain of seed ? registered.keys() : []) coins.push(...(await this.defaultCoins(chain, seed!)))
    const isSaved = StoreMgr.HDWalletMgr.write(() => {
      for (const coin of coins) if (!coin.saveToDataBase()) throw new Error(`${coin.ShowName} could not be saved`)
    })
    if (!isSaved) throw new Error('The coins could not be saved')
    this.HoldingChainCoin = coins
    this.saveHoldingKeys()
    return coins
  }

  private async defaultCoins(chain: string, seed: Uint8Array): Promise<BlockChainCoin[]> {
    const { WalletID } = this
    const coins = mainCoinsOfChain(chain, { WalletID, AddressIndex: 0 })
    for (const coin of coins) {
      const node = this._HDNodeForCoin(coin, seed)
      Object.assign(coin, { Address: await this.addressOf(coin, node) }, node && coin.chain.keys.keptByCoin?.(node))
    }
    const [main] = coins
    const tokens = main?.Address ? defaultTokens(chain, { WalletID, AddressIndex: 0, Address: main.Address }) : []
    return [...coins.filter(({ Address }) => Address), ...tokens]
  }

  // Signatures. Each operation ends at its first failed check

  async signTransaction(transaction: BlockchainTransaction, password: string): Promise<SignedTransaction> {
    if (!transaction?.Coin || !password) throw new Error('Not enough params to sign tx')
    if (!this.isPasswordCorrect(password)) throw new Error('Incorrect password')
    await this.checkAddresses(password)
    const node = this.HDNodeForCoin(transaction.Coin, password)
    if (!node) throw new Error('sign tx error: get null token node!')
    if (!(await this.isKeyOf(transaction.Coin, node)))
      throw new Error('sign tx error: the key is not that of the address')
    return HDWallet.signTransactionWithHDNode(transaction, node)
  }
  static async signTransactionWithHDNode(
    transaction: BlockchainTransaction,
    node: KeyNode,
  ): Promise<SignedTransaction> {
    await transaction.checkBeforeSigning()
    const { Hash, RawTxData } = await transaction.constructTransaction(node)
    if (!RawTxData) throw new Error('sign tx error: no signed data')
    return { hash: Hash, rawTx: RawTxData }
  }

  /** The key that signs for a coin, after the password. `action` names what fails without it. */
  private async nodeToSign(coin: BlockChainCoin, password: string, action: string): Promise<KeyNode> {
    if (!this.isPasswordCorrect(password)) throw new Error(_t('common.walletAccountPwIncorrect'))
    await this.checkAddresses(password)
    const node = this.HDNodeForCoin(coin, password)
    if (!node) throw new Error(`${action} error: get null token node!`)
    return node
  }

  messageHashForSign(message: string, personal = true): string {
    return messageHashForSign(message, personal)
  }
  /** Coins of the OKU chain have a key type, and signatures of their own. */
  signMessageForToken(
    coin: BlockChainCoin & { readonly KeyType: number },
    message: string,
    password: string,
  ): Promise<SignedMessage>
  signMessageForToken(coin: BlockChainCoin, message: string, password: string, personal?: boolean): Promise<string>
  async signMessageForToken(
    coin: BlockChainCoin,
    message: string,
    password: string,
    personal = true,
  ): Promise<string | SignedMessage> {
    const node = await this.nodeToSign(coin, password, 'sign message')
    const own = coin.chain.messages?.sign
    return own ? own(message, node) : this.signWithNode(coin, messageHashForSign(message, personal), node)
  }
  async signMessageHashForToken(coin: BlockChainCoin, hash: string, password: string): Promise<string> {
    if (!hash || !password) throw new Error('Not enough params to sign')
    return this.signWithNode(coin, hash, await this.nodeToSign(coin, password, 'sign message'))
  }
  _signMessageHashOfToken(
    coin: BlockChainCoin,
    hash: string,
    password: string,
    callback: (reply: MessageHashReply) => void,
  ): void {
    this.signMessageHashForToken(coin, hash, password).then(
      (data) => callback({ error: false, message: 'success', data }),
      (error: Error) => callback({ error: true, message: error.message, data: null }),
    )
  }
  /** With any other chain's key, such as Bitcoin's, the hash that a site hands in could be that of a payment. */
  private signWithNode(coin: BlockChainCoin, hash: string, { privateKey }: KeyNode): string {
    if (!hasEvmKey(coin.BelongToChain) && !isNamed(coin, 'TRX')) throw new Error('sign message fail')
    return (coin.chain.messages?.signHash ?? signHash)(hash, privateKey)
  }
  /** Null without a hash or a key. The key card signs with it, too. */
  static _signMessageHashWithPrivKey(hash: string, privateKey: string): string | null {
    return hash && privateKey ? signHash(hash, Tools.hexToBytes(privateKey)) : null
  }

  signETHMessage(message: string, password: string, personal = true): Promise<string> {
    return this.signWithHeldCoin('ETH', message, password, personal)
  }
  signRUDAMessage(message: string, password: string, personal = true): Promise<string> {
    return this.signWithHeldCoin('RUDA', message, password, personal)
  }
  signYChainMessage(message: string, password: string, personal = true): Promise<string> {
    return this.signWithHeldCoin('YCoin', message, password, personal)
  }
  private async signWithHeldCoin(name: 'ETH' | 'RUDA' | 'YCoin', message: string, password: string, personal: boolean) {
    const coin: BlockChainCoin | null = this[`HoldingChainCoin${name}`]
    if (!coin) throw new Error(`Have no ${name} token`)
    return this.signMessageForToken(coin, message, password, personal)
  }

  /** For chains that sign messages in a way of their own. */
  async verifySignMessageForToken(
    coin: BlockChainCoin,
    password: string,
    message: string,
    signature: string,
  ): Promise<Pick<SignedMessage, 'SignerAddress'>> {
    const node = await this.nodeToSign(coin, password, 'verify message')
    const verify = coin.chain.messages?.verify
    if (!verify) throw new Error('verify message error: not offered on this chain')
    return verify(message, signature, node)
  }

  async signTypedDataForToken(coin: BlockChainCoin, data: TypedData, password: string): Promise<string> {
    if (!this.isPasswordCorrect(password)) throw new Error(_t('common.walletAccountPwIncorrect'))
    if (!data?.Domain || !data.Types || !data.Value) throw new Error('Insufficient parameter to sign')
    if (!hasEvmKey(coin.BelongToChain)) throw new Error('sign typed data error')
    const { privateKey } = await this.nodeToSign(coin, password, 'sign typed data')
    return `0x${signHash(await typedDataHash(data), privateKey)}`
  }

  /** A partner's part of a payment from a Bitcoin account of several keys. */
  async signMultiSigBTCInputHash(
    request: { readonly from: string; readonly hashSignPairs: readonly { readonly hash: string }[] },
    password: string,
  ): Promise<{ hash: string; sign: string }[]> {
    const accounts = this.HoldingAllChainCoinOfName(BlockchainDef.COIN_NAME.MultiSigBTC ?? '')
    if (!accounts) throw new Error('Have no MultiSigBTC token')
    if (!request || !password) throw new Error('Not enough params to sign')
    if (!this.isPasswordCorrect(password)) throw new Error(_t('common.walletAccountPwIncorrect'))
    const account = accounts.find(({ Address }) => Address === request.from)
    if (!account) throw new Error('Have no current MultiSigBTC token')
    const { privateKey } = await this.nodeToSign(account, password, 'sign')
    return request.hashSignPairs.map(({ hash }) => ({ hash, sign: signInputHash(hash, privateKey) }))
  }

  /** Activates a multi-key TRON account: all that the account's own key ever signs. */
  async signMultiKeyTRXUpdatePermissions(
    coin: MultiKeyTRX,
    password: string,
  ): Promise<{ coin: MultiKeyTRX; hex: string }> {
    if (!coin || !password) throw new Error('Not enough params to sign')
    const { MultiKeyTRXHelper } = await import('../chain/tron/MultiKeyTRXHelper')
    const { privateKey } = await this.nodeToSign(coin, password, 'sign')
    return { coin, hex: await MultiKeyTRXHelper.signUpdatePermissions(coin, privateKey) }
  }
  /** A partner's signature, for bytes that do what the request says and nothing else. */
  async signMultiKeyTRXTxRaw(request: SignRequest, password: string): Promise<string> {
    const { MultiKeyTRXHelper } = await import('../chain/tron/MultiKeyTRXHelper')
    const { privateKey } = await this.partnerKey(request?.from, password)
    MultiKeyTRXHelper.readRequest(this, request)
    return MultiKeyTRXHelper.signTxRawWithPrivKey(privateKey, request)
  }
  /** Completes a transfer with this wallet's own signature. */
  async signMultiKeyTRXTxToSend(transfer: MultiKeyTransfer, password: string): Promise<SignedTransaction> {
    return HDWallet.signTransactionWithHDNode(transfer, await this.partnerKey(transfer?.FromAddress, password))
  }
  /** The wallet takes part in a multi-key account with the key of its own TRX. */
  private async partnerKey(account: unknown, password: string): Promise<KeyNode> {
    if (!account || !password) throw new Error('Not enough params to sign')
    const coin = this.HoldingChainCoinTRX
    if (!coin) throw new Error('Have no TRX token')
    const node = await this.nodeToSign(coin, password, 'sign')
    if (!this.HoldingChainCoinMultiKeyTrx.some(({ Address }) => Address === account))
      throw new Error(_t('MultiKeyTRX.notHeld'))
    return node
  }
}
