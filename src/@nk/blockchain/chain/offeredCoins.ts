import { Tools } from '@core/tools'
import type { BlockChainCoin } from '../coin/BlockChainCoin'
import type { WalletAccount } from '../wallet/WalletAccount'
import type { Chain, TokenInfo } from './Chain'
import { chains } from './chains'
import { registered } from './registry'
import {
  buildTokens,
  createCoinWithInfo,
  mainCoinsOfChain,
  type TokenIdentity,
  tokenKey,
  tokenKind,
  userTokens,
} from './supportedCoins'

// What a wallet is offered: the main coins of a chain, its tokens of the build, and those that the user added

/** A token that a wallet may hold. */
export interface SupportRecord extends Partial<TokenInfo> {
  readonly WalletID: string | null
  readonly Address: string | null
  /** Added by the user, who may remove it again. */
  readonly CouldDelete?: true
}

/** Equal also where a chain may list the same contract under another standard. */
const listedKey = ({ oneKindPerContract }: Chain, token: TokenIdentity) =>
  oneKindPerContract ? Tools.removeHexHeader(token.ContractAddress ?? '').toLowerCase() : tokenKey(token)

/** The same token, or on some chains the same contract under another standard. */
export function isListedAs(a: BlockChainCoin, b: BlockChainCoin): boolean {
  const key = a.BelongToChain === b.BelongToChain && listedKey(a.chain, a)
  return !!key && key === listedKey(b.chain, b)
}

/** Tokens of a standard that a wallet may hold: the build's, then those that the user added on the wallet's network. */
export const supportTokenInfo = (
  standard: string,
  wallet: WalletAccount | null = null,
  address: string | null = null,
): SupportRecord[] => [...supportedTokens(standard, wallet, address)]

/** One by one: a list that shows the first few of thousands needs no more. */
function* supportedTokens(
  standard: string,
  wallet: WalletAccount | null,
  Address: string | null,
): Generator<SupportRecord, undefined> {
  const kind = tokenKind(standard)
  if (!kind) return
  const owner = { WalletID: wallet?.WalletID ?? null, Address }
  for (const info of buildTokens(kind)) yield { ...info, ...owner }
  const network = wallet?.[kind.network]?.NetworkName ?? 'Mainnet'
  const { chain: BelongToChain } = kind
  for (const info of userTokens(kind))
    if (info.Network === network) yield { ...info, BelongToChain, Contract: standard, ...owner, CouldDelete: true }
}

/** What a wallet may hold on a chain, main coin first, up to so many. Tokens that the user added may be removed. */
export function coinsOfChain(chain: string, wallet: WalletAccount, most = Infinity): BlockChainCoin[] {
  const held = [wallet.mainTokenOfChain(chain)].flat()
  const Address = held[0]?.Address ?? null
  const list = mainCoinsOfChain(chain, { WalletID: wallet.WalletID, AddressIndex: 0, Address })
  for (const coin of list) {
    const own = held.find((one) => one && Reflect.get(one, 'KeyType') === Reflect.get(coin, 'KeyType'))
    coin.Address = own?.Address ?? null
  }
  const record = registered.get(chain)
  const listed = new Set<string | null>()
  for (const standard of Object.keys(record?.tokens ?? {}))
    for (const info of supportedTokens(standard, wallet, Address)) {
      if (list.length >= most) break
      const key = listedKey(record!, info)
      const token = listed.has(key) ? null : createCoinWithInfo({ ...info })
      if (!token) continue
      listed.add(key)
      list.push(info.CouldDelete ? Object.assign(token, { CouldDelete: true }) : token)
    }
  return chain === chains.Bitcoin.name ? [...list, ...wallet.HoldingChainCoinMultiSigBtc] : list
}
