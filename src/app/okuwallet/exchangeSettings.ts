import { AppConfig, BlockchainDef } from '@core/globals'
import type { CoinInfo, TokenInfo } from '@nk/blockchain/chain/Chain'
import { OKUSignatureLib } from '@nk/blockchain/chain/dovUruv/okuSignature'
import { type ExchangePair, T2TDexExchangeTag } from '@function_module/exchange/pairs'
import type { ExchangeSetting } from '@function_module/exchange/T2TDExchanger'

/** A side is absent when the build leaves its chain out. */
type Sides = [pays: CoinInfo | TokenInfo | undefined, receives: CoinInfo | TokenInfo | undefined]

/** Tokens paid to it are gone for good: their coins take their place. */
const BURNT = '0xffffffffffffffffffffffffffffffffffffffff'

/** The pairs of this build. Only once the chains are registered. */
export function exchangeSettings(): ExchangeSetting[] {
  const { OMNI, ERC20, TRC20, KEPXST } = BlockchainDef.TOKEN_INFO
  const { OKU, RUDA, YCoin } = BlockchainDef.COIN_INFO
  const { lockAddress: lock, provideAddress, okuTestChain } = AppConfig.Settings.exchange
  // A payout to an address of the stand-in would go nowhere on the real chain
  const payout = okuTestChain || !OKUSignatureLib.isStandIn ? OKU : undefined
  const ServerAPI = AppConfig.NetworkConfig.T2TDExchangeApiUrl ?? []

  const pair = (
    tag: ExchangePair,
    [FromTokenInfo, ToTokenInfo]: Sides,
    address: string,
    terms: Omit<ExchangeSetting, 'Tag' | 'FromTokenInfo' | 'ToTokenInfo' | 'LockAddress' | 'ServerAPI'> &
      Partial<ExchangeSetting>,
  ): ExchangeSetting[] =>
    FromTokenInfo && ToTokenInfo
      ? [
          {
            Tag: T2TDexExchangeTag[tag],
            FromTokenInfo,
            ToTokenInfo,
            LockAddress: address ? [address] : [],
            ServerAPI,
            ...terms,
          },
        ]
      : []

  const forUsdt = {
    ProvideAddress: provideAddress.filter(Boolean),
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
  /** The pairs with pages of their own. Their services name the addresses and the rates. */
  const fixed = (isOn: boolean, url: string, ...[tag, sides]: [ExchangePair, Sides]) => {
    const terms = {
      ExchangeRate: '',
      ExchangeFee: '',
      ServerAPI: url ? [url] : (AppConfig.NetworkConfig.RUDAApiUrl ?? []),
    }
    return isOn ? pair(tag, sides, '', terms) : []
  }
  const { KEPMapping, YCoinMapping, ZAZAMapping } = AppConfig.Settings.services
  const { isSupportKEPMapping: toRuda, isSupportUSDT2YCoinMapping: toYCoin } = AppConfig
  const { isSupportUSDT2ZAZAMapping: toZaza, isSupportZAZA2USDTMapping: fromZaza } = AppConfig

  return [
    ...pair('USDTOmni_to_OKU', [OMNI?.USDT, payout], lock.BTC, forUsdt),
    ...pair('USDTErc20_to_OKU', [ERC20?.USDT, payout], lock.ETH, forUsdt),
    ...pair('USDTTrc20_to_OKU', [TRC20?.USDT, payout], lock.TRX, forUsdt),
    ...pair('Erc20OKU_to_OKU', [ERC20?.OKUToken, payout], BURNT, unwrapped),
    ...pair('OKU_to_Erc20OKU', [OKU, ERC20?.OKUToken], lock.OKU, wrapped),
    ...fixed(toRuda, KEPMapping, 'KEPErc20_to_RUDA', [ERC20?.KEP, RUDA]),
    ...fixed(toYCoin, YCoinMapping, 'USDTOmni_to_YCoin', [OMNI?.USDT, YCoin]),
    ...fixed(toYCoin, YCoinMapping, 'USDTErc20_to_YCoin', [ERC20?.USDT, YCoin]),
    ...fixed(toYCoin, YCoinMapping, 'USDTTrc20_to_YCoin', [TRC20?.USDT, YCoin]),
    ...fixed(toZaza, ZAZAMapping, 'USDTOmni_to_ZAZAKrc20', [OMNI?.USDT, KEPXST?.ZAZA]),
    ...fixed(toZaza, ZAZAMapping, 'USDTErc20_to_ZAZAKrc20', [ERC20?.USDT, KEPXST?.ZAZA]),
    ...fixed(fromZaza, ZAZAMapping, 'ZAZAKrc20_to_USDTOmni', [KEPXST?.ZAZA, OMNI?.USDT]),
    ...fixed(fromZaza, ZAZAMapping, 'ZAZAKrc20_to_USDTErc20', [KEPXST?.ZAZA, ERC20?.USDT]),
  ]
}
