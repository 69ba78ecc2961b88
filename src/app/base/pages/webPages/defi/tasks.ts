import { BigNumber } from '@core/bigNumber'
import { isFields } from '@core/fields'
import { _t, BlockchainDef, PushNotifyMgr, RedEvave } from '@core/globals'
import { LIMIT } from '@core/spans'
import { reasonOf, Tools } from '@core/tools'
import { BitcoinBTC } from '@nk/blockchain/chain/bitcoin/coin/BitcoinBTC'
import { OmniToken } from '@nk/blockchain/chain/bitcoin/coin/OmniToken'
import { tokenNameForTxType } from '@nk/blockchain/chain/blockchainTools'
import { NorvikDAduriToken } from '@nk/blockchain/chain/evm/token'
import type { TokenIdentity } from '@nk/blockchain/chain/supportedCoins'
import { TRC20Token } from '@nk/blockchain/chain/tron/coin/coins'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import { walletHoldToken } from '@nk/blockchain/wallet/walletTools'
import type { KEPDeFiWebPage } from '../KEPDeFiWebPage'
import { type PanelCallback, type PaymentInfo, quantityOf, type SignedPayment } from '../requests'
import type { SignedHash } from '../requests'
import { addressesFor, isRelatedCoins, selectValidWallets, serializeResultData } from './DeFiWebProtocol'
import { type SiteMessage, type TaskResult, transProtocolToApp_Chain, walletHoldMainToken } from './DeFiWebProtocol'

/** What the tasks need of the page that shows the site. */
export type ActionInterface = Pick<
  KEPDeFiWebPage,
  | 'visit'
  | 'sendDataToWebView'
  | 'waitOpenly'
  | 'updateCoinBalanceInfo'
  | 'popWalletListView'
  | 'onReSelectedWallet'
  | 'popETHLikeHashSignViewIn'
  | `pop${'Btc' | 'Eth' | 'Trx'}TxViewIn`
  | 'sendSignedTransaction'
>

const success = (data: unknown): TaskResult => ({ error: false, message: 'Success', data })
const failure = (message: string, data?: unknown): TaskResult => ({ error: true, message, data })
const NO_WALLET = failure('No available wallet')
const INVALID = failure('Invalid action data')

/** One request of a site. It gets one last answer, whatever happens. */
export abstract class DeFiTask {
  ActionState: 'Init' | 'Finish' = 'Init'
  protected readonly visit: AbortSignal

  constructor(
    readonly message: SiteMessage,
    protected readonly page: ActionInterface,
  ) {
    this.visit = page.visit
  }

  protected abstract work(wallet: WalletAccount | null): Promise<TaskResult>

  async run(wallet: WalletAccount | null): Promise<void> {
    const result = await this.work(wallet).catch((error: unknown) => failure(reasonOf(error)))
    this.ActionState = 'Finish'
    this.feedbackWeb(result)
  }
  protected feedbackWeb(result: TaskResult, action = this.message.ActionType): void {
    this.page.sendDataToWebView(serializeResultData(action, this.message.ActionID, result))
  }
}

/** What a panel has made; rejects with its message. */
const through = <T>(open: (callback: PanelCallback<T>) => void) =>
  new Promise<T>((resolve, reject) => open((...[error, message, data]) => (error ? reject(message) : resolve(data))))

export class DeFiGetAddressTask extends DeFiTask {
  protected async work(wallet: WalletAccount | null): Promise<TaskResult> {
    const related = this.message.ActionData
    if (!wallet) return NO_WALLET
    if (!isRelatedCoins(related)) return INVALID
    const addresses = addressesFor(wallet, related)
    if (!addresses) return failure('unknown token symbol list')
    return success({ wallet: wallet.Name, deviceUID: PushNotifyMgr.GETUI_CID, ...addresses })
  }
}

export class DeFiSelectWalletTask extends DeFiGetAddressTask {
  constructor(
    message: SiteMessage,
    page: ActionInterface,
    private readonly onSelected: (wallet: WalletAccount) => void,
  ) {
    super(message, page)
  }

  protected override async work(): Promise<TaskResult> {
    const related = this.message.ActionData
    if (!isRelatedCoins(related)) return INVALID
    const { wallets, invalidWallets } = selectValidWallets(related)
    const wallet = await through<WalletAccount>((done) =>
      this.page.popWalletListView(wallets, related, done, invalidWallets),
    )
    RedEvave.CurrentWallet = wallet
    this.onSelected(wallet)
    this.page.onReSelectedWallet(wallet)
    return super.work(wallet)
  }
}

/** Each signature derives the key anew, which takes a while. */
const MOST_HASHES = 20
const isHash = (text: unknown): text is string => typeof text === 'string' && /^(0x)?[\da-fA-F]{64}$/.test(text)

export class DeFiSignEthHashTask extends DeFiTask {
  protected async work(wallet: WalletAccount | null): Promise<TaskResult> {
    if (!wallet) return NO_WALLET
    if (!isFields(this.message.ActionData)) return INVALID
    const { belongToChain, rawHash, Descript, related_coins, needGas } = this.message.ActionData
    const Token = transProtocolToApp_Chain(belongToChain) && walletHoldMainToken(wallet, belongToChain)
    // Bitcoin's key signs no bare hash
    if (!Token || Token.isBTCChainToken) return failure('No available sign token')

    const HashList: unknown[] = [rawHash].flat()
    const gas = quantityOf(needGas || 0)
    if (!gas || !HashList.every(isHash) || HashList.length === 0 || HashList.length > MOST_HASHES) return INVALID
    if (gas !== '0') {
      await this.page.updateCoinBalanceInfo(Token)
      if (BigNumber(gas).gt(Token.Balance.minimumUnit)) return failure('No enough balance for gas fee')
    }

    const data = {
      Token,
      HashList,
      Descript: typeof Descript === 'string' ? Descript : '',
      ...(isRelatedCoins(related_coins) && { RelatedToken: related_coins }),
    }
    const signed = through<SignedHash[]>((done) => this.page.popETHLikeHashSignViewIn(wallet, data, done))
    return signed.then(success, (message: string) => failure(message, ''))
  }
}

/** What one of the actions that send pays in. */
export interface PaymentKind {
  readonly TxType: keyof typeof BlockchainDef.TX_TYPE
  token?(): Pick<TokenIdentity, 'PropertyID' | 'ContractAddress'> | undefined
  readonly ConfirmTxActionType: string
}
interface Confirmation {
  readonly isConfirmed: boolean
  readonly message: unknown
}

/**
 * Has a payment signed and sends it; with `needConfirmed`, only after the site has confirmed its hash. The site never
 * gets the signed bytes: it could send what it has refused.
 */
export class DeFiSignTxTask extends DeFiTask {
  /** Set while the task waits for the site's Confirm action. */
  onConfirmedTxReturn: ((confirmation: Confirmation) => void) | null = null

  constructor(
    message: SiteMessage,
    page: ActionInterface,
    private readonly kind: PaymentKind,
  ) {
    super(message, page)
  }

  protected async work(wallet: WalletAccount | null): Promise<TaskResult> {
    if (!wallet) return NO_WALLET
    const name = tokenNameForTxType(BlockchainDef.TX_TYPE[this.kind.TxType] ?? '')
    const [Token] = name ? [walletHoldToken(wallet, name, this.kind.token?.())].flat() : []
    if (!Token) return failure('No available pay token')
    const { to, value, needConfirmed }: Record<string, unknown> = Object(this.message.ActionData)
    const Amount = quantityOf(value)
    if (!Amount || typeof to !== 'string' || !Token.isValidatdAduriAddress(to, networkToCheck(Token))) return INVALID

    await this.page.updateCoinBalanceInfo(Token)
    const { Transaction } = await through<SignedPayment>((done) =>
      this.openPanel(wallet, { Token, ToAddress: to, Amount }, done),
    )
    const facts = () => ({ hash: Transaction.Hash, from: Token.ShowAddress, to, value: Amount })
    if (needConfirmed) await this.confirmation(facts())
    await this.page.sendSignedTransaction(Transaction, this.visit)
    return success(facts())
  }

  private openPanel(wallet: WalletAccount, { Token, ...payment }: PaymentInfo, done: PanelCallback<SignedPayment>) {
    const { page } = this
    if (Token instanceof BitcoinBTC || Token instanceof OmniToken)
      page.popBtcTxViewIn(wallet, { ...payment, Token }, done)
    else if (Token instanceof TRC20Token) page.popTrxTxViewIn(wallet, { ...payment, Token }, done)
    else if (Token instanceof NorvikDAduriToken) page.popEthTxViewIn(wallet, { ...payment, Token }, done)
    else done(true, 'No available pay token')
  }

  private async confirmation(facts: object): Promise<void> {
    this.visit.throwIfAborted()
    const confirmed = Tools.timeoutPromise<Confirmation>((resolve, reject) => {
      this.onConfirmedTxReturn = resolve
      this.visit.addEventListener('abort', reject)
    }, LIMIT.long)
    this.feedbackWeb(success(facts), this.kind.ConfirmTxActionType)
    const answer = await this.page.waitOpenly(confirmed, _t('DEFIPage.waitingForSite')).catch(() => null)
    this.onConfirmedTxReturn = null
    if (answer?.isConfirmed) return
    throw new Error((typeof answer?.message === 'string' && answer.message) || 'Transaction not confirmed')
  }
}

/** Sites may give an EVM address in its machine form, which a check for one network refuses. */
const networkToCheck = (coin: BlockChainCoin) => (coin.isNorvikDAduriToken ? undefined : coin.RunInNetwork?.NetworkName)
