import { _t } from '@core/globals'
import { Tools } from '@core/tools'
import { NorvikDAduriToken } from '@nk/blockchain/chain/evm/token'
import { registered } from '@nk/blockchain/chain/registry'
import { tokenOfBuild } from '@nk/blockchain/chain/supportedCoins'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import { isContractToken } from '@nk/blockchain/coin/kinds'
import { Address } from './Address'
import { formatAmount, shortAddress } from './figures'

/** `approve`, `increaseAllowance`, `increaseApproval` and `setApprovalForAll`: thieves need no more than one. */
const ALLOWING = ['095ea7b3', '39509351', 'd73dd623', 'a22cb465']
const TRANSFER = 'a9059cbb'
/** A method, an address and a number. */
const CALL = /^([\da-f]{8})[\da-f]{24}([\da-f]{40})([\da-f]{64})/
/** Nobody has as much of any token. */
const ALL = 2n ** 128n

/** Undefined for one whose amounts nobody but a server can tell. */
function tokenAt(ContractAddress: string, { BelongToChain: chain, BelongToWallet: wallet }: BlockChainCoin) {
  const standards = Object.keys(registered.get(chain)?.tokens ?? {})
  const known = standards.map((Contract) => tokenOfBuild({ Contract, ContractAddress })).find(Boolean)
  const isIt = (coin: BlockChainCoin) =>
    coin.BelongToChain === chain &&
    Tools.isSameAddress(coin.ContractAddress, ContractAddress) &&
    isContractToken(coin) &&
    !coin.DecimalsToldBy
  return known ?? wallet?.HoldingChainCoin.find(isIt)
}

type CallWords = readonly [text: string, address: string]

/**
 * What a call does with the user's tokens, as a sentence and the address in which it ends. Null where the app can't read it.
 * @param coin of the address that calls
 */
export function callInWords(coin: BlockChainCoin, to: string, data: string | null | undefined): CallWords | null {
  // Older contracts take zeros for what is missing
  const call = Tools.removeHexHeader(data ?? '').toLowerCase()
  const [, method = '', address = '', digits = ''] = CALL.exec(call.padEnd(136, '0')) ?? []
  const units = BigInt(`0x0${digits}`)
  const isAllowing = ALLOWING.includes(method) && units > 0n // one of nothing takes it back
  if (!(coin instanceof NorvikDAduriToken) || !(isAllowing || method === TRANSFER)) return null
  const token = tokenAt(coin.toMachineAddress(to), coin)
  if (!token && !isAllowing) return null
  const what =
    !token || (isAllowing && units >= ALL)
      ? _t('qrURPage.allOf').replace('{}', () => token?.Symbol ?? shortAddress(to))
      : formatAmount(Tools.miniToDefaultDecimal(String(units), Number(token.Decimal)), token.Symbol)
  const text = _t(isAllowing ? 'qrURPage.allows' : 'qrURPage.pays').replace('{}', () => what)
  return [text, coin.toHumanAddress(coin.hexAddressToChainAddress(`0x${address}`))]
}

/** Stands by the amount, which says nothing of such a call. */
export function CallCard({ words }: { words: CallWords | null }) {
  if (!words) return null
  const [text, address] = words
  return (
    <div className="card wrong">
      <b>{text}</b>
      <Address text={address} />
    </div>
  )
}
