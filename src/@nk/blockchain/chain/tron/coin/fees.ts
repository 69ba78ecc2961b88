import { BigNumber } from '@core/bigNumber'
import { AppConfig } from '@core/globals'
import { ask } from '../../../model'
import { countOf } from '../../../network/DataServerClient'
import { NorvikDAduriUtil } from '../../evm/util'
import type { TronBalance } from '../client'
import type { TronClient } from '../network'
import { TronUtil } from '../util'

/** Bytes that an account may send without a fee. */
export interface Bandwidth {
  FreeNetLimit: number
  FreeNetRemaining: number
}

/** Bytes of bandwidth and energy that one transfer takes. */
export const coinTransfer = { bytes: 270, energy: 0 }
export const tokenTransfer = { bytes: 345, energy: 29631 }

/** Of each further signature. */
const SIGNATURE_BYTES = 67
export const signedBy = (signers = 1, { bytes, energy } = tokenTransfer) => ({
  bytes: bytes + SIGNATURE_BYTES * (signers - 1),
  energy,
})

// In TRX
/** What the network charges more for several signatures. */
export const MULTISIG_FEE = 1
/** What the first payment to an address costs in place of its bytes: it opens an account there. */
const OPENING_FEE = 1.1

/** 0 where the account is open already, as far as the network tells. Every open one has free bandwidth. */
export async function openingFee(client: TronClient | null, to: string): Promise<number> {
  if (!client) return 0
  const asked = ask<TronBalance>((callback) => client.getBalance(to, callback))
  const { balance, accountInfo } = await asked.catch((error: unknown) => {
    console.log('is the account open? ', error)
    return { balance: '0', accountInfo: undefined }
  })
  return accountInfo && !accountInfo.freeNetLimit && balance === '0' ? OPENING_FEE : 0
}

/** What a transfer takes beyond the account's free bandwidth. Screens ask while they draw, with or without a TRX coin. */
export function feeParams(coin: Bandwidth | null, { bytes, energy }: typeof coinTransfer) {
  const { FreeNetLimit: freeNetLimit, FreeNetRemaining: freeNetRemaining } = coin ?? noBandwidth
  const netByTRX = Math.max(0, bytes - freeNetRemaining)
  return { freeNetLimit, freeNetRemaining, netByTRX, energyByTRX: energy }
}
const noBandwidth = { FreeNetLimit: 0, FreeNetRemaining: 0 }

/** In TRX. Only a transfer that the free bandwidth doesn't cover pays for its bytes, and then for all of them. */
export function priceOf({ freeNetRemaining, netByTRX, energyByTRX }: ReturnType<typeof feeParams>): string {
  const bandwidth = TronUtil.BytesToTrx(netByTRX > 0 ? freeNetRemaining + netByTRX : 0)
  return BigNumber(TronUtil.EnergyToTrxSun(energyByTRX)).plus(bandwidth).toFixed()
}

/** No price that the network has ever had is so many times the usual one. */
const HIGHEST = 10

/**
 * What that much energy costs now, in TRX. The network votes on its price from time to time: a limit that follows from a lower
 * one lets a call fail, and costs all the same.
 */
export async function energyFee(client: TronClient | null, energy: BigNumber.Value): Promise<string> {
  const { energyPrice: usual } = AppConfig.Settings.tron
  const asked = NorvikDAduriUtil.callRpcMethod(client, 'eth_gasPrice', [])
  const price = await asked.then(countOf).catch((error: unknown) => {
    console.log('the price of energy: ', error)
    return usual
  })
  return TronUtil.EnergyToTrxSun(energy, Math.min(Math.max(price, usual), usual * HIGHEST))
}

/** The price in TRX of the energy that moving a token takes: at least what it takes everywhere, whatever a server says. */
export async function tokenTransferFee(
  client: TronClient,
  owner: string,
  contract: string,
  to: string,
  amount?: string,
): Promise<string> {
  const request = {
    owner_address: owner,
    contract_address: contract,
    function_selector: 'transfer(address,uint256)',
    parameter: TronUtil.encodeFeeData(to, amount),
    visible: true, // the addresses are in Base58
  }
  const energy = await ask<number>((callback) => client.getEstimatedGas(request, callback))
  return energyFee(client, Math.max(Number(energy), tokenTransfer.energy))
}
