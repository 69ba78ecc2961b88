import { BigNumber } from '@core/bigNumber'
import { _t } from '@core/globals'
import { pause, reasonOf } from '@core/tools'
import type { PassingCall } from '@nk/blockchain/chain/evm/contractTx'
import type { NorvikDAduriToken } from '@nk/blockchain/chain/evm/token'
import { type Source, UncertainError } from '@nk/blockchain/model'
import { lookUp } from '@nk/blockchain/payment/lookUp'
import { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import { StakeReader, type UserInfos } from './StakeReader'
import { CancelledError, during, StakeTask } from './StakeTask'
import { type StakeCall, stakeTransaction } from './stakeTransaction'
import { GAS_RESERVE, type StakeListener, type StakePassword, type StakeReport, successes } from './states'

export { UserStakeApeState } from './states'

const UNCERTAIN = { isUncertain: true } as const

type Work = (task: StakeTask, user: UserInfos) => Promise<void>
type ProxyCall = Exclude<StakeCall, 'register'>

/** The actions of ApeCoin staking for one address, one at a time. Amounts are in the token's smallest unit. */
export class apeStaker extends StakeReader {
  private _CurrentTask: StakeTask | null = null

  get _isTaskActing(): boolean {
    return this._CurrentTask !== null
  }
  get CurrentTaskPassword(): string | null {
    const password = this._CurrentTask?.Password
    return typeof password === 'string' ? password : null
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

  registerAccount(password: StakePassword, listener?: StakeListener): void {
    this.run('register', '', password, listener, async (task, user) => {
      if (!user.StakeContractAddress) await this._registerNewContract(task)
    })
  }

  /** Whether staking so much takes an approval first, of just that amount. */
  needsApproval(amount: string): boolean {
    return BigNumber(amount).gt(this.UserInfos.ApprovedAmount ?? 0)
  }

  stakeAPE(amount: string, password: StakePassword, listener?: StakeListener): void {
    this.run('stake', 'stake token error: ', password, listener, async (task, user) => {
      const proxy = proxyOf(user)
      await this.prepare(task)
      if (!this.isEnoughBalanceToStake(this.StakeToken, amount)) throw new Error('insufficient balance')
      if (this.needsApproval(amount)) await this.approvalStakeTokenToContract(task, proxy, amount)
      await this.callProxy(task, 'stake', proxy, { StakeAmount: amount })
    })
  }

  claimAPE(password: StakePassword, listener?: StakeListener): void {
    this.run('claim', 'claim token error: ', password, listener, async (task, user) => {
      const proxy = proxyOf(user)
      if (BigNumber(user.UnclaimedAmount ?? 0).isZero()) throw new Error('unclaimed value is zero')
      await this.prepare(task)
      if (!this.isEnoughBalanceToClaim(this.StakeToken)) throw new Error('insufficient balance')
      await this.callProxy(task, 'claim', proxy)
    })
  }

  withdrawAPE(amount: string, password: StakePassword, listener?: StakeListener): void {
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
    action: keyof typeof successes,
    prefix: string,
    password: StakePassword,
    listener: StakeListener = () => {},
    work: Work,
  ): void {
    if (this._isTaskActing) return listener('Error', 'last action is doing')
    if (!this.StakeToken) return listener('Error', 'null token to stake')
    const wallet = this.UserWallet
    if (!wallet) return listener('Error', 'null wallet to stake')
    if (!(wallet instanceof HDWallet)) return listener('Error', 'unsupported wallet type')

    const onTimeUp = () =>
      task.isBroadcasting ? end('Error', 'stake timeout', UNCERTAIN) : end('Error', 'stake timeout')
    const task = new StakeTask(this.StakeToken, wallet, password, listener, onTimeUp)
    const end: StakeListener = (...last) => {
      if (this._CurrentTask !== task) return
      try {
        task.end(...last)
      } finally {
        this._CurrentTask = null
      }
    }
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

  private async _registerNewContract(task: StakeTask): Promise<void> {
    task.report('SyncingBalance')
    await this.prepare(task)
    const register = await this.createFactoryRegisterTransaction(task)
    await task.sendAwaited('register', register, () => (this.Flag_isWaitingRegisterActionResult = true))
  }
  private createFactoryRegisterTransaction(task: StakeTask): Promise<PassingCall> {
    return during('register stake account error: ', async () => {
      const { UserAddress } = this
      const { RegisterIndex, StakeContractAddress: proxy } = await this.predictUserStakeAddressFromFactory(UserAddress)
      const own = { RegisterIndex, UserAddress, PredictContractAddress: proxy }
      const register = this.newTransaction('register', this.FactoryContractAddress!, own)
      await task.sign('register', register)
      return register
    })
  }

  /** Lets the proxy take what is being staked, and waits until it may. */
  private approvalStakeTokenToContract(task: StakeTask, proxy: string, amount: string): Promise<void> {
    return during('approval action fail: ', async () => {
      const approval = this.StakeToken.createApprovalTransaction(proxy, amount)
      if (!approval) throw new Error('invalid stake contract address')
      await task.sendBefore('stake', 'approve', approval)
      for (let wait = 500; ; wait = Math.min(wait * 1.5, 10_000)) {
        task.report('CheckStakeTokenApproved')
        await pause(wait)
        const found = await lookUp(approval)
        // After a failure the next turn asks again
        await this.checkUserStakeAddressApprovalValid(proxy).catch(() => null)
        if (!this.needsApproval(amount)) return task.report('CheckedStakeTokenApproved')
        if (['confirmed', 'failed', 'dead'].includes(found)) throw new Error(_t('ApeStake.notApproved'))
      }
    })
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
