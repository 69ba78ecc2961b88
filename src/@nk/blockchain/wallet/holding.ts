import { RedEvave } from '@core/globals'
import { Tools } from '@core/tools'
import { NotReadYet } from '@store/recordManager'
import { chains } from '../chain/chains'
import { registered } from '../chain/registry'
import { isSameToken, type TokenIdentity } from '../chain/supportedCoins'
import type { BlockChainCoin, OpenEnd } from '../coin/BlockChainCoin'
import { isNamed } from '../coin/blockchainCoinTools'

// What counts as held when a coin joins a wallet, what leaves with one, and what still hangs on it

type Coin = BlockChainCoin & TokenIdentity

/** A token is held once in a wallet, whatever address holds it; those of accounts with several keys once for each. */
export function isHeldAs(coin: Coin, held: Coin): boolean {
  if (coin.isGasToken) return held.isGasToken && held.Name === coin.Name && sameOwner(held, coin)
  if (!isSameToken(held, coin)) return false
  return !coin.isMultiKeyTRC20 || sameOwner(held, coin)
}
const sameOwner = (a: Coin, b: Coin) => Tools.isSameAddress(a.Address, b.Address)

/** With the main coin go the chain's tokens, which can't move without it; on Bitcoin and with a multi-key account those of the same address. */
export function leavesWith(coin: Coin, held: readonly Coin[]): Coin[] {
  if (coin.Contract) {
    const token = held.find((other) => isSameToken(other, coin) && sameOwner(other, coin))
    return token ? [token] : []
  }
  const main = held.find(({ Name, Address, Contract }) => !Contract && Name === coin.Name && Address === coin.Address)
  if (!main) return []
  const hasTokens = coin.isGasToken && !!registered.get(coin.BelongToChain)?.tokens
  if (!hasTokens) return [main, ...held.filter((other) => other.isMultiKeyTRC20 && other.Address === main.Address)]
  if (coin.BelongToChain !== chains.Bitcoin.name) return ofChain(held, coin.BelongToChain)
  return held.filter(
    (other) => other === main || (!!other.Contract && isBitcoinToken(other) && other.Address === coin.Address),
  )
}
const isBitcoinToken = ({ BelongToChain }: Coin) => BelongToChain === chains.Bitcoin.name

/** No account of several keys on TRON: one that somebody adds to a code could stand at the wallet's own address. */
export const isInBackup = (coin: BlockChainCoin): boolean => coin.isGasToken || isNamed(coin, 'MultiSigBTC')

/** By kind, the coins on which something hangs. The histories must have been read. */
export type Hanging = ReadonlyMap<OpenEnd, readonly BlockChainCoin[]>

/** Null where the phone can't read its records. */
function readable<T>(read: () => T): T | null {
  try {
    return read()
  } catch (error) {
    if (error instanceof NotReadYet) return null
    throw error
  }
}

/** Asked before coins are taken away: the caller refuses, keeps or names what hangs on them. */
export function hangingOn(coins: readonly BlockChainCoin[]): Map<OpenEnd, BlockChainCoin[]> {
  const hanging = new Map<OpenEnd, BlockChainCoin[]>()
  const wallets = new Set(coins.flatMap(({ BelongToWallet }) => BelongToWallet ?? []))
  const claims = readable(() => [...wallets].flatMap((one) => RedEvave.AppT2TDExchangeMgr?.knownClaims(one) ?? []))
  if (!claims) hanging.set('unread', [])
  const claimed = new Set(claims?.flatMap(({ ClaimToken }) => ClaimToken ?? []))
  // One whose token is switched off hangs on the coin that pays for it
  const off = [...claimed].filter((token) => !coins.includes(token) && token.GasToken && coins.includes(token.GasToken))
  if (off.length > 0) hanging.set('claim', off)
  for (const coin of coins) {
    const ends: OpenEnd[] = coin.isMultiKeyGasToken ? ['account'] : []
    ends.push(...(readable(() => coin.openEnds) ?? ['unread' as const]))
    if (claimed.has(coin)) ends.push('claim')
    if (accountsSignedBy(coin).length > 0) ends.push('partner')
    for (const end of ends) hanging.set(end, [...(hanging.get(end) ?? []), coin])
  }
  return hanging
}

/** The contract accounts for which the phone signs with the coin's key. They stay without it, but maybe nobody can pay from them. */
export const accountsSignedBy = ({ isGasToken, BelongToWallet, BelongToChain, Address }: BlockChainCoin) =>
  isGasToken && Address && BelongToWallet?.WalletType === 'HD'
    ? RedEvave.WalletMgr.allMultisigAccountsOfPartner({ BelongToChain, Address })
    : []

/** Of what leaves with the coin, and of the accounts whose partner signs with its key. */
export function hangingOnCoin(coin: Coin, held: readonly Coin[]): Hanging {
  const shared = coin.isGasToken ? ofChain(held, coin.BelongToChain).filter((other) => other.isMultiKeyGasToken) : []
  const hanging = hangingOn([...new Set([...leavesWith(coin, held), ...shared])])
  if (coin.isMultiKeyGasToken) hanging.delete('account') // itself
  return hanging
}

export const ofChain = <C extends BlockChainCoin>(coins: readonly C[], chain: string): C[] =>
  coins.filter(({ BelongToChain }) => BelongToChain === chain)

export interface CoinQuery {
  readonly Name?: string | null
  readonly Address?: string | null
  readonly Contract?: string | null
  readonly ContractAddress?: string | null
  readonly PropertyID?: number | null
  readonly InscriptionId?: string | null
  readonly TokenID?: string | null
}

/** Looks for what tells the kind of coin apart: a contract, an id, else the name. */
export function heldCoin(
  query: CoinQuery,
  coins: readonly BlockChainCoin[],
  nfts: readonly BlockChainCoin[],
): BlockChainCoin | null {
  const { Name, Address, Contract, ContractAddress, PropertyID, InscriptionId, TokenID } = query
  const owned = (list: readonly BlockChainCoin[], isIt: (coin: BlockChainCoin) => boolean) =>
    list.find((coin) => isIt(coin) && coin.isSameAddress(coin.Address, Address)) ?? null
  const isContract = (coin: BlockChainCoin) =>
    (!Contract || coin.Contract === Contract) && coin.isSameAddress(coin.ContractAddress, ContractAddress)
  if (ContractAddress && TokenID)
    return owned(nfts, (nft) => isContract(nft) && Tools.isSameNumber(nft.TokenID ?? '', TokenID))
  if (ContractAddress) return owned(coins, isContract)
  if (PropertyID) return owned(coins, (coin) => coin.PropertyID === PropertyID)
  if (InscriptionId) return owned(coins, (coin) => coin.InscriptionId === InscriptionId)
  return owned(coins, (coin) => !coin.Contract && coin.Name === Name)
}
