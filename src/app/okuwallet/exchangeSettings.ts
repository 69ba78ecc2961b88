import { AppConfig, BlockchainDef } from '@core/globals'
import type { CoinInfo, TokenInfo } from '@nk/blockchain/chain/Chain'
import { type ExchangePair, T2TDexExchangeTag } from '@function_module/exchange/pairs'

/** One pair of the exchange. The server's own rate and fee replace these. */
export interface ExchangeSetting {
  readonly Tag: string
  readonly FromTokenInfo: CoinInfo | TokenInfo
  readonly ToTokenInfo: CoinInfo | TokenInfo
  /** The user pays to one of these. */
  readonly LockAddress: readonly string[]
  /** The service pays out from these. */
  readonly ProvideAddress?: readonly string[]
  /** Units received for each unit paid, before the fee. */
  readonly ExchangeRate: string
  /** The part that the service keeps, below 1. */
  readonly ExchangeFee: string
  readonly ServerAPI: readonly string[]
  /** In the smallest unit. */
  readonly MinimumToAmount: string
  /** The exchange opens with this pair. */
  readonly Default?: true
}

/** Tokens paid to it are gone for good: their coins take their place. */
const BURNT = '0xffffffffffffffffffffffffffffffffffffffff'

/** The pairs of this build. Only once the chains are registered. */
export function exchangeSettings(): ExchangeSetting[] {
  const { OMNI, ERC20, TRC20 } = BlockchainDef.TOKEN_INFO
  const { OKU } = BlockchainDef.COIN_INFO
  const { lockAddress: lock, provideAddress } = AppConfig.Settings.exchange
  const ServerAPI = AppConfig.NetworkConfig.T2TDExchangeApiUrl ?? []

  const pair = (
    tag: ExchangePair,
    [FromTokenInfo, ToTokenInfo]: [CoinInfo | TokenInfo | undefined, CoinInfo | TokenInfo | undefined],
    address: string,
    terms: Omit<ExchangeSetting, 'Tag' | 'FromTokenInfo' | 'ToTokenInfo' | 'LockAddress' | 'ServerAPI'>,
  ): ExchangeSetting[] =>
    FromTokenInfo && ToTokenInfo
      ? [{ Tag: T2TDexExchangeTag[tag], FromTokenInfo, ToTokenInfo, LockAddress: [address], ServerAPI, ...terms }]
      : []

  const forUsdt = {
    ProvideAddress: provideAddress,
    ExchangeRate: '12.0',
    ExchangeFee: '0.001',
    MinimumToAmount: '10000',
  }
  const unwrapped = { ...forUsdt, ExchangeRate: '1.0', ExchangeFee: '0.0' }
  const wrapped = {
    ExchangeRate: '1.0',
    ExchangeFee: '0.001',
    MinimumToAmount: '100000000000000',
    Default: true,
  } as const
  return [
    ...pair('USDTOmni_to_OKU', [OMNI?.USDT, OKU], lock.BTC, forUsdt),
    ...pair('USDTErc20_to_OKU', [ERC20?.USDT, OKU], lock.ETH, forUsdt),
    ...pair('USDTTrc20_to_OKU', [TRC20?.USDT, OKU], lock.TRX, forUsdt),
    ...pair('Erc20OKU_to_OKU', [ERC20?.OKUToken, OKU], BURNT, unwrapped),
    ...pair('OKU_to_Erc20OKU', [OKU, ERC20?.OKUToken], lock.OKU, wrapped),
  ]
}
