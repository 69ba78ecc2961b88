import { BigNumber } from '@core/bigNumber'
import { QRScanMgr } from '@core/globals'
import { fewWords } from '@core/tools'
import { tokenUnits } from '@nk/blockchain/chain/units'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import { isOfToday } from '@nk/blockchain/facade/coinPriceMgr'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import type { Receipt } from '@coldwallet/qr/payment'
import { listedName, shortAddress } from '../../ui/figures'
import { kindOfWallet } from '../home/walletEntries'

/** What is paid to a wallet that is only watched is somebody else's. */
const ownerOf = (wallet: WalletAccount): string =>
  [fewWords(wallet.Name), wallet.WalletType !== 'HD' && kindOfWallet(wallet)].filter(Boolean).join(' · ')

/** Several accounts of a wallet and its partners may hold the same coin. */
const isShared = ({ isMultiKeyGasToken, isMultiKeyTRC20 }: BlockChainCoin) => isMultiKeyGasToken || isMultiKeyTRC20
export function nameOf(coin: BlockChainCoin): string {
  const name = listedName(coin, coin.ShowSymbol === coin.Symbol ? coin.ShowName : coin.Symbol)
  return isShared(coin) ? `${name} · ${shortAddress(coin.ShowAddress ?? '')}` : name
}

/** Who gets the money. */
export const payeeOf = (coin: BlockChainCoin, wallet: WalletAccount): string =>
  isShared(coin) ? nameOf(coin) : ownerOf(wallet)

export const currencies = ['USD', 'CNY', 'JPY'] as const
/** In what an amount is typed: whole coins, or a currency. */
export type AmountUnit = 'coin' | (typeof currencies)[number]

export const decimalsOf = (unit: AmountUnit, coin: BlockChainCoin): number =>
  ({ coin: coin.amountDecimals, USD: 2, CNY: 2, JPY: 0 })[unit]

/** Of one coin. 0 where nobody has told it today: who is asked for dollars at an old price may pay half. */
export function priceOf({ MarketPrice: price }: BlockChainCoin, unit: AmountUnit): number {
  return unit !== 'coin' && price && isOfToday(price) ? Number(price[unit]) : 0
}

/** The typed amount in whole coins. */
export function convertAmount(typed: string, coin: BlockChainCoin, unit: AmountUnit): string {
  const amount = typed.replace(/^0\.$/, '0')
  if (unit === 'coin') return amount
  const price = priceOf(coin, unit)
  if (!Number(amount) || !price) return '0'
  return BigNumber(amount).div(price).toFixed(coin.amountDecimals, BigNumber.ROUND_HALF_UP)
}

/** What names a token: the first of these that it has. */
function tokenId({ Contract, ContractAddress, PropertyID, InscriptionId }: BlockChainCoin): Partial<Receipt> {
  if (!Contract) return {}
  if (ContractAddress) return { ContractAddress }
  if (PropertyID) return { PropertyID }
  return InscriptionId ? { InscriptionId } : {}
}

/** A payment of the coin to the address, without an amount. */
export const receiptOf = (coin: BlockChainCoin, ToAddress: string): Receipt => ({
  BelongToChain: coin.BelongToChain as Receipt['BelongToChain'],
  ToAddress,
  ...tokenId(coin),
})

/** The text of a code that asks for so many whole coins: without an amount the bare address. */
export function receiptText(amount: string, coin: BlockChainCoin): string {
  const address = coin.ShowAddress ?? ''
  if (!(Number(amount) > 0)) return address
  const { KeyType } = coin as { readonly KeyType?: number }
  const receipt = {
    ...receiptOf(coin, address),
    ...(KeyType !== undefined && { KeyType }),
    Amount: tokenUnits.defaultToMiniToken(amount, coin.amountDecimals),
  }
  return QRScanMgr.PaymentQRManager.Codec.encodeReceiptQRCode(receipt) ?? ''
}

/** The text form of a receive code. Without an amount it is the bare address, which every wallet reads. */
export function receiptCode({ ShowAddress, Symbol }: BlockChainCoin, amount = ''): string {
  const address = ShowAddress ?? ''
  if (!Number(amount)) return address
  const [a, b, c] = [address, amount, Symbol].map((text) => JSON.stringify(text))
  return `{"address":${a}, "amount":${b}, "symbol":${c}}`
}
