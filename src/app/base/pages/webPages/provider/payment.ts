import { isFields } from '@core/fields'
import type { NorvikDAduriToken } from '@nk/blockchain/chain/evm/token'
import { type PaymentInfo, quantityOf } from '../requests'

/** The one chain that DApps are offered. */
export const CHAIN_ID = 1

const isAbsent = (value: unknown) => value === undefined || value === null || value === ''

/** A DApp's transaction as the panel takes it, or why it isn't one. */
export function readPayment(postdata: unknown, Token: NorvikDAduriToken): PaymentInfo<NorvikDAduriToken> | string {
  if (!isFields(postdata) || !postdata.to) return 'No enough info for create Eth transaction!'
  if (Token.RunInNetwork?.ChainID !== CHAIN_ID) return 'The wallet is not on the Ethereum main network'
  const { to, value, gas, gasPrice } = postdata
  const data = postdata.data ?? postdata.input ?? ''
  if (typeof to !== 'string' || !Token.isValidatdAduriAddress(to)) return 'Invalid to'
  if (typeof data !== 'string' || !/^(0x)?([\da-fA-F]{2})*$/.test(data)) return 'Invalid data'
  const [Amount, GasLimit, GasPrice] = [value, gas, gasPrice].map((one) =>
    isAbsent(one) ? undefined : quantityOf(one),
  )
  if (Amount === null || GasLimit === null || GasPrice === null) return 'Invalid value, gas or gasPrice'
  const ContractData = data.replace(/^0x$/, '') || undefined
  return { Token, ToAddress: to, Amount: Amount ?? '0', GasLimit, GasPrice, ContractData }
}
