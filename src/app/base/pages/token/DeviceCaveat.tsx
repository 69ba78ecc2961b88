import { isPayable } from '@coldwallet/qr/cold'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import { AddressCaveat } from './AddressCaveat'

/** Stands beside an address of an offline device that can't send what comes there. */
export const DeviceCaveat = ({ coin }: { coin: BlockChainCoin }) => (
  <AddressCaveat caveat={isPayable(coin) ? undefined : 'cantBeSent'} />
)
