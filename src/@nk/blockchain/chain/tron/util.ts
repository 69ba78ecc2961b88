import { sha256 } from '@noble/hashes/sha2.js'
import { bytesToHex, hexToBytes } from '@noble/hashes/utils.js'
import { BigNumber } from '@core/bigNumber'
import { AppConfig } from '@core/globals'
import { HOUR } from '@core/spans'
import { Tools } from '@core/tools'
import { ask, type Callback } from '../../model'
import { unitsOf, valueFormatter } from '../units'
import * as address from './address'
import type { TronBlock } from './client'
import type { Transaction } from './protobuf'

const unitMap = { sun: 1, trx: 1_000_000 }
const units = unitsOf(unitMap, { coin: 'trx', toSmallest: 'toSun', toCoin: 'toTRX', fromFiat: 'fiatToSun' })

export const formatTRXValue = valueFormatter(unitMap, ['sun', 'trx'])

/**
 * Ties a transaction to the chain's latest block. Without that the network refuses it. By the same block's clock it
 * expires: the phone's may be wrong.
 */
async function addBlockData(
  client: { getCurrentBlock(callback: Callback<TronBlock>): void },
  transaction: Transaction,
  lifetime = HOUR,
): Promise<Transaction> {
  const block = await ask<TronBlock>((callback) => client.getCurrentBlock(callback))
  const { timestamp, blockNum, hash } = block
  Object.assign(transaction.raw_data, {
    ref_block_bytes: Tools.numberToHexStr(blockNum).padStart(4, '0').slice(-4),
    ref_block_hash: Tools.removeHexHeader(hash).slice(16, 32),
    expiration: BigInt(timestamp + lifetime),
  } satisfies Partial<Transaction['raw_data']>)
  return transaction
}

const word = (hex: string) => hex.padStart(64, '0')

export const TronUtil = {
  ...units,
  ...address,
  isValidatdAduriAddress: address.isAddress,
  /** The Base58 form, which is also the one that people read. Other texts stay as they are. */
  toMachineAddress: (text: string): string => address.addressFromHex(text) || text,
  toHumanAddress: (text: string): string => text,

  /** What a contract call may cost at most, in sun. */
  FeeLimit: 100_000_000n,
  /** The fee limit of a call: the user's own, in whole TRX, where it is a sensible one. */
  feeLimitOf(gasLimit: string | null, otherwise: bigint): bigint {
    const limit = Number(gasLimit)
    return limit >= 10 && limit <= 1000 ? BigInt(BigNumber(String(limit)).shiftedBy(6).toFixed(0)) : otherwise
  },
  /** The price of that much energy, in whole TRX whatever the name says. */
  EnergyToTrxSun: (energy: BigNumber.Value, price = AppConfig.Settings.tron.energyPrice): string =>
    units.toTRX(BigNumber(energy).times(price), 'sun'),
  /** The price of bandwidth beyond the free one, in whole TRX. */
  BytesToTrx: (bytes: number): string =>
    units.toTRX(BigNumber(bytes).times(AppConfig.Settings.tron.bandwidthPrice), 'sun'),
  /** The arguments of a transfer, for the estimate of its energy. Empty for a wrong address. */
  encodeFeeData: (to: string, amount = '1'): string =>
    address.isAddress(to) ? word(address.addressToContractHex(to).slice(2)) + word(BigInt(amount).toString(16)) : '',

  /** The id of a transaction, from its raw data. */
  toTronHash: (hex: string): string => bytesToHex(sha256(hexToBytes(hex))),
  addBlockData,
}
