import { BigNumber } from '@core/bigNumber'
import { _t } from '@core/globals'
import { reasonOf, Tools } from '@core/tools'
import { AbiLib } from '@nk/blockchain/chain/evm/abi'
import { create2Address } from '@nk/blockchain/chain/evm/create2'
import { NorvikDAduriContractCall } from '@nk/blockchain/chain/evm/contractTx'
import type { NorvikDAduriRC20Token } from '@nk/blockchain/chain/evm/rc20'
import { unlessRefused } from '@nk/blockchain/model'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import { ApeStakeContractABI, ApeStakeFactoryContractABI } from './abi'
import type { UnansweredCall } from './states'
import { UnansweredNote } from './unanswered'

export type StakeToken = NorvikDAduriRC20Token

// Amounts are decimal texts in the token's smallest unit, and absent until they are read

export interface PoolInfos {
  readonly TotalStakeAmount?: string
  readonly PossibleRewardPerHour?: string
  // In milliseconds
  readonly StartTime?: number
  readonly StopTime?: number
}

export interface UserInfos {
  /** The user's proxy; null when the factory has none. */
  readonly StakeContractAddress?: string | null
  /** What the proxy may take. */
  readonly ApprovedAmount?: string
  readonly DepositedAmount?: string
  readonly UnclaimedAmount?: string
  readonly Reward24Hour?: string
}

type Tuple<Name extends string> = Readonly<Record<Name, BigNumber>>

const BASIS_POINTS = 10_000
const REGISTER_INDEXES = 10

interface StakeContracts {
  readonly FactoryContractAddress: string | null
  readonly ProxyCode?: string
  readonly Token: StakeToken
}

/** What the staking contracts say of the pool and of one address. Works for every kind of wallet. */
export class StakeReader {
  readonly StakeToken: StakeToken
  readonly FactoryContractAddress: string | null

  PoolInfos: PoolInfos = {}
  /** As a fraction: "0.05" is five per cent. */
  ServerFeePercentage?: string
  UserInfos: UserInfos = {}
  /** Set by a broadcast, cleared once the factory shows the proxy, or the chain has given the call up. */
  Flag_isWaitingRegisterActionResult = false
  private readonly ProxyCode: string | undefined

  constructor({ FactoryContractAddress, ProxyCode, Token }: StakeContracts) {
    this.FactoryContractAddress = FactoryContractAddress
    this.ProxyCode = ProxyCode
    this.StakeToken = Token
  }

  get UserWallet(): WalletAccount | null {
    return this.StakeToken.BelongToWallet
  }
  get UserAddress(): string | null {
    return this.StakeToken.Address
  }

  // The contracts

  async _callStakeFactoryContract(methodName: string, values: unknown[] = [], from?: string): Promise<unknown[]> {
    const { StakeToken: token, FactoryContractAddress: toContractAddress } = this
    if (!token) throw new Error('null token to call')
    if (!toContractAddress) throw new Error('null stake factory contract address')
    return token.callAbiMethod({ toContractAddress, abiList: ApeStakeFactoryContractABI, methodName, values, from })
  }
  async _callStakeContract(methodName: string, values: unknown[] = []): Promise<unknown[]> {
    const { StakeToken: token, UserInfos: user } = this
    if (!token) throw new Error('null token to call')
    const { StakeContractAddress: toContractAddress } = user
    if (!toContractAddress) throw new Error('null user stake contract address')
    const from = this.UserAddress
    if (!from) throw new Error('null user address')
    return token.callAbiMethod({ toContractAddress, abiList: ApeStakeContractABI, methodName, values, from })
  }

  /** The one output of a function of the factory. A failure is logged under `subject`. */
  private async read<T>(subject: string, ...call: Parameters<StakeReader['_callStakeFactoryContract']>): Promise<T> {
    try {
      const [output] = await this._callStakeFactoryContract(...call)
      return output as T
    } catch (error) {
      console.log(`${subject} error: ${reasonOf(error)}`)
      throw error
    }
  }

  // The pool

  async updateStakePoolInfos(): Promise<void> {
    await Promise.all([this.updateStakePoolDashboard(), this.updateStakePoolServiceFee()])
  }
  async updateStakePoolDashboard(): Promise<PoolInfos> {
    type Pool = Tuple<'stakedAmount' | 'startTimestampHour' | 'endTimestampHour' | 'rewardsPerHour'>
    const pool = await this.read<Pool>('update stake pool dashboard', 'getPoolsUI')
    this.PoolInfos = {
      TotalStakeAmount: pool.stakedAmount.toFixed(),
      PossibleRewardPerHour: pool.rewardsPerHour.toFixed(),
      // Seconds, whatever their names say
      StartTime: pool.startTimestampHour.times(1000).toNumber(),
      StopTime: pool.endTimestampHour.times(1000).toNumber(),
    }
    return this.PoolInfos
  }
  async updateStakePoolServiceFee(): Promise<string> {
    const fee = await this.read<BigNumber>('update stake pool service fee', 'relayerFee')
    this.ServerFeePercentage = fee.div(BASIS_POINTS).toFixed()
    return this.ServerFeePercentage
  }

  // The user

  /** Resolves with what this very refresh has read, whatever another one has stored in the meantime. */
  async updateUserStakeInfos(): Promise<UserInfos> {
    const StakeContractAddress = await this.checkoutUserStakeAddressFromFactory(this.UserAddress)
    this.Flag_isWaitingRegisterActionResult = await this.isRegistering(!!StakeContractAddress)
    if (!StakeContractAddress) return (this.UserInfos = { StakeContractAddress, ApprovedAmount: '0x0' })
    const ApprovedAmount = await this.checkUserStakeAddressApprovalValid(StakeContractAddress)
    return { ...(await this.updateUserStakeDashboard()), StakeContractAddress, ApprovedAmount }
  }

  /**
   * A user's proxy may take the tokens that the user stakes. Where the build has its code, only the factory can make a contract at
   * one of these addresses, and only one that belongs to that user; whatever else a server names is not used.
   */
  private ownProxy(user: string, address: string, indexes: readonly number[]): string | null {
    if (/^0x0{40}$/.test(address)) return null
    const { FactoryContractAddress: factory, ProxyCode, StakeToken } = this
    if (!factory || !ProxyCode) return address.toLowerCase()
    const code = ProxyCode + Tools.removeHexHeader(AbiLib.encodeValues('address, address', [user, factory]))
    const codeHash = Tools.toHash(Tools.hexToBytes(code))
    const proxies = indexes.map((index) =>
      create2Address(StakeToken.BelongToChain, factory, AbiLib.encodeValues('uint256', [index]), codeHash),
    )
    const own = proxies.find((proxy) => Tools.isSameAddress(proxy, address))
    if (!own) throw new Error(_t('ApeStake.foreignProxy'))
    return own
  }

  /** A registration that failed, or that the chain has dropped or replaced, can be done anew. */
  private async isRegistering(hasProxy: boolean): Promise<boolean> {
    const note = new UnansweredNote(this.StakeToken, 'register')
    const call = await note.read()
    if (!call) return false
    if (!hasProxy && (await this.mayRun(call))) return true
    await note.resetTo(null)
    return false
  }
  private async mayRun(call: UnansweredCall): Promise<boolean> {
    const { StakeToken: Coin } = this
    const sender = { Coin, WalletID: Coin.WalletID!, FromAddress: Coin.Address! }
    const transaction = new NorvikDAduriContractCall({ ...call, Amount: '0', ...sender, isLocalSendTx: true })
    try {
      await unlessRefused(transaction.updateTransactionInfo())
      return transaction.state === 'pending' || transaction.state === 'confirmed'
    } catch (error) {
      console.log('the fate of a registration is not known: ', error)
      return true
    }
  }

  async checkoutUserStakeAddressFromFactory(user: string | null): Promise<string | null> {
    if (!user) throw new Error('null user address to check')
    const address = await this.read<string>('call factory proxies', 'proxies', [user])
    const StakeContractAddress = this.ownProxy(user, address, [...Array(REGISTER_INDEXES).keys()])
    this.UserInfos = { ...this.UserInfos, StakeContractAddress }
    return StakeContractAddress
  }

  async checkUserStakeAddressApprovalValid(proxy = this.UserInfos.StakeContractAddress): Promise<string> {
    if (!proxy) throw new Error('no stake contract address to check')
    const ApprovedAmount = await this.StakeToken.checkApproved(proxy)
    this.UserInfos = { ...this.UserInfos, ApprovedAmount }
    return ApprovedAmount
  }

  async updateUserStakeDashboard(): Promise<UserInfos> {
    if (!this.UserAddress) throw new Error('null user address')
    type Stake = Tuple<'deposited' | 'unclaimed' | 'rewards24hr'>
    const stake = await this.read<Stake>('update user stake dashboard', 'getApeCoinStake', [this.UserAddress])
    this.UserInfos = {
      ...this.UserInfos,
      DepositedAmount: stake.deposited.toFixed(),
      UnclaimedAmount: stake.unclaimed.toFixed(),
      Reward24Hour: stake.rewards24hr.toFixed(),
    }
    return this.UserInfos
  }

  /** Where a new proxy will stand. That depends on who calls; an index that is taken gives the zero address. */
  async predictUserStakeAddressFromFactory(
    user: string | null,
  ): Promise<{ RegisterIndex: number; StakeContractAddress: string }> {
    if (!user) throw new Error('null user address to register')
    const method = 'getRegisterProxyAddress'
    for (let RegisterIndex = 0; RegisterIndex < REGISTER_INDEXES; RegisterIndex++) {
      const address = await this.read<string>(`call factory ${method}`, method, [RegisterIndex], user).catch(
        (cause: unknown) => Promise.reject(new Error(`register user address fail (${reasonOf(cause)})`, { cause })),
      )
      const StakeContractAddress = this.ownProxy(user, address, [RegisterIndex])
      if (StakeContractAddress) return { RegisterIndex, StakeContractAddress }
    }
    throw new Error(`call factory ${method} fail`)
  }
}
