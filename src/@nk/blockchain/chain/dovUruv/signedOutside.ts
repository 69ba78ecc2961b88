import { BigNumber } from '@core/bigNumber'
import { largestFor } from '../../coin/largestFor'
import { sumOf } from '../utxo/TransactionBTC'
import { type CrystalOKUUTXO, toLibraryInput } from './coin/CrystalOKUUTXO'
import type { TransactionOKU } from './coin/TransactionOKU'
import { OKUSignatureLib } from './okuSignature'

/** What the phone's own library would take for spending all of these. The payment's form names no rate. */
export async function usualFee(
  { ToAddress, FeeRate, Coin, KeyType }: TransactionOKU,
  inputs: readonly CrystalOKUUTXO[],
): Promise<BigNumber> {
  const result = await new OKUSignatureLib().selectCoins(
    [{ address: ToAddress, isPayAll: true }],
    inputs.map(toLibraryInput),
    FeeRate,
    !!Coin?.PublicKeyPos,
    KeyType,
  )
  if (result.error) throw new Error(result.message)
  return BigNumber(result.data.fee)
}

/** Nobody knows yet what the device will take: up to twice as much is accepted. */
export async function inputsForDevice(payment: TransactionOKU): Promise<CrystalOKUUTXO[]> {
  const { InputCrystals: offered, OutputCrystals } = payment
  const fee = await usualFee(payment, offered).catch(() => null)
  if (!fee) return offered
  const due = sumOf(OutputCrystals.filter(({ Change }) => !Change))
  return largestFor(
    offered,
    BigInt(due.toFixed()),
    BigInt(fee.times(2).div(offered.length).toFixed(0, BigNumber.ROUND_UP)),
  )
}
