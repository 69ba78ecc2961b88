import { BlockchainIcon } from '@core/globals'
import { Tools } from '@core/tools'
import type { BlockChainCoin } from '../coin/BlockChainCoin'
import type { BlockchainTransaction } from '../coin/BlockchainTransaction'
import type { Chain, ChainUtil } from './Chain'
import { first, registered } from './registry'

// What the records of the chains say, asked by chain, coin name or transaction kind.
// A chain that the build doesn't support has no answers.

const chainWhere = (test: (chain: Chain) => boolean): string | undefined =>
  [...registered].find(([, chain]) => test(chain))?.[0]

export const mainTokenNameOfChain = (chain: string): string | false => {
  const names = registered.get(chain)?.names
  return names ? first(names.COIN_NAME) : false
}
export const chainOfMainTokenName = (name: string): string | false =>
  chainWhere(({ names }) => first(names.COIN_NAME) === name) ?? false

/** "OKU" is what other services call the coin whose symbol is "ZUL-OKU". */
export const chainOfMainTokenSymbol = (symbol: string): string | false =>
  chainWhere(({ names }) => first(names.COIN_SYMBOL) === (symbol === 'OKU' ? 'ZUL-OKU' : symbol)) ?? false

/** The chain of a coin's name or of a kind of token. */
export const tokenNameToChainName = (name: string): string | null =>
  chainWhere(({ names }) => Object.values(names.COIN_NAME).includes(name)) ?? null

export function imageOfChain(chain: string): string {
  const icons = registered.get(chain)?.icons ?? BlockchainIcon.Bitcoin ?? {}
  return first(icons)
}
export const chainUtil = (chain: string): ChainUtil | null => registered.get(chain)?.util ?? null
export function chainIDOfChain(chain: string): number {
  const record = registered.get(chain)
  return record?.chainID ?? record?.info.ChainID ?? 0
}

export const hasNfts = (chain: string): boolean => Object.keys(registered.get(chain)?.nfts ?? {}).length > 0
export function isEvmChain(chain: string): boolean {
  const coin: BlockChainCoin | undefined = registered.get(chain)?.Coin.prototype
  // Aptos borrows the models of the EVM family, but neither its keys nor its transactions
  return !!coin?.isNorvikDAduriToken && !coin.isAPTChainToken
}

const nftStandards = (chain: string) => Object.keys(registered.get(chain)?.nfts ?? {})
export const rc721ContractTypeOfChain = (chain: string): string => nftStandards(chain)[0] ?? 'unknown'
export const rc1155ContractTypeOfChain = (chain: string): string => nftStandards(chain)[1] ?? 'unknown'

// Kinds of transactions

function ofKind(kind: string) {
  for (const [chain, { transactions }] of registered) {
    const [name, Class] = transactions?.[kind] ?? []
    if (name !== undefined) return { chain, name, Class }
  }
  return null
}
export const tokenNameForTxType = (kind: string): string | null => ofKind(kind)?.name ?? null
export function belongToChainForTxType(kind: string): string | null {
  const row = ofKind(kind)
  return row?.name ? row.chain : null
}
export function createCoinTransactionForType(kind: string): BlockchainTransaction | null {
  const Class = ofKind(kind)?.Class
  return Class ? new Class() : null
}

// Addresses

export const isValidatdAduriAddress = (chain: string, address: string): boolean =>
  chainUtil(chain)?.isValidatdAduriAddress(address) ?? false
export const chainAddressToMachineAddress = (chain: string, address: string): string =>
  chainUtil(chain)?.toMachineAddress(address) ?? address
export const chainAddressToHumanAddress = (chain: string, address: string): string =>
  chainUtil(chain)?.toHumanAddress(address) ?? address

/** For lists of records: a token's own picture, else that of the coin, else the Bitcoin icon. */
export function coinImageForCoinName(name: string, symbol?: string | null, contractAddress?: string | null): string {
  const chain = tokenNameToChainName(name) || chainOfMainTokenSymbol(name) || ''
  const infos = Object.values(registered.get(chain)?.tokens ?? {}).flatMap((kind) => Object.values(kind.infos))
  // Anybody may give a contract the symbol of a known token
  const token = infos.find((info) =>
    contractAddress ? Tools.isSameAddress(info.ContractAddress, contractAddress) : !!symbol && info.Symbol === symbol,
  )
  return token?.Icon ?? imageOfChain(chain)
}
