import { BigNumber } from '@core/bigNumber'
import { _t } from '@core/globals'
import type { BitcoinBTC } from '@nk/blockchain/chain/bitcoin/coin/BitcoinBTC'
import type { BTC20Token } from '@nk/blockchain/chain/bitcoin/coin/BTC20Token'
import { type OmniToken, PAYLOAD_BYTES, REFERENCE } from '@nk/blockchain/chain/bitcoin/coin/OmniToken'
import { feeOfTransfer } from '@nk/blockchain/chain/bitcoin/inscribedTransfer'
import { selectCoins, type Target } from '@nk/blockchain/chain/utxo/selectCoins'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import { formatAmount } from '../../../ui/figures'
import type { PaymentInfo } from '../requests'
import { feeRateRange } from './feeRanges'
import { RangeFact, TxPanel, type TxPanelProps } from './TxPanel'
import { useFeeRange } from './useFeeRange'

export type BtcPayer = BitcoinBTC | OmniToken | BTC20Token

/** A BRC-20 transfer takes three transactions. 0 when the wallet's outputs can't pay for them. */
function inscribedFee(token: BTC20Token, target: Target, rate: string): bigint {
  try {
    return feeOfTransfer(token.draft(target, rate).transfer)
  } catch (error) {
    console.log('no fee for this transfer: ', error)
    return 0n
  }
}

/** In satoshi; 0 without an unspent output. An estimate: it also counts outputs that a waiting payment has spent. */
export function feeAtRate({ Token, ToAddress: address, Amount }: PaymentInfo<BtcPayer>, rate: string): bigint {
  if ('draft' in Token) return inscribedFee(Token, { address, value: Amount }, rate)
  const payer = 'UnspentCrystal' in Token ? Token : Token.BelongBTC
  if (!payer?.UnspentCrystal.length) return 0n
  const inputs = payer.UnspentCrystal.map(({ TransactionHash, OutIndex, Satoshis }) => {
    return { txId: TransactionHash ?? '', vout: OutIndex, value: Satoshis }
  })
  const { dust } = payer.chain
  if (payer === Token) return selectCoins(inputs, [{ address, value: Amount }], rate, { dust }).fee
  return selectCoins(inputs, [{ address, value: REFERENCE }], rate, { dust, extraBytes: PAYLOAD_BYTES }).fee
}

/** Pays in BTC, or in an Omni or BRC-20 token. */
export function BtcTxPopView(panel: TxPanelProps<BtcPayer>) {
  const { Token, ToAddress, Amount, FeeRate } = panel.txInfo
  const [range, rate, setRate] = useFeeRange(Token, () => feeRateRange(Token.RecommendedGasPrices, FeeRate))
  const fee = feeAtRate(panel.txInfo, rate)
  const balance = new BigNumber(Token.Balance.minimumUnit)
  const isCovered = fee > 0n && (Token.isGasToken ? balance.gt(Amount) : balance.gte(Amount))
  const label = _t('DEFIPage.feeRate')
  return (
    <TxPanel<BlockchainTransaction>
      panel={panel}
      fee={fee > 0n && formatAmount(new BigNumber(String(fee)).shiftedBy(-8).toFixed(), 'BTC')}
      feeNote={`${label}: ${rate} sat/B`}
      feeView={{
        title: _t('DEFIPage.setFee'),
        sliders: <RangeFact label={label} text={`${rate} sat/B`} range={range} value={rate} onChange={setRate} />,
      }}
      obstacle={rate === '0' ? _t('DEFIPage.noFee') : !isCovered && _t('paymentETHPage.notEnoughBalance')}
      build={() => Token.createNewTransaction([{ address: ToAddress, value: Amount }], rate)}
      notBuilt={_t('paymentETHPage.createTxFail')}
      notSigned={_t('paymentETHPage.singFail')}
      leavesFirst
    />
  )
}
