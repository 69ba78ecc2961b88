import { fieldsOf, isFields, textOf } from '@core/fields'
import { createCoinWithInfo, defaultTokens, kindNameOfCoin, mainCoinsOfChain } from '../chain/supportedCoins'
import type { BlockChainCoin } from '../coin/BlockChainCoin'
import { isMultiSigBTC } from '../coin/kinds'
import type { Source } from '../model'
import { isInBackup } from './holding'
import type { WalletAccount } from './WalletAccount'

// A backup code has been through clipboards, notes and mails, and only the words in it are sealed

/** Of the same kind as what an export writes there. */
const fits = (value: unknown, own: unknown): boolean =>
  own === null || own === undefined
    ? typeof value !== 'object'
    : typeof value === typeof own && Array.isArray(value) === Array.isArray(own)

/** The fields that an export writes. Any other one of a record could lead to what belongs to another wallet. */
function exportedFields(given: Source, written: object): Source {
  const names = Object.entries(written).filter(([name, own]) => Object.hasOwn(given, name) && fits(given[name], own))
  return Object.fromEntries(names.map(([name]) => [name, given[name]]))
}

const keyTypeOf = (coin: BlockChainCoin): unknown => Reflect.get(coin, 'KeyType')

/** Null for what no export writes, and for a coin that the build lacks. */
function coinFromBackup(entry: unknown, WalletID: string): BlockChainCoin | null {
  if (!isFields(entry) || typeof entry.Key !== 'string') return null
  const blank = createCoinWithInfo({ Name: entry.Key, WalletID })
  if (!blank || !isInBackup(blank)) return null
  const { Balance, ...fields } = exportedFields(entry, blank.migrationInfo())
  // An export writes 0 also for what nobody has told yet
  const amount = /^[1-9]\d{0,79}$/.test(String(Balance)) ? { Balance } : {}
  // At another index, or of another key type, it would be a coin that the words alone don't bring back
  const { AddressIndex } = blank
  const coin = createCoinWithInfo({ ...fields, ...amount, AddressIndex, Name: entry.Key, WalletID })
  if (!coin || (isMultiSigBTC(coin) && !coin.isOfItsScript)) return null
  // Its tokens, and the coin itself after a restart, would have another address than the one that is to be checked
  if (coin.Address && coin.toMachineAddress(coin.Address) !== coin.Address) return null
  return mainCoinsOfChain(coin.BelongToChain, {}).some((one) => keyTypeOf(one) === keyTypeOf(coin)) ? coin : null
}

/** No token is in a backup code: the wallet gets those of a new one. A device or a card brings its own when it is bound again. */
function withTokens({ WalletType, WalletID }: WalletAccount, coins: readonly BlockChainCoin[]): BlockChainCoin[] {
  if (WalletType === 'Cold' || WalletType === 'DUD') return [...coins]
  return coins.flatMap((coin) => {
    const { BelongToChain: chain, AddressIndex, Address } = coin
    const isFirst = coin.isGasToken && coins.find(({ BelongToChain }) => BelongToChain === chain) === coin
    const tokens = isFirst && Address ? defaultTokens(chain, { WalletID, AddressIndex, Address }) : []
    return [coin, ...tokens.filter((token) => token.saveToDataBase())]
  })
}

/** Fills a new wallet. Its addresses stay unverified: somebody may have exchanged them in the code. */
export function fillFromBackup(wallet: WalletAccount, info: Source): void {
  wallet.initWithSourceData(exportedFields(info, { Remarks: null, ...wallet.migrationInfo() }))
  if (!Array.isArray(info.TokenInfoList)) return
  const coins = info.TokenInfoList.flatMap((entry: unknown) => {
    const coin = coinFromBackup(entry, wallet.WalletID)
    return coin?.saveToDataBase() ? coin : []
  })
  wallet.HoldingChainCoin = withTokens(wallet, coins)
  wallet.Unverified = wallet.HoldingChainCoin.flatMap(({ Address }) => Address ?? [])
}

/** The coins of a backup that the wallet didn't get, by their names. Several may have the same one. */
export function missingCoins({ Name, HoldingChainCoin }: WalletAccount, { TokenInfoList }: Source): string[] {
  const held = HoldingChainCoin.map(kindNameOfCoin)
  const listed = Array.isArray(TokenInfoList) ? TokenInfoList.map((entry) => textOf(fieldsOf(entry).Key)) : []
  const missing = listed.filter((key) => {
    const index = held.indexOf(key)
    if (index >= 0) held.splice(index, 1)
    return index < 0
  })
  return missing.map((key) => `${Name}: ${key || '?'}`)
}
