import type { Abi } from '@nk/blockchain/chain/Chain'
import { PassingCall } from '@nk/blockchain/chain/evm/contractTx'
import { type Source, take } from '@nk/blockchain/model'
import { ApeStakeContractABI, ApeStakeFactoryContractABI } from './abi'

const ofProxy = { abi: ApeStakeContractABI, gasLimit: '60000' }

/** `name` is the stem of `TxType` and `Contract`; `takes` lists the fields that are the method's arguments. */
const calls = {
  register: {
    name: 'APEStakeRegisterAccount',
    abi: ApeStakeFactoryContractABI,
    gasLimit: '1500000',
    method: 'registerProxy',
    takes: ['RegisterIndex'],
  },
  stake: { name: 'APEStakeTokenAmount', ...ofProxy, method: 'depositSelfApeCoin', takes: ['StakeAmount'] },
  claim: { name: 'APEClaimToken', ...ofProxy, method: 'claimSelfApeCoin', takes: [] },
  withdraw: { name: 'APEWithdrawToken', ...ofProxy, method: 'withdrawSelfApeCoin', takes: ['WithdrawAmount'] },
} as const

export type StakeCall = keyof typeof calls

/** A call of the staking factory, or of the user's proxy. */
export class stakeTransaction extends PassingCall {
  declare Call: StakeCall
  declare RegisterIndex: number
  declare UserAddress: string | null
  /** Where the proxy is expected. */
  declare PredictContractAddress: string | null
  // In the token's smallest unit
  declare StakeAmount: string | null
  declare WithdrawAmount: string | null

  protected override setDefaults(): void {
    super.setDefaults()
    this.RegisterIndex = 0
    this.UserAddress = this.PredictContractAddress = this.StakeAmount = this.WithdrawAmount = null
  }
  override initWithSourceData(source: Source): void {
    super.initWithSourceData(source)
    take(this as stakeTransaction, source, 'Call', 'RegisterIndex', 'UserAddress', 'PredictContractAddress')
    take(this as stakeTransaction, source, 'StakeAmount', 'WithdrawAmount')
    this.GasLimit = calls[this.Call].gasLimit
  }

  override get TxType(): string {
    return `${calls[this.Call].name}Tx`
  }
  get Contract(): string {
    return `${calls[this.Call].name}Contract`
  }
  protected override get ContractABI(): Abi {
    return calls[this.Call].abi
  }
  override encodeContractData(): string {
    const { method, takes } = calls[this.Call]
    const values = takes.map((field) => this[field])
    return super.encodeContractData() ?? this.encodeMethod(method, values)
  }
}
