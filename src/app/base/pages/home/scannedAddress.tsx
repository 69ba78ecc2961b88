import { QRScanMgr } from '@core/globals'
import { isValidatdAduriAddress } from '@nk/blockchain/chain/blockchainTools'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { Page } from '../../ui/BasePage'
import { TokenListSelectActionSheet } from '../payment/TokenListSelectActionSheet'
import { receiptOf } from '../token/receipt'
import { dealReceiptQRCode, signingWallet, tellNoCoin } from './qrDispatch'

/** A receive code without an amount is a bare address: the user says which coin is to go there. */
export function dealAddressQRCode(home: Page, address: string): void {
  const wallet = signingWallet()
  if (!wallet) return
  const { PaymentQRManager } = QRScanMgr
  const coins = wallet.HoldingChainCoin.filter(
    (coin) =>
      isValidatdAduriAddress(coin.BelongToChain, address) &&
      PaymentQRManager.paymentTokenForReceiptCode(wallet, receiptOf(coin, address)) === coin,
  )
  const [first, ...others] = coins
  const pay = (coin: BlockChainCoin) => void dealReceiptQRCode(home, { function: 'tx', tx: receiptOf(coin, address) })
  if (!first) tellNoCoin()
  else if (others.length === 0) pay(first)
  else home.showPrompt(<TokenListSelectActionSheet tokenList={coins} currentToken={null} onSelectToken={pay} />)
}
