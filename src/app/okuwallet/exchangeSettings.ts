import { AppConfig, BlockchainDef } from '@core/globals'
import type { CoinInfo, TokenInfo } from '@nk/blockchain/chain/Chain'
import { OKUSignatureLib } from '@nk/blockchain/chain/dovUruv/okuSignature'
import { type ExchangePair, T2TDexExchangeTag } from '@function_module/exchange/pairs'
import type { ExchangeSetting } from '@function_module/exchange/T2TDExchanger'

/** Tokens paid to it are gone for good: their coins take their place. */
const BURNT = '0xffffffffffffffffffffffffffffffffffffffff'

/** The pairs of this build. Only once the chains are registered. */
export function exchangeSettings(): ExchangeSetting[] {
  const { OMNI, ERC20, TRC20 } = BlockchainDef.TOKEN_INFO
  const { OKU } = BlockchainDef.COIN_INFO
  const { lockAddress: lock, provideAddress, okuTestChain } = AppConfig.Settings.exchange
  // A payout to an address of the stand-in would go nowhere on the real chain
  const payout = okuTestChain || !OKUSignatureLib.isStandIn ? OKU : undefined
  const ServerAPI = AppConfig.NetworkConfig.T2TDExchangeApiUrl ?? []

  const pair = (
    tag: ExchangePair,
    [FromTokenInfo, ToTokenInfo]: [CoinInfo | TokenInfo | undefined, CoinInfo | TokenInfo | undefined],
    address: string,
    terms: Omit<ExchangeSetting, 'Tag' | 'FromTokenInfo' | 'ToTokenInfo' | 'LockAddress' | 'ServerAPI'>,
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
  return [
    ...pair('USDTOmni_to_OKU', [OMNI?.USDT, payout], lock.BTC, forUsdt),
    ...pair('USDTErc20_to_OKU', [ERC20?.USDT, payout], lock.ETH, forUsdt),
    ...pair('USDTTrc20_to_OKU', [TRC20?.USDT, payout], lock.TRX, forUsdt),
    ...pair('Erc20OKU_to_OKU', [ERC20?.OKUToken, payout], BURNT, unwrapped),
    ...pair('OKU_to_Erc20OKU', [OKU, ERC20?.OKUToken], lock.OKU, wrapped),
  ]
}
