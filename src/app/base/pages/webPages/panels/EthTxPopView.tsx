import { useState } from 'react'
import { BigNumber } from '@core/bigNumber'
import { _t } from '@core/globals'
import type { NorvikDAduriToken } from '@nk/blockchain/chain/evm/token'
import { hexNumber, type NorvikDAduriTransaction } from '@nk/blockchain/chain/evm/transaction'
import { Call } from '../../../ui/Address'
import { callInWords } from '../../../ui/callInWords'
import { formatAmount } from '../../../ui/figures'
import { gasLimitRange, gasPriceRange } from './feeRanges'
import { RangeFact, TxPanel, type TxPanelProps } from './TxPanel'
import { useFeeRange } from './useFeeRange'
import { Fact, Risk } from './WebviewBasePopView'

/** Pays or calls a contract on an EVM chain. */
export function EthTxPopView(panel: TxPanelProps<NorvikDAduriToken>) {
  const { txInfo } = panel
  const { Token, ToAddress, Amount, ContractData } = txInfo
  const { GasToken } = Token
  const [prices, price, setPrice] = useFeeRange(Token, () =>
    gasPriceRange(Token.RecommendedGasPrices, Token.BelongToChain, txInfo.GasPrice),
  )
  const [limits] = useState(() => gasLimitRange(txInfo.GasLimit))
  const [limit, setLimit] = useState(limits.start)
  const fee = new BigNumber(price).times(limit).shiftedBy(9)
  const isCovered = new BigNumber(Amount).lte(Token.Balance.minimumUnit) && fee.lte(GasToken?.Balance.minimumUnit ?? 0)

  async function build() {
    if (!Token.isValidatdAduriAddress(ToAddress)) return null
    const nonce = Math.max(Token.Nonce ?? 0, txInfo.Nonce ?? 0)
    return Token.createNewTransaction(
      Token.toMachineAddress(ToAddress),
      Amount,
      price,
      limit,
      ContractData,
      nonce,
      true,
    )
  }
  function onSigned({ Hash, RawTxData, FromAddress, Nonce, GasLimit, GasPrice }: NorvikDAduriTransaction) {
    const gas = { GasLimit: hexNumber(GasLimit), GasPrice: hexNumber(GasPrice) }
    Object.assign(txInfo, { Hash, RawTxData, FromAddress, Nonce, ...gas })
  }

  const call = ContractData && (
    <>
      <Risk text={callInWords(Token, ToAddress, ContractData)?.join(' ') ?? _t('qrURPage.contractTip')} />
      <Fact label={_t('paymentETHPage.contractData')}>
        <Call data={ContractData} />
      </Fact>
    </>
  )
  const gwei = `${price} Gwei`
  const sliders = (
    <>
      <RangeFact
        label={_t('DEFIPage.gasPrice')}
        text={gwei}
        range={prices}
        step={0.01}
        value={price}
        onChange={setPrice}
      />
      <RangeFact
        label={_t('DEFIPage.gasLimit')}
        text={limit}
        range={limits}
        step={10_000}
        value={limit}
        onChange={setLimit}
      />
    </>
  )
  return (
    <TxPanel
      panel={panel}
      namesReceiver
      call={call}
      fee={!fee.isZero() && formatAmount(Token.chain.formatValue(fee).defaultUnit, GasToken?.Symbol)}
      feeNote={`${gwei} x ${limit} ${_t('DEFIPage.gasLimit')}`}
      guessesGas={!Number(txInfo.GasLimit)}
      feeView={{ title: _t('DEFIPage.fee'), sliders }}
      obstacle={fee.isZero() ? _t('DEFIPage.noFee') : !isCovered && _t('DEFIPage.insufficientBalance')}
      payTitle={_t('DEFIPage.pay')}
      build={build}
      notBuilt="Create transaction fail"
      notSigned={_t('paymentETHPage.singFail')}
      onSigned={onSigned}
    />
  )
}
