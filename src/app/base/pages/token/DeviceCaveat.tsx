import { lazy, Suspense } from 'react'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import { AddressCaveat } from './AddressCaveat'

interface Props {
  coin: BlockChainCoin
}

/** The codes of devices would weigh on everybody's pages. */
const Caveat = lazy(async () => {
  const codes = await import('@coldwallet/qr/cold').catch(() => null)
  const caveatOf = (coin: BlockChainCoin) =>
    codes ? (codes.isPayable(coin) ? undefined : 'cantBeSent') : 'deviceNotChecked'
  return { default: ({ coin }: Props) => <AddressCaveat caveat={caveatOf(coin)} /> }
})

/** Stands beside an address of an offline device that can't send what comes there. */
export const DeviceCaveat = ({ coin }: Props) =>
  coin.BelongToWallet?.WalletType === 'Cold' && (
    <Suspense>
      <Caveat coin={coin} />
    </Suspense>
  )
