import { ethereumFork } from '../ethereumFork'
import { icons } from './coin/icon'
import { names } from './names'
import { tokenInfos } from './tokenInfos'

export { names, tokenInfos }

export const {
  chain,
  formatValue: formatETFValue,
  util: EthereumFairUtil,
  Network: ETFNetwork,
  MainCoin: EthereumETF,
  Token: ETFRC20Token,
  SupportToken: SupportETFRC20Token,
  StableToken: ETFStableToken,
  SupportStableToken: SupportETFStableToken,
} = ethereumFork({
  coin: 'ETF',
  tokens: 'ETF',
  network: 'EtfNetwork',
  ChainID: 513100,
  names,
  infos: tokenInfos.ETFRC20,
  icons,
  gasPrice: ['/gasPrice', 0.95, 1.2, 2, 4],
  noAddress: 'ETF address is null!!',
})
export { EthereumETF as Coin }
export const networks = { EtfNetwork: ETFNetwork }
