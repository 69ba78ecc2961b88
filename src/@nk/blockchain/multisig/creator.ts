import type { MultisigConfig } from '@app/okuwallet/baseAppConfig'
import { _t, RedEvave } from '@core/globals'
import { MINUTE } from '@core/spans'
import { timeLimit } from '@core/timeLimit'
import { reasonOf } from '@core/tools'
import type { NorvikDAduriMainToken } from '../chain/evm/coin'
import type { createMultisigAccountTransaction } from '../chain/evm/contractTx'
import { lineOf } from '../chain/evm/source'
import { standingOf } from '../payment/nonces'
import { sendPayment } from '../payment/send'
import { HDWallet } from '../wallet/HDWallet'
import type { AccountCreation } from './account'
import type { MultisigAccount, multisigModule } from './multisigModule'
import { isSoundSetting, NorvikDAduriMultisigNetwork } from './network'
import { isBeyondSigning, type Partner } from './partners'

export interface AccountConfig {
  readonly Partners: readonly Partner[]
  readonly Threshold: number
  readonly Name: string
}

export type CreationStep =
  | 'PrepareCreateParams'
  | 'SyncingBalance'
  | 'SyncingBeforeSendCreateAccountTx'
  | 'SigningCreateAccountTx'
  | 'SendingCreateTx'
  | 'SendedCreateAccountTx'
  | 'CreatingLocalAccount'
/** A task ends with an account or with `Error`, whose reason is empty where the user has said no. */
export type CreateMultisigAccountState =
  | [state: CreationStep, payload?: undefined]
  | [state: 'AccountHadAdded' | 'AccountRecovered' | 'CreateAccountSuccess', account: MultisigAccount]
  | [state: 'Error', reason: string]
type Listener = (...report: CreateMultisigAccountState) => void

/** The wallet's password, or what asks for it once the call's fee is known. Null: the user says no. */
type Password = string | ((call: createMultisigAccountTransaction) => Promise<string | null>)

interface Task {
  readonly wallet: HDWallet
  readonly password: Exclude<Password, string>
  readonly report: Listener
  /** False after its time-out. */
  isRunning(): boolean
}

/** The account is there once its call is sent. */
const TIME_LIMIT = 5 * MINUTE

/** Makes accounts at the factory of one entry, paid and signed by one coin of this phone. One at a time. */
export class multisigAccountCreator {
  private readonly network: NorvikDAduriMultisigNetwork
  private task: Task | null = null

  constructor(
    private readonly module: multisigModule,
    private readonly ContractConfig: MultisigConfig,
    readonly PayToken: NorvikDAduriMainToken,
  ) {
    this.network = new NorvikDAduriMultisigNetwork(module.BelongToChain, ContractConfig, () => PayToken.RunInNetwork)
  }

  isMultiAccountCreated(address: string): Promise<boolean> {
    return this.network.isProxy(address)
  }

  /** Never rejects: the listener hears every step and the end. */
  createAccount(config: AccountConfig, password: Password, listener: Listener): Promise<void> {
    return this.run(password, listener, (task) => this.create(config, task))
  }
  /** Sends the creation of an account that was lost on its way once more. It will stand at the same address. */
  createAgain(account: MultisigAccount, password: Password, listener: Listener): Promise<void> {
    return this.run(password, listener, async (task) => {
      const { Creation } = account
      if (!Creation || (await account.updateConfirmedState())) return ['AccountRecovered', account]
      const call = await this.sign(Creation, task)
      account.keepCreation(call)
      await this.send(call, task)
      return ['CreateAccountSuccess', account]
    })
  }

  private async run(
    password: Password,
    listener: Listener,
    work: (task: Task) => Promise<CreateMultisigAccountState>,
  ): Promise<void> {
    const wallet = this.PayToken.BelongToWallet
    if (this.task) return listener('Error', 'last action is doing')
    if (!wallet) return listener('Error', 'null wallet to pay')
    if (!(wallet instanceof HDWallet)) return listener('Error', 'unsupported wallet type')
    if (!this.PayToken.RunInNetwork?.servesSameChain(lineOf(this.module.BelongToChain)))
      return listener('Error', _t('MultisigEToken.otherNetwork'))

    const isRunning = () => this.task === task
    const ask: Task['password'] = async (call) =>
      typeof password === 'string' ? password : limit.whileAsked(password(call))
    const task: Task = { wallet, password: ask, isRunning, report: (...report) => isRunning() && listener(...report) }
    const end: Listener = (...report) => {
      if (!isRunning()) return
      this.task = null
      listener(...report)
    }
    this.task = task
    const limit = timeLimit(TIME_LIMIT, () => end('Error', 'action timeout'))
    try {
      end(...(await work(task)))
    } catch (error) {
      console.log('createAccount error: ', error)
      end('Error', reasonOf(error))
    } finally {
      limit.stop()
    }
  }

  private async create(config: AccountConfig, task: Task): Promise<CreateMultisigAccountState> {
    task.report('PrepareCreateParams')
    const { Name, Partners, Threshold } = config
    const setting = { Partners: Partners.map(({ Address }) => Address), Threshold }
    const { BelongToChain } = this.module
    const canSign = (address: string) =>
      this.PayToken.isValidatdAduriAddress(address) && !isBeyondSigning(BelongToChain, address)
    if (!isSoundSetting(setting) || !setting.Partners.every(canSign)) throw new Error('invalid account config params')
    const { accountAddress: Address, data } = await this.network.planAccount(setting)
    const held = this.module.heldAccount(Address)
    if (held) return ['AccountHadAdded', held]
    const { Version, FactoryContractAddress } = this.ContractConfig
    const info = { Name, Partners, Threshold, Address, Version, isConfirmed: false }
    const call = await this.sign({ ContractAddress: FactoryContractAddress, ContractData: data }, task)
    // Before it goes out: the salt is random, so nobody could work the address out again
    const account = await this.module.addAccount(info)
    account.keepCreation(call)
    RedEvave.CurrentWallet = account // the app may end now: whoever doesn't see it then pays for a second one
    try {
      await this.send(call, task)
    } catch (error) {
      if (RedEvave.CurrentWallet === account) RedEvave.CurrentWallet = task.wallet
      await RedEvave.WalletMgr.deleteWalletAccount(account)
      throw error
    }
    task.report('CreatingLocalAccount')
    return ['CreateAccountSuccess', account]
  }

  private async sign(
    { ContractAddress, ContractData }: Pick<AccountCreation, 'ContractAddress' | 'ContractData'>,
    { wallet, password, report }: Task,
  ): Promise<createMultisigAccountTransaction> {
    const { PayToken } = this
    report('SyncingBalance')
    PayToken.expectNewBalance() // what is remembered may be from before the money came
    await PayToken.getBalance()
    const knownNonce = PayToken.Nonce
    const call = { ...PayToken.callFromHere(ContractAddress), ContractData }
    const transaction = PayToken.createMultisigAccountTransaction(call)
    report('SyncingBeforeSendCreateAccountTx')
    await transaction.updatePreSendInfos()
    transaction.Nonce = Math.max(transaction.Nonce, knownNonce)
    if (standingOf(await transaction.checkNonceForSending()) === 'taken')
      throw new Error(_t('sendTxPage.conflictNonce'))
    const given = await password(transaction)
    if (given === null) throw new Error('')
    report('SigningCreateAccountTx')
    await wallet.signTransaction(transaction, given)
    return transaction
  }
  /** Resolves once the factory's transaction is out, or may be. */
  private async send(transaction: createMultisigAccountTransaction, { report, isRunning }: Task): Promise<void> {
    report('SendingCreateTx')
    const reply = await sendPayment(transaction, { isWanted: isRunning })
    if (reply.error && !reply.isUncertain) throw new Error(reply.data ?? reply.message)
    this.PayToken.expectNewBalance()
    report('SendedCreateAccountTx')
  }
}
