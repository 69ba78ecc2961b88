import { Tools } from '@core/tools'
import { plainAddress } from '@core/plainAddress'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import { isDecimalText } from '../../ui/amount'

/** What a scanned text fills into a payment form, or why it can't. */
export type Scanned =
  | { readonly address: string; readonly amount?: string; readonly refused?: undefined }
  | { readonly refused: 'incorrectCoinType' | 'scanUnknownQRCode' }

type Payee = Pick<BlockChainCoin, 'Symbol' | 'amountDecimals'>

/** Reads a receive code: a plain address, or {address, amount, symbol} as JSON. */
export function takeScannedText(text: string, token: Payee, isAddress: (address: string) => boolean): Scanned {
  const request = Tools.JSONParse(text)
  if (typeof request !== 'object' || request === null) {
    const address = plainAddress(text)
    return isAddress(address) ? { address } : { refused: 'scanUnknownQRCode' }
  }
  const { address, amount, symbol } = request as Record<string, unknown>
  if (symbol !== token.Symbol) return { refused: 'incorrectCoinType' }
  if (typeof amount !== 'string' && typeof amount !== 'number') return { refused: 'scanUnknownQRCode' }
  const [value, decimals = ''] = [String(amount), String(amount).split('.')[1]]
  const isAmount = value !== '' && isDecimalText(value) && decimals.length <= token.amountDecimals
  if (typeof address !== 'string' || !isAddress(address) || !isAmount) return { refused: 'scanUnknownQRCode' }
  return { address, amount: value }
}
