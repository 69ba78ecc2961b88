import { _t } from '@core/globals'
import { Tools } from '@core/tools'
import type { URRequest } from '@coldwallet/ur/offlineWallet'
import { tokenOfBuild } from '@nk/blockchain/chain/supportedCoins'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import { formatAmount, shortAddress } from '../../ui/figures'

/** Calls of `approve`, `increaseAllowance`, `increaseApproval` and `setApprovalForAll`: thieves need no more than one. */
const ALLOWANCE = /^0x(?:095ea7b3|39509351|d73dd623|a22cb465)[\da-f]{24}([\da-f]{40})([\da-f]{64})/i
/** Of its text. Older contracts take zeros for what is missing. */
const LENGTH = 138
/** Nobody has as much of any token. */
const ALL = 2n ** 128n

export interface Allowance {
  readonly spender: string
  /** As "all USDT". */
  readonly what: string
}

/** What somebody else may take once the request is signed. */
export function allowanceIn({ TxData, ToAddress }: URRequest, wallet: WalletAccount): Allowance | null {
  const [, spender, digits] = ALLOWANCE.exec((TxData ?? '').padEnd(LENGTH, '0')) ?? []
  const amount = BigInt(`0x0${digits ?? ''}`)
  if (!spender || amount === 0n) return null // it takes one back
  const held = wallet.HoldingChainCoin.find((coin) => Tools.isSameAddress(coin.ContractAddress, ToAddress))
  const token = tokenOfBuild({ Contract: 'ERC20', ContractAddress: ToAddress }) ?? held
  const symbol = token?.Symbol ?? shortAddress(ToAddress)
  const isAll = amount >= ALL || !token
  const what = isAll
    ? _t('qrURPage.allOf').replace('{}', () => symbol)
    : formatAmount(Tools.miniToDefaultDecimal(String(amount), Number(token.Decimal)), symbol)
  return { spender: `0x${spender}`, what }
}
