import { isFields } from '@core/fields'
import { BlockchainDef, RedEvave } from '@core/globals'
import { Tools } from '@core/tools'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import type { RelatedTokens } from '@nk/blockchain/wallet/walletTools'
import type { RelatedCoins } from '../requests'

// A site posts {action, actionID, data}, or `related_coins` in place of `data` where it asks for a wallet.
// The answer is {action, actionID, error, message, data}.

export const DeFiWebProtocol = {
  DEFI_Action_GetAddress: 'getAddress',
  DEFI_Action_ReSelectWallet: 'reSelectWallet',
  DEFI_Action_SignEthHash: 'signEthHash',
  DEFI_Action_SendBtcTx: 'sendBtcTx',
  DEFI_Action_ConfirmBtcTx: 'confirmBtcTx',
  DEFI_Action_SendUSDTOmniTx: 'sendUSDTOmniTx',
  DEFI_Action_ConfirmUSDTOmniTx: 'confirmUSDTOmniTx',
  DEFI_Action_SendUSDTTrc20Tx: 'sendUSDTTrc20Tx',
  DEFI_Action_ConfirmUSDTTrc20Tx: 'confirmUSDTTrc20Tx',
  DEFI_Action_SendYGoldTx: 'sendYGoldTx',
  DEFI_Action_ConfirmYGoldTx: 'confirmYGoldTx',
  DEFI_Action_SendYUSDTx: 'sendYUSDTx',
  DEFI_Action_ConfirmYUSDTx: 'confirmYUSDTx',
  DEFI_Message_TxConfirmed: 'txConfirmed',
} as const

/** All as the site gave it: unchecked. */
export type SiteMessage = Readonly<Record<'ActionType' | 'ActionID' | 'ActionData', unknown>>
export interface TaskResult {
  readonly error: boolean
  readonly message: string
  readonly data?: unknown
}

/** Null for a text that isn't JSON. */
export function parseReceiveMessage(text: string): SiteMessage | null {
  if (!Tools.isJsonString(text)) return null
  const { action, actionID, related_coins, data }: Record<string, unknown> = Object(JSON.parse(text))
  const { DEFI_Action_GetAddress, DEFI_Action_ReSelectWallet } = DeFiWebProtocol
  const asksForWallet = action === DEFI_Action_GetAddress || action === DEFI_Action_ReSelectWallet
  return { ActionType: action, ActionID: actionID, ActionData: asksForWallet ? related_coins : data }
}

export const serializeResultData = (action: unknown, actionID: unknown, { error, message, data = null }: TaskResult) =>
  JSON.stringify({ action, actionID, error, message, data })

const isTokenEntry = (entry: unknown) => isFields(entry) && ['undefined', 'string'].includes(typeof entry.cAddress)
export const isRelatedCoins = (value: unknown): value is RelatedCoins =>
  isFields(value) &&
  Object.values(value).every((tokens) => isFields(tokens) && Object.values(tokens).every(isTokenEntry))

// Sites name a chain by its coin, or by a longer code

const codes = [
  { coin: 'BTC', long: 'BTCChain', chain: 'Bitcoin' },
  { coin: 'ETH', long: 'ETHChain', chain: 'Ethereum' },
  { coin: 'RUDA', long: 'DARUViduv', chain: 'DARUViduv' },
  { coin: 'TRX', long: 'TronChain', chain: 'Tron' },
  { coin: 'YCoin', long: 'YChain', chain: 'YChain' },
  { coin: 'JXC', long: 'JXCChain', chain: null }, // its coin is shown, but no site is served on it
] as const
const rowOf = (code: unknown) => codes.find(({ coin, long }) => code === coin || code === long)

export function transProtocolToApp_Chain(code: unknown): string | null {
  const chain = rowOf(code)?.chain
  return chain ? BlockchainDef.CHAIN_NAME[chain] : null
}

export function walletHoldMainToken(wallet: WalletAccount, code: unknown): BlockChainCoin | null {
  const row = rowOf(code)
  return row ? (wallet[`HoldingChainCoin${row.coin}`] ?? null) : null
}

/** The wallet's coin or token for one entry of a site's map. A property id in text is not the same one in a number. */
export function walletHoldChainTokenOfRelated(
  wallet: WalletAccount,
  code: string,
  key: string,
  { pID, cAddress }: RelatedTokens[string] = {},
): BlockChainCoin | null {
  const chain = transProtocolToApp_Chain(code)
  const main = chain && walletHoldMainToken(wallet, code)
  if (!main) return null
  if (rowOf(key) === rowOf(code)) return main
  const isNamed = ({ PropertyID, ContractAddress }: BlockChainCoin) =>
    main.isBTCChainToken ? !!PropertyID && PropertyID === pID : main.isSameAddress(ContractAddress, cAddress)
  const tokens = wallet.HoldingChainCoin.filter(({ Contract, isMultiKeyTRC20 }) => Contract && !isMultiKeyTRC20)
  return tokens.find((token) => token.BelongToChain === chain && isNamed(token)) ?? null
}

/** A code of no chain asks for nothing, nor does an entry without a contract on a chain that has them. */
function servesChain(wallet: WalletAccount, code: string, tokens: RelatedTokens): boolean {
  if (!transProtocolToApp_Chain(code)) return true
  const main = walletHoldMainToken(wallet, code)
  if (!main) return false
  const asked = Object.entries(tokens).filter(([, { cAddress }]) => main.isBTCChainToken || cAddress)
  return asked.every(([key, entry]) => walletHoldChainTokenOfRelated(wallet, code, key, entry))
}

/** With a map only HD wallets stand in the lists: no other kind signs in a panel. */
export function selectValidWallets(
  related: RelatedCoins | null,
): Record<'wallets' | 'invalidWallets', WalletAccount[]> {
  const { WalletAccounts } = RedEvave.WalletMgr
  if (!related) return { wallets: [...WalletAccounts], invalidWallets: [] }
  const all = WalletAccounts.filter(({ WalletType }) => WalletType === BlockchainDef.WALLET_TYPE.HD)
  const wallets = all.filter((wallet) => Object.entries(related).every((entry) => servesChain(wallet, ...entry)))
  return { wallets, invalidWallets: all.filter((wallet) => !wallets.includes(wallet)) }
}

/** Coin → address, for those chains of the map whose coin the wallet holds; null when there is none. */
export function addressesFor(wallet: WalletAccount, related: RelatedCoins): Record<string, string> | null {
  const entries = Object.keys(related).flatMap((code) => {
    const row = rowOf(code)
    const coin = row?.chain && walletHoldMainToken(wallet, code)
    const address = coin && !coin.addressCaveat && (row?.coin === 'YCoin' ? coin.ShowAddress : coin.Address)
    return row && address ? [[row.coin, address] as const] : []
  })
  return entries.length > 0 ? Object.fromEntries(entries) : null
}
