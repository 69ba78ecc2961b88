import { _t, Alert, AppConfig, BlockchainDef, DUDWallet, RedEvave, RNBiometricsManager } from '@core/globals'
import { Tools } from '@core/tools'
import type { Notice } from '@core/untilRight'
import type { Index, SignedMessage } from '@function_module/dcExchange/codec'
import type { DUDWallet as CardWallet } from '@nk/blockchain/card/DUDWallet'
import type { WalletCardCore } from '@nk/blockchain/card/reader'
import type { CardInfo } from '@nk/blockchain/card/record'
import type { ZEVaduToken } from '@nk/blockchain/card/tokens'
import { addressOfHDNode, hasEvmKey, HDNodeForToken } from '@nk/blockchain/chain/keys'
import type { WalletType } from '@nk/blockchain/chain/registry'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import type { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import { NavBarPage, type Page } from '../../ui/BasePage'
import { formatAmount, formatFee } from '../../ui/figures'
import { readCard } from '../../ui/readCard'
import { whyFailed } from '../../ui/whyFailed'

/** Forms of one family share the wording of their messages. */
export type FormTexts = 'paymentETHPage' | 'paymentBTCPage' | 'paymentXRPPage'

type Ways = Partial<Record<WalletType, (wallet: WalletAccount) => unknown>>

/** Who signs depends on the wallet's kind alone. A kind without a way does nothing. */
export function signByWalletKind(wallet: WalletAccount | null, ways: Ways, texts: FormTexts = 'paymentETHPage'): void {
  if (wallet) ways[wallet.WalletType]?.(wallet)
  else Alert(_t(`${texts}.notLocalWallet`), _t(`${texts}.notLocalWalletMsg`))
}

/** After a wrong password. */
export const notSigned = (texts: FormTexts | 'QRPaymentPage' = 'paymentETHPage'): Notice => [
  _t(`${texts}.singFail`),
  `${_t(`${texts}.signFailMsg`)}: ${_t('common.walletAccountPwIncorrect')}`,
]

/** Stands in the question for the password, where a call leaves without a last look. */
export const highestFeeOf = ({ highestCost = '0', feeSymbol }: BlockchainTransaction): string =>
  _t('MultisigEToken.payFeeMsg').replace('{}', () => formatFee(highestCost, feeSymbol))

/** False when the user has read why there is no signature. */
export async function showSigning(page: Page, sign: () => Promise<unknown>, texts: FormTexts): Promise<boolean> {
  page.showActivityToast(_t(`${texts}.signingTx`))
  await page.pause(200) // deriving the key stops the screen: the toast must be drawn before
  try {
    await sign()
  } catch (error) {
    page.hideActivityToast()
    await page.pause(100)
    page.showAlert(_t(`${texts}.singFail`), `${_t(`${texts}.signFailMsg`)}: ${whyFailed(error)}`)
    return false
  }
  page.hideActivityToast()
  await page.pause(200)
  return true
}

/** The same with a wallet's password. */
export function signWithPassword(
  page: Page,
  wallet: HDWallet,
  transaction: BlockchainTransaction,
  password: string,
  texts: FormTexts = 'paymentETHPage',
  sign: () => Promise<unknown> = () => wallet.signTransaction(transaction, password),
): Promise<boolean> {
  return showSigning(page, sign, texts)
}

/** Signs, then opens the page that sends. */
export async function signAndSend(...signing: Parameters<typeof signWithPassword>): Promise<void> {
  const [page, , Transaction] = signing
  if (await signWithPassword(...signing)) page.pushPage('sendTransaction', { Transaction })
}

interface Completion<T> {
  error: boolean
  message: string
  data: T
}
type Done<T> = (completion: Completion<T>) => void

/** An order of a payment server that wants a hash signed. */
interface HashOrder {
  readonly WalletID: string | null
  readonly BelongToChain: string
  readonly RawHash: string | null
  SignRSV: string | null
}
/** An order of an exchange site that wants several messages signed. */
interface MessagesOrder {
  readonly WalletID: string | null
  readonly BelongToChain: string
  readonly Messages: readonly { readonly RawHash: string; readonly Message: string; readonly Index: Index }[]
}
type CardText = 'notThisWalletTrans' | 'notThisWalletOrder' | 'notBindThisWalletYet' | 'walletNotSupportToken'

/** On which chains a card signs hashes, and whose coin it must hold for that. */
const hashChains = { Bitcoin: 'BTC', Ethereum: 'ETH', DARUViduv: 'RUDA', VEZavov: 'JXC', YChain: 'YCoin' } as const

/**
 * The base of every page that signs: the ways of wallets whose keys are on a card.
 * Each operation ends without a word to its caller once the user knows why there is no signature.
 */
export class NfcSignedBasePage<P = object, S = object> extends NavBarPage<P, S> {
  override componentWillUnmount(): void {
    super.componentWillUnmount()
    DUDWallet?.stopReadingNFCCardWallet()
  }

  // Reading

  /** The page keeps nothing of it: a coin's home stays open for long. */
  startScanZEVaduWallet(walletID: string): Promise<WalletCardCore | null> {
    const busy = _t('bindZEVaduWalletPage.scanButton')
    return readCard<WalletCardCore>(this, 'GetCardWalletInfo', busy, (reader, listener) =>
      reader.startReadNFCCardWallet(walletID, listener),
    )
  }
  readCardAgainToConfirm(): Promise<CardInfo | null> {
    const busy = _t('requestNFCSignPage.scanCardAgain')
    return readCard<CardInfo>(this, 'GetCardData', busy, (reader, listener) => reader.startReadNFCCardData(listener))
  }

  /** Looks for the wallet and its card. */
  private async openCard(walletID: string, work: readonly { readonly BelongToChain: string }[]) {
    const wallet = RedEvave.walletWithID(walletID) as CardWallet | null
    if (!wallet) return this.refuseCard('notBindThisWalletYet')
    if (!work.every(({ BelongToChain }) => AppConfig.isSupportChain(BelongToChain)))
      return this.refuseCard('walletNotSupportToken')
    const card = await this.startScanZEVaduWallet(walletID)
    return card && { wallet, card }
  }
  /** The key of the coin's own address. The busy toast stays with it. */
  protected async keyFromCard(coin: BlockChainCoin) {
    const opened = await this.openCard(coin.WalletID!, [coin])
    if (!opened) return null
    const hdNode = HDNodeForToken(DUDWallet!.seedOfCard(opened.card), coin)
    const address = await addressOfHDNode(hdNode)
    if (!hdNode || !address || !Tools.isSameAddress(coin.toMachineAddress(address), coin.Address))
      return this.refuseCard('notThisWalletTrans')
    await this.beginSigning()
    return { wallet: opened.wallet, hdNode }
  }
  private refuseCard(text: CardText): null {
    this.hideActivityToast()
    this.showAlert(_t(`requestNFCSignPage.${text}`), _t(`requestNFCSignPage.${text}Msg`), { text: 'OK' })
    return null
  }
  private async beginSigning(): Promise<void> {
    this.showActivityToast(_t('requestNFCSignPage.signingTrans'))
    await this.pause(100)
  }
  protected async alertCardFailure(error: unknown): Promise<void> {
    this.hideActivityToast()
    await this.pause(100)
    this.showAlert(_t('requestNFCSignPage.singFail'), `${_t('requestNFCSignPage.signFailMsg')}: ${whyFailed(error)}`)
  }
  /** Nothing leaves the phone unless the same card is held to it once more. */
  protected async isCardConfirmed(walletID: string): Promise<boolean> {
    this.showActivityToast(_t('requestNFCSignPage.scanCardAgain'))
    await this.pause(200)
    const card = await this.readCardAgainToConfirm()
    if (!card) return false
    this.hideActivityToast()
    if (card.WalletID !== walletID) this.refuseCard('notThisWalletTrans')
    return card.WalletID === walletID
  }

  // Transactions

  isTokenSignForTrans(transaction: BlockchainTransaction | null, token: ZEVaduToken | null | undefined): boolean {
    return !!transaction && transaction.WalletID === token?.WalletID && transaction.FromAddress === token.Address
  }

  trySignTransactionWithCardWallet(
    wallet: WalletAccount,
    transaction: BlockchainTransaction,
    done: Done<BlockchainTransaction> = (completion) => this._pushToSendTransactionPage(completion),
  ): Promise<void> {
    return this.trySignTransactionWithCardWallet2(wallet, [transaction], (completion) =>
      done({ ...completion, data: transaction }),
    )
  }
  async trySignTransactionWithCardWallet2(
    { WalletID }: WalletAccount,
    transactions: readonly BlockchainTransaction[],
    done: Done<readonly BlockchainTransaction[]>,
  ): Promise<void> {
    const signings = await this.startSignatures(WalletID, transactions)
    if (!signings) return
    try {
      await Promise.all(signings)
    } catch (error) {
      return this.alertCardFailure(error)
    }
    if (await this.isCardConfirmed(WalletID)) done({ error: false, message: '', data: transactions })
  }
  /** The site that gets them waits for the signatures itself, and the card is read once. */
  async trySignDCTransactionWithCardWallet(
    { WalletID }: WalletAccount,
    transactions: readonly BlockchainTransaction[],
    done: Done<readonly Promise<BlockchainTransaction>[]> = () => {},
  ): Promise<void> {
    const signings = await this.startSignatures(WalletID, transactions)
    this.hideActivityToast()
    if (signings) done({ error: false, message: '', data: signings })
  }

  /** All or none: the card must hold the paying address of each transaction. */
  private async startSignatures(walletID: string, transactions: readonly BlockchainTransaction[]) {
    const opened = await this.openCard(walletID, transactions)
    if (!opened) return null
    const { wallet, card } = opened
    const chains = [...new Set(transactions.map(({ BelongToChain }) => BelongToChain))]
    const tokens = await Promise.all(chains.map((chain) => DUDWallet!.mainTokenFromCardCoreData(card, chain)))
    const tokenFor = ({ BelongToChain }: BlockchainTransaction) => tokens[chains.indexOf(BelongToChain)]
    if (!transactions.every((transaction) => this.isTokenSignForTrans(transaction, tokenFor(transaction))))
      return this.refuseCard('notThisWalletTrans')
    await this.beginSigning()
    return transactions.map(async (transaction) => {
      await wallet.signTransaction(transaction, tokenFor(transaction)!.hdNode)
      return transaction
    })
  }

  _pushToSendTransactionPage({ error, data }: Completion<BlockchainTransaction>): void {
    if (!error) this.runDelay(() => this.pushPage('sendTransaction', { Transaction: data }), 200)
  }

  // Hashes

  /** With the key of the coin's own address. The hash must be one that this app has worked out. */
  protected async signHashWithCard(coin: BlockChainCoin, hash: string): Promise<string | null> {
    const signer = await this.keyFromCard(coin)
    if (!signer) return null
    const signature = signer.wallet.signMessageHashWithPrivKey(hash, Tools.bytesToHex(signer.hdNode.privateKey))
    return (await this.isCardConfirmed(coin.WalletID!)) ? signature : null
  }

  isOrderBelongToWallet(
    order: Pick<HashOrder, 'WalletID' | 'BelongToChain'> | null,
    card: { readonly WalletID: string; readonly TokenList: readonly { readonly Name: string | null }[] } | null,
  ): boolean {
    if (!order || order.WalletID !== card?.WalletID) return false
    const { CHAIN_NAME, COIN_NAME } = BlockchainDef
    const chain = Object.entries(hashChains).find(
      ([key]) => CHAIN_NAME[key as keyof typeof hashChains] === order.BelongToChain,
    )
    return !!chain && card.TokenList.some(({ Name }) => Name === COIN_NAME[chain[1]])
  }

  trySignHashSigOrderWithCardWallet(
    wallet: WalletAccount,
    order: HashOrder,
    done: Done<string | null> = () => {},
  ): Promise<void> {
    return this.trySignHashSigOrderWithCardWallet2(wallet, [order], (completion) =>
      done({ ...completion, data: completion.data && order.SignRSV }),
    )
  }
  async trySignHashSigOrderWithCardWallet2(
    { WalletID }: WalletAccount,
    orders: readonly HashOrder[],
    done: Done<readonly HashOrder[] | null> = () => {},
  ): Promise<void> {
    const signatures = await this.signHashes(
      WalletID,
      orders.map((order) => ({ order, hash: order.RawHash })),
    )
    if (!signatures) return
    if (signatures.includes(null)) return this.alertNoSignature(done)
    for (const [i, order] of orders.entries()) order.SignRSV = signatures[i]!
    if (await this.isCardConfirmed(WalletID)) done({ error: false, message: 'signal success', data: orders })
  }
  async trySignDCHashSignMessagesWithCardWallet(
    { WalletID }: WalletAccount,
    order: MessagesOrder,
    done: Done<readonly SignedMessage[] | null> = () => {},
  ): Promise<void> {
    const signatures = await this.signHashes(
      WalletID,
      order.Messages.map(({ RawHash }) => ({ order, hash: RawHash })),
    )
    if (!signatures) return
    if (signatures.includes(null)) return this.alertNoSignature(done)
    const rows = order.Messages.map(({ Index: index, Message: message, RawHash }, i) => {
      const [r, s, v] = [signatures[i]!.slice(0, 64), signatures[i]!.slice(64, 128), signatures[i]!.slice(128)]
      return { index, message, hash: `0x${RawHash}`, r: `0x${r}`, s: `0x${s}`, v: `0x${v}` }
    })
    this.hideActivityToast()
    done({ error: false, message: 'signal success', data: rows })
  }

  /** A null stands for a hash that got no signature. */
  private async signHashes(
    walletID: string,
    work: readonly { order: Pick<HashOrder, 'WalletID' | 'BelongToChain'>; hash: string | null }[],
  ): Promise<(string | null)[] | null> {
    const opened = await this.openCard(
      walletID,
      work.map(({ order }) => order),
    )
    if (!opened) return null
    const { wallet, card } = opened
    const info = { WalletID: card.WalletID, TokenList: await DUDWallet!.tokenListFromCardCoreData(card) }
    if (!work.every(({ order }) => this.isOrderBelongToWallet(order, info)))
      return this.refuseCard('notThisWalletOrder')
    await this.beginSigning()
    const seed = DUDWallet!.seedOfCard(card)
    return work.map(({ order: { BelongToChain }, hash }) => {
      // With Bitcoin's key a bare hash could be that of a payment
      const node = hasEvmKey(BelongToChain) && HDNodeForToken(seed, { BelongToChain, AddressIndex: 0 })
      return node && hash ? wallet.signMessageHashWithPrivKey(hash, Tools.bytesToHex(node.privateKey)) : null
    })
  }
  private alertNoSignature(done: Done<null>): void {
    this.hideActivityToast()
    const text = _t('requestNFCSignPage.singFail')
    const onPress = () => done({ error: true, message: 'signal error.', data: null })
    this.runDelay(() => this.showAlert(text, text, { text: _t('common.ok'), onPress }), 100)
  }
}

/** Adds the way of software wallets: their password, from the phone's biometric check or typed. */
export class PaymentBiometricsPage<P = object, S = object> extends NfcSignedBasePage<P, S> {
  protected readonly texts: FormTexts = 'paymentETHPage'

  async tryHDSignWithInputPassword(wallet: HDWallet, transaction: BlockchainTransaction): Promise<void> {
    if (!wallet.BiometricsPay) return this.inputPasswordPrompt(wallet, transaction)
    this.showActivityToast(_t('biometricsPage.verify'))
    const entry = await RNBiometricsManager.decryptWithBiometrics(wallet.WalletID).catch(() => null)
    if (entry) return this.trySignTransaction(wallet, transaction, entry.password)
    return this.inputPasswordPrompt(wallet, transaction)
  }

  async inputPasswordPrompt(wallet: HDWallet, transaction: BlockchainTransaction): Promise<void> {
    const question = [_t(`${this.texts}.inputPassword`), this.whatIsSigned(transaction)] as const
    const password = await this.passwordOf(wallet, ...question, ...notSigned(this.texts))
    if (password === null) this.hideActivityToast()
    else await this.trySignTransaction(wallet, transaction, password)
  }

  private whatIsSigned(transaction: BlockchainTransaction): string {
    const amount = transaction.isNFTTransaction ? '0' : transaction.AmountString().defaultUnit
    if (amount === '0') return _t(`${this.texts}.inputPasswordMsg`)
    return _t('paymentETHPage.signsAmount').replace('{}', () => formatAmount(amount, transaction.TokenSymbol))
  }

  /** What follows the password. Forms that pay into an exchange attach their order here. */
  trySignTransaction(wallet: HDWallet, transaction: BlockchainTransaction, password: string): Promise<void> {
    return signAndSend(this, wallet, transaction, password, this.texts)
  }
}
