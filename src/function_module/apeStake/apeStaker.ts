import { BigNumber } from '@core/bigNumber'
import { reasonOf } from '@core/tools'
import type { PassingCall } from '@nk/blockchain/chain/evm/contractTx'
import type { NorvikDAduriToken } from '@nk/blockchain/chain/evm/token'
import { type Source, UncertainError } from '@nk/blockchain/model'
import { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import { StakeReader, type UserInfos } from './StakeReader'
import { CancelledError, during, StakeTask } from './StakeTask'
import { type StakeCall, stakeTransaction } from './stakeTransaction'
import { type StakeAction, type StakeListener, type StakeReport, successes } from './states'

export { UserStakeApeState } from './states'

const TIME_LIMIT = 600_000
/** In wei: what an action wants to find for its fee. */
const GAS_RESERVE = '10000000000000000'
const UNCERTAIN = { isUncertain: true } as const

type Work = (task: StakeTask, user: UserInfos) => Promise<void>
type ProxyCall = Exclude<StakeCall, 'register'>

/** The five actions of ApeCoin staking for one address, one at a time. Amounts are in the token's smallest unit. */
export class apeStaker extends StakeReader {
  /** What an approval grants: the whole supply. */
  static readonly APPROVAL_AMOUNT = '1000000000000000000000000000'
  /** Below this allowance a new approval is needed. */
  static readonly MINI_ACCESS_APPROVAL_AMOUNT = '1000000000000000000'

  static needsApproval({ ApprovedAmount = '0' }: UserInfos): boolean {
    return BigNumber(ApprovedAmount).lt(apeStaker.MINI_ACCESS_APPROVAL_AMOUNT)
  }

  private _CurrentTask: StakeTask | null = null

  get _isTaskActing(): boolean {
    return this._CurrentTask !== null
  }
  get CurrentTaskPassword(): string | null {
    return this._CurrentTask?.Password ?? null
  }

  // Balances

  async updateStakeBalance(token: NorvikDAduriToken | null): Promise<void> {
    if (!token) throw new Error('no stake token')
    const { GasToken } = token
    if (!GasToken) throw new Error('no gas token')
    for (const coin of token.isGasToken ? [token] : [token, GasToken]) {
      coin.expectNewBalance()
      await coin.getBalance()
    }
  }
  isEnoughBalanceToStake(token: NorvikDAduriToken | null, amount: string): boolean {
    if (!token) return false
    const balance = BigNumber(token.Balance.minimumUnit)
    if (token.isGasToken) return balance.gt(BigNumber(amount).plus(GAS_RESERVE))
    return balance.gte(amount) && this.isEnoughBalanceToClaim(token)
  }
  isEnoughBalanceToClaim(token: NorvikDAduriToken | null): boolean {
    return BigNumber(token?.GasToken?.Balance.minimumUnit ?? 0).gte(GAS_RESERVE)
  }

  // The actions. The listener hears every step and exactly one end

  registerAccount(password: string, listener?: StakeListener): void {
    this.run('register', '', password, listener, async (task, user) => {
      if (!user.StakeContractAddress) await this._registerNewContractAndApproval(task)
      else if (apeStaker.needsApproval(user)) await this.approvalStakeTokenToContract(task, user.StakeContractAddress)
    })
  }

  approvalContract(password: string, listener?: StakeListener): void {
    this.run('approve', '', password, listener, async (task, user) => {
      if (!user.StakeContractAddress) throw new Error('NULL account registered')
      if (apeStaker.needsApproval(user)) await this.approvalStakeTokenToContract(task, user.StakeContractAddress)
    })
  }

  stakeAPE(amount: string, password: string, listener?: StakeListener): void {
    this.run('stake', 'stake token error: ', password, listener, async (task, user) => {
      const proxy = proxyOf(user)
      if (BigNumber(amount).gt(user.ApprovedAmount ?? 0)) {
        await this.approvalStakeTokenToContract(task, proxy)
        throw new Error('Not enough approved amount to stake, try again.')
      }
      await this.prepare(task)
      if (!this.isEnoughBalanceToStake(this.StakeToken, amount)) throw new Error('insufficient balance')
      await this.callProxy(task, 'stake', proxy, { StakeAmount: amount })
    })
  }

  claimAPE(password: string, listener?: StakeListener): void {
    this.run('claim', 'claim token error: ', password, listener, async (task, user) => {
      const proxy = proxyOf(user)
      if (BigNumber(user.UnclaimedAmount ?? 0).isZero()) throw new Error('unclaimed value is zero')
      await this.prepare(task)
      if (!this.isEnoughBalanceToClaim(this.StakeToken)) throw new Error('insufficient balance')
      await this.callProxy(task, 'claim', proxy)
    })
  }

  withdrawAPE(amount: string, password: string, listener?: StakeListener): void {
    this.run('withdraw', 'withdraw token error: ', password, listener, async (task, user) => {
      const proxy = proxyOf(user)
      if (BigNumber(amount).gt(user.DepositedAmount ?? 0)) throw new Error('Not enough deposited amount to withdraw')
      await this.prepare(task)
      if (!this.isEnoughBalanceToClaim(this.StakeToken)) throw new Error('insufficient balance')
      await this.callProxy(task, 'withdraw', proxy, { WithdrawAmount: amount })
    })
  }

  /** The frame of all five. `prefix` stands before the reason of a failure. */
  private run(
    action: StakeAction,
    prefix: string,
    password: string,
    listener: StakeListener = () => {},
    work: Work,
  ): void {
    if (this._isTaskActing) return listener('Error', 'last action is doing')
    if (!this.StakeToken) return listener('Error', 'null token to stake')
    const wallet = this.UserWallet
    if (!wallet) return listener('Error', 'null wallet to stake')
    if (!(wallet instanceof HDWallet)) return listener('Error', 'unsupported wallet type')

    const task = new StakeTask(this.StakeToken, wallet, password, listener)
    const end: StakeListener = (...last) => {
      if (this._CurrentTask !== task) return
      try {
        task.end(...last)
      } finally {
        clearTimeout(watchdog)
        this._CurrentTask = null
      }
    }
    const watchdog = setTimeout(
      () => (task.isBroadcasting ? end('Error', 'stake timeout', UNCERTAIN) : end('Error', 'stake timeout')),
      TIME_LIMIT,
    )
    this._CurrentTask = task
    during(prefix, async () => {
      task.report('SyncingBalance')
      await work(task, await this.updateUserStakeInfos())
    }).then(
      () => end(successes[action]),
      (error: unknown) => end(...reportOf(error)),
    )
  }

  // Their steps

  /** What comes before the first transaction is built. */
  private async prepare(task: StakeTask): Promise<void> {
    await this.updateStakeBalance(this.StakeToken)
    task._CurrentNonce = this.StakeToken.Nonce
  }

  /** Both are signed before either leaves. The approval names a proxy that isn't there yet. */
  private async _registerNewContractAndApproval(task: StakeTask): Promise<void> {
    task.report('SyncingBalance')
    await this.prepare(task)
    const { register, proxy } = await this.createFactoryRegisterTransaction(task)
    const approval = await this.createTokenApprovalTransaction(task, proxy)
    await task.send('register', register, () => (this.Flag_isWaitingRegisterActionResult = true))
    await this.sendApproval(task, approval)
  }
  private createFactoryRegisterTransaction(task: StakeTask): Promise<{ register: PassingCall; proxy: string }> {
    return during('register stake account error: ', async () => {
      const { UserAddress } = this
      const { RegisterIndex, StakeContractAddress: proxy } = await this.predictUserStakeAddressFromFactory(UserAddress)
      const own = { RegisterIndex, UserAddress, PredictContractAddress: proxy }
      const register = this.newTransaction('register', this.FactoryContractAddress!, own)
      await task.sign('register', register)
      return { register, proxy }
    })
  }

  private async approvalStakeTokenToContract(task: StakeTask, proxy: string): Promise<void> {
    task.report('SyncingBalance')
    await this.prepare(task)
    await this.sendApproval(task, await this.createTokenApprovalTransaction(task, proxy))
  }
  private createTokenApprovalTransaction(task: StakeTask, proxy: string): Promise<PassingCall> {
    return during('approval action fail: ', async () => {
      const approval = this.StakeToken.createApprovalTransaction(proxy, apeStaker.APPROVAL_AMOUNT)
      if (!approval) throw new Error('invalid stake contract address')
      await task.sign('approve', approval)
      return approval
    })
  }
  private sendApproval(task: StakeTask, approval: PassingCall): Promise<void> {
    return task.send('approve', approval, () => (this.Flag_isWaitingApprovalActionResult = true))
  }

  private callProxy(task: StakeTask, call: ProxyCall, proxy: string, own: Source = {}): Promise<void> {
    return during(`run ${call} token task error: `, () => {
      const transaction = this.newTransaction(call, proxy, own)
      return task.signAndSendOnce(call, transaction, transaction.StakeAmount ?? transaction.WithdrawAmount)
    })
  }

  private newTransaction(Call: StakeCall, ContractAddress: string, own: Source): stakeTransaction {
    const { StakeToken: Coin } = this
    const { WalletID, Address: FromAddress, Symbol: TokenSymbol, Decimal: TokenDecimal } = Coin
    const common: Source = { Coin, WalletID, FromAddress, TokenSymbol, TokenDecimal, Time: Date.now() }
    return new stakeTransaction({ ...common, Call, ContractAddress, ...own })
  }
}

function proxyOf({ StakeContractAddress }: UserInfos): string {
  if (!StakeContractAddress) throw new Error('NULL stake account, check it and try again.')
  return StakeContractAddress
}

function reportOf(error: unknown): StakeReport {
  if (error instanceof CancelledError) return ['UserCancel']
  return error instanceof UncertainError ? ['Error', error.message, UNCERTAIN] : ['Error', reasonOf(error)]
}
