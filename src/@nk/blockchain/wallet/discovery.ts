import { AppSetting, RedEvave, StoreMgr } from '@core/globals'
import { pause, Tools } from '@core/tools'
import { onAppLine } from '../chain/evm/source'
import { isListedAs } from '../chain/offeredCoins'
import { createCoinWithInfo, type TokenIdentity, tokenKey, tokenOfBuild } from '../chain/supportedCoins'
import { registered } from '../chain/registry'
import type { BlockChainCoin } from '../coin/BlockChainCoin'
import { isSoundRow } from '../coin/soundRows'
import type { Source } from '../model'
import type { MultisigAccount } from '../multisig/multisigModule'
import type { WalletAccount } from './WalletAccount'

/**
 * The answer to the last search for a coin's tokens. It takes over from earlier searches, which may last for minutes.
 */
const newest = new WeakMap<BlockChainCoin, readonly object[]>()

/** Adds the tokens that an address of the wallet holds on a chain and that the app doesn't know yet. */
export async function findTokens(
  wallet: WalletAccount,
  chain: string,
  isWanted = () => true,
): Promise<BlockChainCoin[]> {
  const missing = registered.get(chain)?.findsTokens
  if (!missing) return []
  const coin = [wallet.mainTokenOfChain(chain)].flat()[0]
  if (!coin?.Address) throw new Error(missing.address)
  const address = coin.Address
  const client = wallet.networks.getNetworkOfChain(chain)?.Network
  if (!client?.getAllAttentionTokenList) throw new Error(missing.network)
  const isHere = coin.notePlace()
  const infos = await coin.ask<object[]>((callback) => client.getAllAttentionTokenList!(address, callback))
  newest.set(coin, infos)
  return addTokens(wallet, infos as Source[], address, () => newest.get(coin) === infos && isHere() && isWanted())
}

/**
 * Anybody can have a token join the list. What it is called must not be a notice that asks for money: no address fits into
 * the symbol, which the list shows in full, and none stands in the name.
 */
const CALLED = /^\S{0,20}\n(?!.*\w{26}).{0,60}$/
const isToken = (info: Source) =>
  isSoundRow(info) && (!!tokenOfBuild(info) || CALLED.test([info.Symbol, info.Name].join('\n')))

const KEY = 'JoinedTokens'
/** Which tokens each wallet has, or had until its user took them out: they must not come back. */
let joined: Promise<Set<string>> | undefined
async function readJoined(): Promise<Set<string>> {
  const text = await StoreMgr.AppAsyncStore.load({ key: KEY }).catch(() => null) // nothing stored
  return new Set(Tools.JSONParse<string[]>(text) ?? [])
}
function saveJoined(marks: ReadonlySet<string>): void {
  StoreMgr.AppAsyncStore.save({ key: KEY, data: JSON.stringify([...marks]) }).catch((error: unknown) =>
    console.log('joined tokens are not noted: ', error),
  )
}

async function addTokens(
  wallet: WalletAccount,
  infos: readonly Source[],
  Address: string,
  isHere: () => boolean,
): Promise<BlockChainCoin[]> {
  const { TokenInfoMgr } = RedEvave.Blockchain
  const { WalletID } = wallet
  const marks = await (joined ??= readJoined())
  const markOf = (token: TokenIdentity) => `${WalletID} ${tokenKey(token)}`
  /** Another wallet may have brought it into the phone's list, which keeps also those that the user has removed. */
  const isOut = (info: Source, hasKnown = TokenInfoMgr.hasKnown) =>
    hasKnown(info) && (marks.has(markOf(info)) || !TokenInfoMgr.checkoutLocalTokenInfo(info))
  const noted = marks.size
  for (const coin of wallet.HoldingChainCoin) if (coin.Contract) marks.add(markOf(coin))
  const { hasKnown } = TokenInfoMgr
  const unknown = infos.filter((info) => isToken(info) && !isOut(info, hasKnown))
  const added: BlockChainCoin[] = []
  for (const info of [...unknown.filter(tokenOfBuild), ...unknown]) {
    await pause() // strangers may have sent thousands: at once these would stop the screen
    if (!isHere()) break
    if (isOut(info)) continue // found a moment ago, maybe by another search
    const coin = createCoinWithInfo({ ...info, ...TokenInfoMgr.checkoutLocalTokenInfo(info), WalletID, Address })
    // Servers list a stable token of version 2 as a plain one
    if (coin && wallet.HoldingChainCoin.some((held) => held.Contract !== coin.Contract && isListedAs(coin, held)))
      continue
    if (coin && info.Decimal === undefined && !(await learnsDecimals(coin))) continue
    if (!isHere()) break
    TokenInfoMgr.checkAndAddSupportToken({ ...info, Decimal: coin?.Decimal, Origin: 'found' })
    marks.add(markOf(info))
    if (!coin || 'error' in wallet.insertCoinToWallet(coin)) continue
    added.push(coin)
    // Before the next one joins: the questions of a payment would else wait behind all of them
    await coin.getBalance().catch((error: unknown) => console.log('balance of a found token: ', error))
  }
  if (marks.size > noted) saveJoined(marks)
  return added
}
/** Without its decimals a token's balance would be any number. The next search tries again. */
const learnsDecimals = (coin: BlockChainCoin): Promise<boolean> =>
  coin.checkDecimals().then(
    () => true,
    (error: unknown) => (console.log('a found token is left out: ', error), false),
  )

/** Also what the user has taken out or deleted: a build may have no other way to it, and it may have got money since. */
export async function findAllAnew(): Promise<void> {
  const marks = await (joined ??= readJoined())
  marks.clear()
  saveJoined(marks)
  for (const { tokens = {} } of registered.values())
    for (const { user, version2 } of Object.values(tokens))
      for (const name of [user, version2?.user])
        if (name) StoreMgr[name].delete(StoreMgr[name].list().filter(({ Origin }) => Origin === 'removed'))
}

/** Whether tokens are looked for there after a refresh. */
export function isSearched(chain: string): boolean {
  const search = registered.get(chain)?.findsTokens
  return !!search && !search.onlyAsked
}
/** The user may switch the search off while it goes on. */
const isSwitchedOn = () => AppSetting.setting.AutoAddUnbindToken

/** Looks on all chains at once; calls back for each that has new tokens. */
export function addUnbindRC20Token(wallet: WalletAccount, callback: (coins: BlockChainCoin[]) => void): void {
  for (const chain of registered.keys())
    if (isSearched(chain))
      addFound(wallet, chain, callback).catch((error: unknown) => console.log(`findTokens ${chain} error: `, error))
}

async function addFound(wallet: WalletAccount, chain: string, callback: (coins: BlockChainCoin[]) => void) {
  const coins = await findTokens(wallet, chain, isSwitchedOn)
  if (coins.length > 0) callback(coins)
}

/**
 * The same for multisig accounts that name the wallet's main coins as partners. Those that were removed stay away, and those of
 * an observed wallet are somebody else's.
 */
export function addUnbindMultisigAccount(wallet: WalletAccount, callback: (accounts: MultisigAccount[]) => void): void {
  if (wallet.WalletType === 'OB') return
  for (const chain of registered.keys())
    bindAccounts(wallet, chain, callback).catch((error: unknown) =>
      console.log(`addUnbindMultisigAccount ${chain} error: `, error),
    )
}

async function bindAccounts(wallet: WalletAccount, chain: string, callback: (accounts: MultisigAccount[]) => void) {
  const coin = [wallet.mainTokenOfChain(chain)].flat()[0]
  const module = RedEvave.Blockchain.multisigModuleOfChain(chain)
  if (!coin?.Address || !module) return
  const isHere = coin.notePlace()
  const found = await onAppLine(chain, module.findAccountsOfPartner(coin.Address))
  if (!isHere() || !isSwitchedOn()) return
  const bound: MultisigAccount[] = []
  for (const info of found) bound.push(await module.addAccount(info))
  if (bound.length > 0) callback(bound)
}
