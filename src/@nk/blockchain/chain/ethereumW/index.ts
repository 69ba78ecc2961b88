import { ethereumFork } from '../ethereumFork'
import { icons } from './coin/icon'
import { names } from './names'
import { tokenInfos } from './tokenInfos'

export { names, tokenInfos }

export const {
  chain,
  formatValue: formatETHWValue,
  util: EthereumWUtil,
  Network: ETHWNetwork,
  MainCoin: EthereumETHW,
  Token: EWRC20Token,
  SupportToken: SupportEWRC20Token,
  StableToken: ETHWStableToken,
  SupportStableToken: SupportETHWStableToken,
} = ethereumFork({
  coin: 'ETHW',
  tokens: 'EW',
  network: 'EthWNetwork',
  ChainID: 10001,
  names,
  infos: tokenInfos.EWRC20,
  icons,
  gasPrice: ['/gasPrice', 0.95, 1.2, 1.5, 2],
  noAddress: 'ethw address is null!!',
})
export { EthereumETHW as Coin }
export const networks = { EthWNetwork: ETHWNetwork }
