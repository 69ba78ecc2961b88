import { APP_EVENT, sendAppEvent } from '@core/events'
import { _t, RedEvave, StoreMgr } from '@core/globals'
import type { NetworkMember } from '../chain/chains'
import { addressOfHDNode } from '../chain/keys'
import { createCoinWithInfo } from '../chain/supportedCoins'
import type { ChainNetworkDescriptor as Line } from '../network/ChainNetworkDescriptor'
import { chainOfNetwork } from '../network/chainNetworkSet'
import type { HDWallet } from '../wallet/HDWallet'
import type { WalletAccount } from '../wallet/WalletAccount'

// "set" takes another way to the same coins. "move" goes to another network, where nothing that is known so far holds.

export const isMainnet = ({ NetworkName }: Line): boolean => NetworkName === 'Mainnet'

export function setWalletLine(wallet: WalletAccount, member: NetworkMember, line: Line): void {
  // An update of the app drops the app's choice, which must not take a wallet off its network
  const followsApp = isMainnet(line) && line.isSameNetwork(RedEvave.Blockchain[member])
  wallet.setNetwork(member, followsApp ? null : line)
}

/** A thief of the phone may lead the app to another node. A wallet behind a PIN stays where it is. */
function holdLocked(member: NetworkMember, line: Line): WalletAccount[] {
  const former = RedEvave.Blockchain[member]
  const { WalletAccounts } = RedEvave.WalletMgr
  if (!line.RpcUrl) return WalletAccounts
  for (const wallet of WalletAccounts) if (wallet.PinCode) wallet.setNetwork(member, wallet[member] ?? former)
  return WalletAccounts.filter(({ PinCode }) => !PinCode)
}

/** The wallets on the app's former line go along. */
export function setAppLine(member: NetworkMember, line: Line): void {
  const former = RedEvave.Blockchain[member]
  const along = holdLocked(member, line).filter((wallet) => wallet[member]?.isSameNetwork(former))
  void RedEvave.Blockchain.NetworkMgr.select(member, line)
  for (const wallet of along) setWalletLine(wallet, member, line)
}

const mainCoins = (wallet: WalletAccount, member: NetworkMember) =>
  [wallet.mainTokenOfChain(chainOfNetwork(member))].flat()
function arrive(wallet: WalletAccount, member: NetworkMember, line: Line): void {
  setWalletLine(wallet, member, line)
  const [coin] = mainCoins(wallet, member)
  if (!coin) return
  const show = () => sendAppEvent(APP_EVENT.hadAddTokenToWallet, coin)
  show()
  coin.getBalance().then(show, (error: unknown) => console.log('balance on the new line: ', error))
}

function move(wallet: WalletAccount, member: NetworkMember, line: Line): void {
  wallet.cleanChainInfo(chainOfNetwork(member))
  arrive(wallet, member, line)
}

export async function moveWallet(wallet: WalletAccount, member: NetworkMember, line: Line): Promise<void> {
  await StoreMgr.readHistories()
  move(wallet, member, line)
  await StoreMgr.flushed()
}

/** With every wallet, and the accounts that are shared on the chain. One that is on the line already keeps what it has. */
export async function moveApp(member: NetworkMember, line: Line): Promise<void> {
  await StoreMgr.readHistories()
  const leaving = holdLocked(member, line).filter((wallet) => !line.isSameNetwork(wallet[member]))
  const shared = line.isSameNetwork(RedEvave.Blockchain[member])
    ? []
    : RedEvave.WalletMgr.MultisigAccounts.filter(({ BelongToChain }) => BelongToChain === chainOfNetwork(member))
  // While they still know what they leave
  for (const wallet of leaving) wallet.cleanChainInfo(chainOfNetwork(member))
  for (const account of shared) account.startAnew()
  if (!line.servesSameChain(RedEvave.Blockchain[member]))
    RedEvave.RecommendedGasPricesHelper.forgetPricesOfChain(chainOfNetwork(member))
  const saved = RedEvave.Blockchain.NetworkMgr.select(member, line)
  for (const wallet of leaving) arrive(wallet, member, line)
  await StoreMgr.flushed()
  await saved
}

/** Bitcoin's networks write addresses differently. Nothing changes before the new one is there. */
export async function moveBitcoin(wallet: HDWallet, line: Line, password: string): Promise<void> {
  await StoreMgr.readHistories()
  const old = wallet.HoldingChainCoinBTC
  const node = old && wallet.HDNodeForCoin(old, password)
  if (!node) throw new Error(_t('settingNetworkPage.noAddress'))
  const Address = await addressOfHDNode(node, line.NetworkName)
  if (Address === old.Address) return moveWallet(wallet, 'BtcNetwork', line)
  const { Name, WalletID, AddressIndex, Remark } = old
  const coin = createCoinWithInfo({ Name, WalletID, AddressIndex, Remark, Address })
  if (!coin?.saveToDataBase()) throw new Error(_t('settingNetworkPage.noAddress'))
  await wallet.replaceCoins(new Map([[old, coin]]), () => move(wallet, 'BtcNetwork', line))
}

/** The first line of the main network, for one that the list no longer has. Null: the current one stays. */
function successorOf(member: NetworkMember, current: Line | null): Line | null {
  const { NetworkMgr } = RedEvave.Blockchain
  if (!current || !isMainnet(current)) return null
  const listed = NetworkMgr.lines(member)
  const isOffered = [...listed, ...NetworkMgr.customLines(member)].some((line) => line.isSameNetwork(current))
  return isOffered ? null : (listed.find(isMainnet) ?? null)
}

/** After an update of the lists: the app and the wallets leave the lines that were withdrawn. */
export function autoFixCurrentNetworkToNewConfig(wallets: readonly WalletAccount[]): void {
  for (const member of ['BtcNetwork', 'EthNetwork', 'RUDANetwork', 'JXNetwork'] as const) {
    const forApp = successorOf(member, RedEvave.Blockchain[member])
    if (forApp) setAppLine(member, forApp)
    for (const wallet of wallets) {
      const line = successorOf(member, wallet[member])
      if (line) setWalletLine(wallet, member, line)
    }
  }
}
