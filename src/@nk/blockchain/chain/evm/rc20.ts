import { BigNumber } from '@core/bigNumber'
import { RedEvave } from '@core/globals'
import { MINUTE } from '@core/spans'
import { Tools } from '@core/tools'
import type { NewRecord } from '@store/storeMgr'
import type { BlockChainCoin } from '../../coin/BlockChainCoin'
import { readPages } from '../../coin/readPages'
import { fresh, type Source, take } from '../../model'
import type { Way } from '../../network/paging'
import type { Abi } from '../Chain'
import type { ValueRecord } from '../units'
import { ERC20 } from './abi'
import {
  type NorvikDAduriContractTransaction,
  TransactionNorvikDAduriRC20Approval,
  type TransactionNorvikDAduriRedPacket,
} from './contractTx'
import type { ListReply, TokenBalanceReply } from './source'
import { NorvikDAduriToken } from './token'

export type TokenRecord = NewRecord<'CoinERC20Mgr'>

/** For so long the last answer holds. */
const DECIMALS_HOLD = MINUTE

/** A token of a contract, held by one address. */
export class NorvikDAduriRC20Token<R extends object = TokenRecord> extends NorvikDAduriToken<
  R,
  NorvikDAduriContractTransaction
> {
  declare ContractAddress: string | null
  declare OfficeUrl: string | null
  /** The host that alone tells the decimals. Null: the build or two hosts do. Known after `checkDecimals`, never stored. */
  declare DecimalsToldBy: string | null
  declare DecimalsCheckTime: number | null

  protected override setDefaults(): void {
    super.setDefaults()
    this.DecimalsToldBy = this.DecimalsCheckTime = null
    this.Name = this.Symbol = 'NRC20Token'
    this.Decimal = 18
    this.Icon = Object.values(this.chain.icons)[0]!
    this.ContractAddress = this.OfficeUrl = this.PrimarySourceAddress = null
  }

  override initWithSourceData(source: Source<R>): void {
    super.initWithSourceData(source)
    take(this as NorvikDAduriRC20Token, source, 'Name', 'Symbol', 'Decimal', 'Icon', 'OfficeUrl')
    if (source.ContractAddress) this.ContractAddress = this.toMachineAddress(String(source.ContractAddress))
    this.rememberSourceAddress(source)
  }

  override get Nonce(): number {
    return this.GasToken?.Nonce ?? 0
  }
  get ContractABI(): Abi {
    return ERC20
  }
  override get QRCodeDescribeObj(): object {
    const { Name: name, Symbol: symbol, Decimal: decimal, ContractAddress: contract, Address: address } = this
    return { name, symbol, decimal, contract, address, contractType: this.Contract }
  }
  override isSameCoinType(other: BlockChainCoin | null): boolean {
    const contract = other && Reflect.get(other, 'ContractAddress')
    return other?.BelongToChain === this.BelongToChain && Tools.isSameAddress(contract, this.ContractAddress)
  }

  // Refreshes

  override getBalance(): Promise<ValueRecord | string> {
    const remembered = () => this._BalanceCache
    return fresh<'BalanceUpdateTime', ValueRecord | string>(
      this,
      'BalanceUpdateTime',
      this.updateInterval,
      200,
      remembered,
      async () => {
        const { Address, ContractAddress } = this
        if (!Address || !ContractAddress) throw new Error('wallet address is null!!')
        const reply = await this.askClientForMoney<TokenBalanceReply>((client, ...answer) =>
          client.getContractTokenBalance(Address, ContractAddress, ...answer),
        )
        const isOwn = Tools.compareIgnoreCase(reply.address, Address)
        if (!isOwn || !Tools.compareIgnoreCase(reply.contractAddress, ContractAddress))
          throw new Error('get balance, but is not this wallet address!')
        this._dealQueryBalanceReturn(reply)
        return this.Balance
      },
    )
  }

  /**
   * Has several hosts say how many decimals the token has, and corrects what this phone thought. Rejects where they
   * contradict each other, or none answers. Before it, an amount may mean another one.
   */
  override checkDecimals(): Promise<void> {
    return fresh(
      this,
      'DecimalsCheckTime',
      DECIMALS_HOLD,
      0,
      () => {},
      async () => {
        const { askDecimals } = await import('./decimals')
        const { Decimal, toldBy } = await askDecimals(this as NorvikDAduriRC20Token<object>)
        RedEvave.Blockchain.TokenInfoMgr.correctDecimals(this, Decimal)
        this.DecimalsToldBy = toldBy
        if (Decimal === this.Decimal) return
        this.Decimal = Decimal
        const changed: object = { Decimal }
        if (this.BelongToWallet?.HoldingChainCoin.includes(this as BlockChainCoin)) this.updatePureProperty(changed)
      },
    )
  }

  override get couldGetMoreTransactionList(): boolean {
    return !!this.client?.getMoreContractTokenTransactionList
  }
  protected override async askForHistory(way: Way): Promise<NorvikDAduriContractTransaction[]> {
    const { Address, ContractAddress, client } = this
    const isOlder = way === 'older'
    const list = isOlder ? 'getMoreContractTokenTransactionList' : 'getContractTokenTransactionList'
    if (!Address || !ContractAddress || !this.isValidatdAduriAddress(Address)) throw new Error('invalid address!')
    if (!client?.[list]) throw new Error('Network === null')
    const readPage = async (from?: object) => {
      const params = isOlder ? this.getMoreTxParams() : this.getTxParams(way === 'newest')
      const query = { address: Address, contractAddress: ContractAddress, ...params, ...from }
      const reply = await this.ask<ListReply>((callback) => client[list]!(query, callback))
      if (!Tools.isSameAddress(reply.address, Address) || !Tools.isSameAddress(reply.contractAddress, ContractAddress))
        throw new Error('found transaction list, but different address!')
      this.mergeTransactionList(reply.transactionList)
    }
    await readPages(() => this.Transactions, way, readPage)
    return this.Transactions
  }

  /** Rows of a token's history don't always name the token. */
  override newTransaction(source: Source = {}): NorvikDAduriContractTransaction | null {
    const { Symbol: TokenSymbol, Decimal: TokenDecimal, ContractAddress } = this
    return super.newTransaction({ TokenSymbol, TokenDecimal, ContractAddress, ...source })
  }

  // Payments

  /** How much a spender may still take, in the smallest unit. */
  async checkApproved(spender: string): Promise<string> {
    const [allowance] = await this.callAbiMethod({
      toContractAddress: this.ContractAddress!,
      abiList: this.ContractABI,
      methodName: 'allowance',
      values: [this.Address, spender],
    })
    return String(allowance)
  }

  /** Allows a spender an amount of smallest units. Take nonce and fee by `updatePreSendInfos` before signing. */
  createApprovalTransaction(spender: string, amount: BigNumber.Value): TransactionNorvikDAduriRC20Approval | null {
    if (!this.isValidatdAduriAddress(spender)) return null
    const { WalletID, ContractAddress, Symbol: TokenSymbol, Decimal: TokenDecimal } = this
    const source: Source = {
      Coin: this,
      WalletID,
      ContractAddress,
      TokenSymbol,
      TokenDecimal,
      Time: Date.now(),
      FromAddress: this.Address,
      ToAddress: ContractAddress,
      isLocalSendTx: true,
      AuthorizeAddress: spender,
      AuthorizeAmount: BigNumber(amount).toFixed(),
    }
    return new TransactionNorvikDAduriRC20Approval(source)
  }

  /** Null for what would be no valid transfer. */
  newRedPacketTransactionWithInfo(
    ...payment: Parameters<NorvikDAduriToken['createNewTransaction']>
  ): TransactionNorvikDAduriRedPacket | null {
    const transfer = this.createNewTransaction(...payment)
    return transfer && this.newOfChain('RedPacket', { ...transfer })
  }

  // The record

  override get DBKey(): string | null {
    const { ContractAddress, Address, WalletID } = this
    return ContractAddress && Address && WalletID ? `${ContractAddress}-${Address}@${WalletID}` : null
  }
  protected override record(): R | null {
    const common = this.commonRecord()
    const { DBKey: CompositeKey, PrimarySourceAddress, Name, ContractAddress, Symbol, Decimal } = this
    if (!common || !CompositeKey || !Name || !ContractAddress) return null
    const record: TokenRecord = {
      ...common,
      CompositeKey,
      PrimarySourceAddress,
      Name,
      ContractAddress,
      Symbol,
      Decimal,
    }
    return record as R
  }
  override migrationInfo(): object {
    const { Name, ContractAddress, Symbol, Decimal } = this
    return { ...this.migrationBaseCoinInfo(), Name, ContractAddress, Symbol, Decimal }
  }
}
