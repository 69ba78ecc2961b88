import { Tools } from '@core/tools'
import { partsOfList } from '@store/keyLists'
import { kindNameOfCoin } from '../chain/supportedCoins'
import type { BlockChainCoin } from '../coin/BlockChainCoin'

/** An entry of a wallet's key list: the kind of a coin and the key of its record. */
export interface CoinKey {
  readonly coin: string | null
  readonly key: string | null
  /** Of coins that have one: without it the address alone would not tell how to sign. */
  readonly KeyType?: unknown
}

export const keyOfCoin = (coin: BlockChainCoin): CoinKey => ({ coin: kindNameOfCoin(coin), key: coin.DBKey })

export function readCoinKeys(text: unknown): readonly CoinKey[] {
  const keys = typeof text === 'string' ? Tools.JSONParse<CoinKey[]>(text) : null
  return Array.isArray(keys) ? keys : []
}

/** A long list is kept in parts. Where one of them is empty, the others still count. */
export function readCoinKeyParts(kept: string, readPart: (part: number) => string): readonly CoinKey[] {
  const texts = [kept.slice(kept.indexOf('['), -1)]
  for (let part = partsOfList(kept); part > 0; part--) texts.push(readPart(part))
  if (!texts.includes('')) return readCoinKeys(`${texts.join()}]`)
  const entries = Array.from(texts.join().matchAll(/{[^{}]*}/g), ([entry]) => Tools.JSONParse<CoinKey>(entry))
  return entries.filter((entry) => entry !== null)
}
