import { AppConfig } from '@core/globals'
import { type ChainKey, chains } from '@nk/blockchain/chain/chains'
import { coinsOfChain } from '@nk/blockchain/chain/offeredCoins'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'

/** The place of each chain on the coin page. */
const places: Readonly<Record<ChainKey, number>> = {
  Bitcoin: 1,
  Ethereum: 2,
  EthereumPoW: 3,
  EthereumFair: 4,
  VEZavov: 5,
  DARUViduv: 6,
  YChain: 7,
  DOVUruv: 8,
  BitcoinCash: 9,
  BitcoinCashA: 10,
  Litecoin: 11,
  BitcoinSV: 12,
  Ripple: 13,
  NameCoin: 14,
  Monero: 15,
  Tron: 16,
  Polkadot: 17,
  Binance: 18,
  Dogecoin: 19,
  Zcash: 20,
  BinanceBSC: 21,
  HecoChain: 22,
  Solana: 23,
  AptosChain: 24,
  Ethereum_Test: 25,
  SelvoraChain: 26,
  SelvoraChain_Test: 27,
  Polygon: 28,
}

export type ListedCoin = BlockChainCoin & {
  /** A token that the user added to the catalogue. */
  readonly CouldDelete?: boolean
}
export interface Section {
  /** The chain's name. */
  readonly key: string
  readonly data: readonly ListedCoin[]
}

/** Whether the wallet's page lists the chain. A multisig account lives on one. */
export const listsChain = (wallet: WalletAccount, chain: string): boolean =>
  AppConfig.isSupportChain(chain) && (!wallet.isMultisigAccount || Reflect.get(wallet, 'BelongToChain') === chain)

/** What the wallet can hold, by chain, up to so many coins. */
export function coinListOfWallet(wallet: WalletAccount, most = Infinity): Section[] {
  const keys = (Object.keys(places) as ChainKey[]).toSorted((a, b) => places[a] - places[b])
  let left = most
  return keys.flatMap((key) => {
    const { name: chain } = chains[key]
    const data = left > 0 && listsChain(wallet, chain) ? coinsOf(chain, wallet, left) : []
    left -= data.length
    return data.length > 0 ? { key: chain, data } : []
  })
}

function coinsOf(chain: string, wallet: WalletAccount, most: number): BlockChainCoin[] {
  const coins = coinsOfChain(chain, wallet, most)
  if (wallet.WalletType !== 'OB' || chain !== chains.DOVUruv.name) return coins
  // An observed address doesn't tell its key type: one row serves all
  return [...wallet.HoldingChainCoinOKU, ...coins].slice(0, 1)
}

/** A main coin that isn't held has no address, so the name counts too. */
export const keyOfListed = (coin: BlockChainCoin): string =>
  [
    coin.Contract ?? coin.ShowName,
    coin.ContractAddress ?? coin.PropertyID ?? coin.InscriptionId ?? (coin.isGasToken ? '' : coin.Address),
  ].join('-')

const ids = ['Contract', 'ContractAddress', 'PropertyID', 'InscriptionId'] as const
const idOf = ({ ContractAddress, PropertyID, InscriptionId }: BlockChainCoin) =>
  ContractAddress || PropertyID || InscriptionId || null

type Find = (coin: BlockChainCoin) => BlockChainCoin | undefined
/** By the wallet's list, which each change replaces. */
const finds = new WeakMap<readonly BlockChainCoin[], Find>()

/** Gives the wallet's own coin for a listed one. A main coin counts whatever its address. */
export function heldCoins({ HoldingChainCoin: held }: WalletAccount): Find {
  const known = finds.get(held)
  if (known) return known
  // Few have the same id, but for the main coins, which have none
  const byId = new Map<unknown, BlockChainCoin[]>()
  for (const coin of held) {
    const alike = byId.get(idOf(coin))
    if (alike) alike.push(coin)
    else byId.set(idOf(coin), [coin])
  }
  const find: Find = (coin) => {
    const alike = byId.get(idOf(coin))
    if (coin.Contract) return alike?.find((own) => ids.every((id) => own[id] === coin[id]))
    return alike?.find((own) => (coin.isGasToken ? own.isGasToken && own.isSameCoinType(coin) : own === coin))
  }
  finds.set(held, find)
  return find
}
