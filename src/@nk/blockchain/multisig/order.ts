import { BigNumber } from '@core/bigNumber'
import { APP_EVENT, sendAppEvent } from '@core/events'
import { _t } from '@core/globals'
import { Tools } from '@core/tools'
import type { NewRecord } from '@store/storeMgr'
import { isValidatdAduriAddress } from '../chain/blockchainTools'
import type { NorvikDAduriMainToken } from '../chain/evm/coin'
import type { NorvikDAduriMultisigExecTransaction as ExecTransaction } from '../chain/evm/contractTx'
import type { InvalidReason, NorvikDAduriTransaction } from '../chain/evm/transaction'
import type { BlockChainCoin } from '../coin/BlockChainCoin'
import { type BlockchainTransaction, pick, type SendFeedback } from '../coin/BlockchainTransaction'
import { lookUp } from '../payment/lookUp'
import { sendPayment } from '../payment/send'
import { type Source, take } from '../model'
import { HDWallet } from '../wallet/HDWallet'
import { isNft } from '../wallet/NFTHolder'
import type { WalletAccount } from '../wallet/WalletAccount'
import { multisigTxOrder, type PartnerSign } from './multisigTxOrder'
import type { MultisigAccount } from './multisigModule'
import { type AccountCall, contractAddress, isSameSetting } from './network'
import { type PartnerWallet, partnerWallets } from './partners'
import { signerOf } from './signer'

type OrderRecord = NewRecord<'EthereumMultisigTxOrderMgr'>

/** What finds an execution again, and tells whether another transaction has its nonce, or its time has run out. */
const EXEC_FIELDS = ['WalletID', 'Hash', 'BlockNumber', 'Time', 'FromAddress', 'Nonce', 'RawTxData', 'ReceiptStatus']
/** Reads a call from the chain anew. True where it will change nothing, and another one can take its place. */
export async function isLost(call: BlockchainTransaction): Promise<boolean> {
  await lookUp(call)
  return call.state === 'dropped' || call.state === 'dead'
}

export interface SignResult {
  readonly BelongToChain: string | null
  readonly TransactionHashToSign: string
  readonly Signer: string
  readonly Sign: string
}
export interface OrderCheck {
  readonly valid: boolean
  readonly reason: InvalidReason & { NullAccount?: true }
}

/** An NFT that exists once has neither amount nor balance. */
export const isOneOfAKind = (coin: BlockChainCoin | null): boolean => isNft(coin) && coin.isNorvikDAduriRC721Token

/** What an account's contract is asked to do for a transaction that the account can't send itself. */
export function callOf(transaction: NorvikDAduriTransaction<object> | null): AccountCall {
  const raw = transaction?.getRawTxInfo()
  if (!raw) throw new Error('null transaction to sign')
  return { to: raw.to, value: raw.value, data: raw.data || '0x' }
}

/** One transaction of a multisig account, from its hash over the partners' signatures to the call that carries it out. */
export class NorvikDAduriMultisigTxOrder extends multisigTxOrder<OrderRecord> {
  declare BelongToChain: string
  declare Transaction: NorvikDAduriTransaction<object> | null
  /** What the account's contract computes from target, value, data and nonce. */
  declare TransactionHashToSign: string | null

  protected override setDefaults(): void {
    super.setDefaults()
    this.TransactionHashToSign = null
  }
  override initWithSourceData(source: Source): void {
    super.initWithSourceData(source)
    take(this as NorvikDAduriMultisigTxOrder, source, 'TransactionHashToSign')
    if (this.Transaction && typeof source.SendFeedback === 'string')
      this.Transaction.SendFeedback = Tools.JSONParse<SendFeedback>(source.SendFeedback)
  }

  get isDAduriMultisigTxOrder(): true {
    return true
  }
  get TransCoin(): BlockChainCoin | null {
    return this.Transaction?.Coin ?? null
  }

  // The hash

  /** Signatures of another hash are worth nothing, and go. The caller saves. */
  async getSignHashFromContract(): Promise<string> {
    return this.takeHash(await this.hashAt(this.Transaction?.Nonce ?? 0))
  }
  /** Puts the order on another nonce, once the contract has passed its own. After a failure it is as it was. */
  async resetTxNonceValue(nonce: number): Promise<this> {
    if (!this.Transaction) throw new Error('null tx to reset')
    this.takeHash(await this.hashAt(nonce))
    this.Transaction.Nonce = nonce
    this.saveToDataBase()
    return this
  }
  /** Whatever has opened the form: at the address of an account that isn't confirmed anybody's contract may stand. */
  private async hashAt(nonce: number): Promise<string> {
    const { MultisigAccount: account, MultisigNetwork, MultisigAccountAddress } = this
    if (account && !account.isConfirmed && !(await account.updateConfirmedState()))
      throw new Error(_t('MultisigEToken.notUsableYet'))
    if (!MultisigNetwork || !MultisigAccountAddress) throw new Error('null multisig network')
    return MultisigNetwork.getSignHashFromContract(MultisigAccountAddress, callOf(this.Transaction), nonce)
  }
  private takeHash(hash: string): string {
    if (hash === this.TransactionHashToSign) return hash
    this.TransactionHashToSign = hash
    this.hadSigned = []
    this.ExecTransaction = null
    return hash
  }

  /** The account may have other partners by now. Those who stay have signed for the same hash. */
  private async takePartners(account: MultisigAccount): Promise<void> {
    await account.updateMultisigPartnerSetting()
    const Partners = account.Partners.map(({ Address }) => Address)
    if (isSameSetting(this, { Partners, Threshold: account.Threshold })) return
    Object.assign(this, { Partners, Threshold: account.Threshold })
    this.hadSigned = this.hadSigned.filter(({ Address }) => this.partnerOfAddress(Address))
    this.saveToDataBase()
  }

  /** The account only has to hold the amount: another wallet pays the fee. */
  async checkTransactionValid(): Promise<OrderCheck> {
    const { MultisigAccount: account, Transaction: transaction, TransCoin: coin } = this
    if (!account) return { valid: false, reason: { NullAccount: true } }
    if (!transaction || !coin) return { valid: false, reason: { NullTxCoin: true } }
    await this.takePartners(account)
    const reason: InvalidReason = {}
    if ((await account.updateNonce()) > transaction.Nonce) reason.DifferentNonce = true
    if (!isOneOfAKind(coin)) {
      await coin.getBalance()
      if (BigNumber(coin.Balance.minimumUnit).lt(transaction.Amount)) reason.InsufficientBalance = true
    }
    return { valid: Object.keys(reason).length === 0, reason }
  }

  // Signatures

  get StillNeedSignNumber(): number {
    return Math.max(this.Threshold - this.hadSigned.length, 0)
  }
  /** The partners who have not signed yet. */
  get NeedSigner(): string[] {
    return this.Partners.filter(
      (partner) => !this.hadSigned.some(({ Address }) => Tools.isSameAddress(Address, partner)),
    )
  }
  partnerOfAddress(address: string): string | null {
    return this.Partners.find((partner) => Tools.isSameAddress(partner, address)) ?? null
  }
  getPartnerWallets(): PartnerWallet[] {
    const named = (Address: string) => this.MultisigAccount?.partnerOfAddress(Address) ?? { Address }
    return partnerWallets(this.BelongToChain, this.Partners.map(named))
  }

  /** The result isn't recorded here: it may be meant for another phone. */
  async signOrderWithWallet(wallet: WalletAccount, coin: BlockChainCoin, password: string): Promise<SignResult> {
    const { BelongToChain, TransactionHashToSign } = this
    if (!password) throw new Error('null input')
    if (!coin.Address) throw new Error('null coin to sign')
    if (!TransactionHashToSign) throw new Error('null hash to sign')
    if (!(wallet instanceof HDWallet)) throw new Error('unsupport wallet type')
    const Sign = await wallet.signMessageHashForToken(coin, TransactionHashToSign, password)
    return { BelongToChain, TransactionHashToSign, Signer: coin.Address, Sign }
  }

  /** Whether the one whom the result names has signed this order's hash. */
  isSignedBy({ TransactionHashToSign: hash, Signer, Sign }: SignResult): boolean {
    const { BelongToChain: chain } = this
    if (hash !== this.TransactionHashToSign || !isValidatdAduriAddress(chain, Signer)) return false
    return signerOf(chain, hash, Sign) === contractAddress(chain, Signer)
  }
  /** Takes only a partner's true signature. A second one replaces the first. */
  recordPartnerSign(result: SignResult): void {
    const Address = this.partnerOfAddress(result.Signer)
    if (!Address || !this.isSignedBy(result)) return
    this.hadSigned = [...this.hadSigned.filter((entry) => entry.Address !== Address), { Address, Sign: result.Sign }]
    this.saveToDataBase()
  }
  removePartnerSign({ Address, Sign }: PartnerSign): void {
    this.hadSigned = this.hadSigned.filter(
      (entry) => !Tools.isSameAddress(entry.Address, Address) || entry.Sign !== Sign,
    )
    this.saveToDataBase()
  }

  // Carrying it out

  /** What another order pays that has the same number and is on its way: the contract carries out only one of the two. */
  get rival(): NorvikDAduriTransaction<object> | null {
    const isRival = ({ UID, isOnItsWay, Transaction }: NorvikDAduriMultisigTxOrder) =>
      UID !== this.UID && isOnItsWay && Transaction?.Nonce === this.Transaction?.Nonce
    return this.MultisigAccount?.TransactionOrders.find(isRival)?.Transaction ?? null
  }

  /** With every signature, in the order of the signers' addresses as the contract compares them. Null while some lack. */
  private encodeContractData(): string | null {
    if (!this.Transaction || this.StillNeedSignNumber > 0) return null
    const value = ({ Address }: PartnerSign) => BigInt(contractAddress(this.BelongToChain, Address))
    const sorted = this.hadSigned.toSorted((a, b) => (value(a) < value(b) ? -1 : 1))
    const signatures = `0x${sorted.map(({ Sign }) => Tools.removeHexHeader(Sign)).join('')}`
    return this.MultisigNetwork?.encodeExec(callOf(this.Transaction), signatures) ?? null
  }

  /** Ready to be signed by the paying coin's wallet, which need not be a partner. */
  async createExecTransaction(payToken: NorvikDAduriMainToken): Promise<ExecTransaction> {
    const ContractAddress = this.MultisigAccountAddress
    if (!ContractAddress) throw new Error('no tx order holder to encode')
    const ContractData = this.encodeContractData()
    if (!ContractData) throw new Error('can not encode contract data')
    const { SendFeedback = null } = this.Transaction ?? {}
    const call = { ...payToken.callFromHere(ContractAddress), ContractData, SendFeedback }
    return payToken.createNorvikDAduriMultisigExecTransaction(call)!.updatePreSendInfos()
  }

  /**
   * The order has it on disk before it goes out, and gives it up only on a clear refusal: else the moved nonce would
   * look like a rival's, and the partners would sign the payment once more.
   */
  async sendExecTransaction(transaction: ExecTransaction): Promise<ExecTransaction> {
    const before = this.ExecTransaction
    this.ExecTransaction = Object.assign(transaction, { Time: Date.now() })
    const reply = this.saveToDataBase() ? await sendPayment(transaction) : null
    if (reply?.error === false) {
      transaction.isLocalSendTx = true
      for (const coin of [transaction.Coin, this.TransCoin]) coin?.expectNewBalance()
      if (this.MultisigAccount) sendAppEvent(APP_EVENT.MultisigAccountSentTxOrder, this.MultisigAccount)
      return transaction
    }
    if (reply?.isUncertain) throw new Error(reply.message)
    this.ExecTransaction = before
    this.saveToDataBase()
    throw new Error(reply ? [reply.message, reply.data].filter(Boolean).join(': ') : _t('common.notSaved'))
  }

  /** Keeps what became of it: after the next start no server may answer. */
  async askIfExecLost(): Promise<boolean> {
    if (!this.ExecTransaction) return false
    const isExecLost = await isLost(this.ExecTransaction)
    this.updatePureProperty({ ExecTransaction: this.execText })
    return isExecLost
  }
  private get execText(): string | null {
    return this.ExecTransaction && JSON.stringify(pick({ ...this.ExecTransaction }, EXEC_FIELDS))
  }

  override _ExecTransactionWithInfo(info: Source): ExecTransaction | null {
    const { MultisigAccount: account } = this
    const Coin = account?.payTokenOf(info) ?? account?.ShowToken
    return Coin?.createNorvikDAduriMultisigExecTransaction({ ...info, Coin, isLocalSendTx: true }) ?? null
  }

  // The record

  protected override get store() {
    return this.MultisigAccount?.MultisigTxOrderDBMgr ?? null
  }
  protected override record(): OrderRecord | null {
    const { UID, WalletID, CreateTime, Tag, Threshold, TransactionHashToSign, TransCoin, MultisigAccount } = this
    const TxKey = this.Transaction?.DBKey
    if (!UID || !WalletID || !TxKey || !TransCoin || !MultisigAccount) return null
    const feedback = this.Transaction?.SendFeedback
    const texts = {
      Partners: JSON.stringify(this.Partners),
      hadSigned: JSON.stringify(this.hadSigned),
      ExecTransaction: this.execText,
      CoinKey: JSON.stringify(MultisigAccount.keyOfCoin(TransCoin)),
      SendFeedback: feedback && JSON.stringify(feedback),
    }
    return { CompositeKey: UID, UID, WalletID, CreateTime, Tag, Threshold, TransactionHashToSign, TxKey, ...texts }
  }
  override saveToDataBase(): boolean {
    return !!this.Transaction?.saveToDataBase() && super.saveToDataBase()
  }
}
