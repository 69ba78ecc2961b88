import { utf8ToBytes } from '@noble/hashes/utils.js'
import { type baseAppConfig, present, type TokenList } from '@app/okuwallet/baseAppConfig'
import { BlockchainDef } from '@core/globals'
import { Tools } from '@core/tools'
import type { CoinInfo, TokenInfo } from '@nk/blockchain/chain/Chain'
import { stableToken } from '@nk/blockchain/chain/tokenTable'

/** As the local servers place them: the symbol's bytes, zeros, and a last digit. */
const standIn = (symbol: string, last = '0') => `0x${Tools.buf2hex(utf8ToBytes(symbol)).padEnd(39, '0')}${last}`

/** A token that no table of its chain knows. */
function local(
  coin: CoinInfo | undefined,
  Contract: string,
  own: Pick<TokenInfo, 'Name' | 'Symbol'> & Partial<TokenInfo>,
) {
  if (!coin) return undefined
  const { BelongToChain, Icon, ChainID = 0 } = coin
  return { BelongToChain, Icon, ChainID, Contract, Network: 'Mainnet', Decimal: 18, ...own }
}
const dollar = { Name: 'Local Dollar', Symbol: 'LUSD', ...stableToken(standIn('LUSD'), standIn('LUSD', '1')) }
const dollarV2 = { Name: 'Local Dollar 2', Symbol: 'LUSD2', Version: 2, Decimal: 6, ContractAddress: standIn('LUSD2') }
const jxToken = { Name: 'JX Test Token', Symbol: 'JXT', ContractAddress: standIn('JXT').replace('0x', '0x4a5843') }

type Offer = (chains: typeof BlockchainDef) => (TokenInfo | undefined)[]
const lists: Partial<Record<TokenList, Offer>> = {
  supportBRC20TokenInfoList: ({ TOKEN_INFO }) => [TOKEN_INFO.BRC20?.USDT],
  supportKRC20TokenInfoList: ({ TOKEN_INFO }) => [TOKEN_INFO.KRC20?.ZORG],
  supportJXRC20TokenInfoList: ({ COIN_INFO }) => [local(COIN_INFO.JXC, 'JXRC20', jxToken)],
  supportYRC20TokenInfoList: ({ TOKEN_INFO }) => [TOKEN_INFO.YRC20?.TestYRC20],
  supportHRC20TokenInfoList: ({ TOKEN_INFO }) => [TOKEN_INFO.HRC20?.USDT],
  supportVRC20TokenInfoList: ({ TOKEN_INFO }) => [TOKEN_INFO.VRC20?.USDT],
  supportVRC20TokenTestInfoList: ({ TOKEN_INFO }) => [TOKEN_INFO.VRC20_Test?.TestToken],
  supportEWRC20TokenInfoList: ({ TOKEN_INFO }) => [TOKEN_INFO.EWRC20?.USDT],
  supportETFRC20TokenInfoList: ({ TOKEN_INFO }) => [TOKEN_INFO.ETFRC20?.USDT],

  supportRUDAStableTokenInfoList: ({ TOKEN_INFO }) => [TOKEN_INFO.KEPXST?.ZAZA],
  supportJXStableTokenInfoList: ({ TOKEN_INFO }) => [TOKEN_INFO.JXST?.JXDT],
  supportYChainStableTokenInfoList: ({ TOKEN_INFO }) => [TOKEN_INFO.YCST?.YGOLD, TOKEN_INFO.YCST?.YUSD],
  supportTAVStableTokenInfoList: ({ COIN_INFO }) => [local(COIN_INFO.TAV, 'TAVStableToken', dollar)],
  supportTAVStableTokenTestInfoList: ({ COIN_INFO }) => [local(COIN_INFO.TAVTest, 'TAVStableToken Test', dollar)],
  supportETHWStableTokenInfoList: ({ COIN_INFO }) => [local(COIN_INFO.ETHW, 'ETHWStableToken', dollar)],
  supportETFStableTokenInfoList: ({ COIN_INFO }) => [local(COIN_INFO.ETF, 'ETFStableToken', dollar)],
  supportETHStableTokenTestInfoList: ({ COIN_INFO }) =>
    [dollar, dollarV2].map((token) => local(COIN_INFO.ETHTest, 'ETHStableToken Test', token)),
}

/** Has a build offer the tokens that the faucets of the further EVM chains hand out. */
export function offerEvmTokens({ prototype }: { readonly prototype: baseAppConfig }): void {
  for (const [list, offer] of Object.entries(lists))
    Object.defineProperty(prototype, list, { get: () => present(offer(BlockchainDef)) })
}
