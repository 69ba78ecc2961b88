import { AppConfig, BlockchainDef, RedEvave } from '@core/globals'
import { blockchainCoinTools, isNamed, isTableToken } from '@nk/blockchain/coin/blockchainCoinTools'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import { T2TDexExchangeTag, type ExchangePair } from '@function_module/exchange/pairs'
import type { RouteName } from '../../routes'

type Home = Extract<RouteName, `TokenHomePage${string}`>
type Pair = readonly [isPaidWith: (coin: BlockChainCoin) => boolean, pair: ExchangePair]

const { isUSDTERC20, isUSDTOmni, isUSDTTRC20, isERC20KEP, isZAZAToken } = blockchainCoinTools
const exchanges = {
  YCoin: [
    [isUSDTERC20, 'USDTErc20_to_YCoin'],
    [isUSDTOmni, 'USDTOmni_to_YCoin'],
    [isUSDTTRC20, 'USDTTrc20_to_YCoin'],
  ],
  ZAZA: [
    [isUSDTERC20, 'USDTErc20_to_ZAZAKrc20'],
    [isUSDTOmni, 'USDTOmni_to_ZAZAKrc20'],
  ],
  RUDA: [[isERC20KEP, 'KEPErc20_to_RUDA']],
  USDT: [[isZAZAToken, 'ZAZAKrc20_to_USDTOmni']],
} satisfies Record<string, readonly Pair[]>

/** The accounts at which the exchange service takes payments must not pay into it. */
function canExchange(coin: BlockChainCoin, to: keyof typeof exchanges): boolean {
  const pair = (exchanges[to] as readonly Pair[]).find(([isPaidWith]) => isPaidWith(coin))?.[1]
  if (!pair) return false
  const exchanger = RedEvave.AppT2TDExchangeMgr?.exchangeManagerForExchangeTag(T2TDexExchangeTag[pair])
  return !exchanger?.LockAddress.some((address) => coin.isSameAddress(address, coin.Address))
}

const isHD = ({ WalletType }: WalletAccount) => WalletType === 'HD'
const isAPE = (coin: BlockChainCoin) => isTableToken(coin, 'ERC20', 'APE') || isTableToken(coin, 'ERC20_Test', 'Mock')

/** The first row that fits wins. */
const homes: readonly (readonly [fits: (coin: BlockChainCoin, wallet: WalletAccount) => boolean, route: Home])[] = [
  [(coin) => isNamed(coin, 'BTC', 'MultiSigBTC'), 'TokenHomePage_BTC'],
  [(coin) => isNamed(coin, 'OKU'), 'TokenHomePage_OKU'],
  [({ BelongToChain }) => BelongToChain === BlockchainDef.CHAIN_NAME.Monero, 'TokenHomePage_XMR'],
  [({ BelongToChain }) => BelongToChain === BlockchainDef.CHAIN_NAME.Ripple, 'TokenHomePage_XRP'],
  [
    (coin, wallet) => AppConfig.isSupportUSDT2YCoinMapping && isHD(wallet) && canExchange(coin, 'YCoin'),
    'TokenHomePage_USDTMapping',
  ],
  [({ BelongToChain }) => BelongToChain === BlockchainDef.CHAIN_NAME.Tron, 'TokenHomePage_TRX'],
  [(coin, wallet) => AppConfig.isSupportMultisigETH && isHD(wallet) && isNamed(coin, 'ETH'), 'TokenHomePage_ETH'],
  [
    (coin, wallet) => AppConfig.isSupportMultisigETHTestnet && isHD(wallet) && isNamed(coin, 'ETH_Test'),
    'TokenHomePage_ETH',
  ],
  [
    (coin, wallet) => AppConfig.isSupportStakeAPE && (isHD(wallet) || wallet.WalletType === 'OB') && isAPE(coin),
    'TokenHomePage_erc20APE',
  ],
  [
    (coin, wallet) => AppConfig.isSupportKEPMapping && isHD(wallet) && canExchange(coin, 'RUDA'),
    'TokenHomePage_RUDAMapping',
  ],
  [
    (coin, wallet) => AppConfig.isSupportUSDT2ZAZAMapping && isHD(wallet) && canExchange(coin, 'ZAZA'),
    'TokenHomePage_USDTMapping',
  ],
  [
    (coin, wallet) => AppConfig.isSupportZAZA2USDTMapping && isHD(wallet) && canExchange(coin, 'USDT'),
    'TokenHomePage_ZAZA2USDT',
  ],
  [({ BelongToChain }) => AppConfig.isSupportChainUR(BelongToChain), 'TokenHomePage_ETH'],
]

/** The home screen of a coin. */
export function coinRoute(wallet: WalletAccount, coin: BlockChainCoin): Home {
  return homes.find(([fits]) => fits(coin, wallet))?.[1] ?? 'TokenHomePagePro'
}
