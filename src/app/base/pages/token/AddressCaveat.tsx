import { TriangleAlert } from 'lucide-react'
import { _t } from '@core/globals'
import { contractAccount } from '@nk/blockchain/chain/evm/source'
import { isWhatItSays } from '@nk/blockchain/chain/supportedCoins'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import { signsAsPartner } from '@nk/blockchain/multisig/partners'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import type { TextKey } from '../../texts'
import { chainTitle } from '../../ui/chainTitle'
import './token.css'

type Caveat = BlockChainCoin['addressCaveat'] | 'unknownToken' | 'cantBeSent' | 'deviceNotChecked'

/** Stands wherever an address or key is shown that nobody should pay real money to. */
export function AddressCaveat({ caveat }: { caveat: Caveat | undefined }) {
  if (!caveat) return null
  return (
    <p className="card caveat" role="note">
      <TriangleAlert />
      {_t(`receiptPage.${caveat}`)}
    </p>
  )
}

/** Over which the wallet sees what comes: it may have left the chain's main network. */
export function networkTitle({ BelongToChain, BelongToWallet: wallet }: BlockChainCoin): string {
  const line = wallet?.networks.getNetworkOfChain(BelongToChain)
  return chainTitle(BelongToChain) + (line?.isMainNetwork === false ? ` (${line.NetworkName})` : '')
}

/** Of a shared account: whether it can be paid from here, and by how many. */
function whoPays({ BelongToWallet: wallet }: BlockChainCoin): TextKey {
  const account = contractAccount(wallet)
  const canSign = account ? account.getPartnerWallets().length > 0 : !!wallet && signsAsPartner(wallet)
  if (!canSign) return 'MultisigEToken.noPartnerHere'
  return account?.Threshold === 1 ? 'MultiSigBTC.oneSignature' : 'receiptPage.sharedAccount'
}

/** Exchanges offer several networks for one address, and only one of them brings the money here. */
export function WhatToSend({ coin }: { coin: BlockChainCoin }) {
  return (
    <>
      {coin.hasPartners && <p className="card info">{_t(whoPays(coin))}</p>}
      <p className="card info">
        {_t('receiptPage.manualMessagePart1')}
        {coin.Symbol.replace('MultiKey', '') /* payers don't know that name */}
        {_t('receiptPage.manualMessagePart2').replace('{}', () => networkTitle(coin))}
      </p>
    </>
  )
}

/** Thieves send tokens of their own, in the names of real ones, and list whatever payments they like in them. */
export const TokenCaveat = ({ coin }: { coin: BlockChainCoin | null | undefined }) => (
  <AddressCaveat caveat={coin && !isWhatItSays(coin) ? 'unknownToken' : undefined} />
)

/** Over a code that tells another phone the wallet's addresses. */
export function WalletCaveat({ wallet }: { wallet: WalletAccount }) {
  const caveats = wallet.HoldingChainCoin.map((coin) => coin.isGasToken && wallet.caveatOf(coin))
  return <AddressCaveat caveat={caveats.find((caveat) => !!caveat)} />
}
