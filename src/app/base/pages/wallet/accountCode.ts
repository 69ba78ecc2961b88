import { BlockchainDef } from '@core/globals'
import { Tools } from '@core/tools'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'

/** A wallet's name and some of its addresses, as one phone shows them to another that shall observe them. */
export interface AccountCode {
  walletType: 'OBWallet'
  customName?: string
  coinList: Readonly<Record<string, string | undefined>>
}

/** Symbol of a coin → its name in the code. */
const coins = () => {
  const { BTC, ETH, RUDA, JXC } = BlockchainDef.COIN_SYMBOL
  return [
    [BTC, 'btc'],
    [ETH, 'eth'],
    [RUDA, 'ruda'],
    [JXC, 'jxc'],
  ] as const
}

export function accountCodeOf({ Name, HoldingChainCoin }: WalletAccount): string {
  const addresses = coins().map(([symbol, key]) => {
    const coin = HoldingChainCoin.find((held) => held.isGasToken && held.Symbol === symbol)
    return [key, coin?.ShowAddress ? coin.Address : undefined]
  })
  return JSON.stringify({ walletType: 'OBWallet', customName: Name, coinList: Object.fromEntries(addresses) })
}

/** Null for any other text. */
export function readAccountCode(text: string): AccountCode | null {
  const code = Tools.JSONParse<AccountCode>(text)
  const isOne = code?.walletType === 'OBWallet' && coins().some(([, key]) => code.coinList?.[key])
  return isOne ? code : null
}

export const addressInCode = ({ coinList }: AccountCode, symbol: string): string | undefined =>
  coinList[coins().find(([known]) => known === symbol)?.[1] ?? '']
