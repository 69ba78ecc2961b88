import { CASH_PREFIX, cashAddr } from '@nk/blockchain/chain/utxo/cashAddr'

/** How each chain writes the cash form. Bitcoin SV has no prefix, and takes no address with that of Bitcoin Cash. */
const prefixes = { BCH: CASH_PREFIX, BSV: '' }
export type CashChain = keyof typeof prefixes

export interface Conversion {
  readonly from: 'legacy' | 'cash'
  readonly address: string
}

/** The other form of an address; null for what is none of the chain. */
export function convertAddress(chain: CashChain, text: string): Conversion | null {
  const prefix = prefixes[chain]
  if (!prefix && text.toLowerCase().includes(CASH_PREFIX)) return null
  if (cashAddr.isLegacyAddress(text)) return { from: 'legacy', address: prefix + cashAddr.toCashAddress(text) }
  const address = cashAddr.toLegacyAddress(text)
  return address ? { from: 'cash', address } : null
}
