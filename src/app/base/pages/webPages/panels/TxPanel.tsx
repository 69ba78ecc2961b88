import { Button } from 'antd-mobile'
import { ChevronRight } from 'lucide-react'
import { useRef, useState, type ReactNode } from 'react'
import { _t } from '@core/globals'
import { reasonOf } from '@core/tools'
import { imageOfChain } from '@nk/blockchain/chain/blockchainTools'
import { NorvikDAduriToken } from '@nk/blockchain/chain/evm/token'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import { isCall } from '@nk/blockchain/payment/similar'
import type { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import { usePage } from '../../../ui/BasePage'
import { Slider } from '../../../ui/choices'
import { Address, callLines } from '../../../ui/Address'
import { callInWords } from '../../../ui/callInWords'
import { Amount, CoinIcon, Figures, formatAmount, formatFee, UNKNOWN } from '../../../ui/figures'
import { awaitRenewal, renewForPayment, renewToPay } from '../../payment/refreshCoin'
import { confirmPayment } from '../../payment/questions'
import { isLostAt } from '../../payment/lostAt'
import type { PanelResult, PaymentInfo, SignedPayment } from '../requests'
import { DAppHelper } from './DAppHelper'
import type { FeeRange } from './feeRanges'
import { withPassword } from './unlock'
import { Fact, type PanelProps, WalletFact, WebviewBasePopView } from './WebviewBasePopView'
import { ownOf, whyFailed } from '../../../ui/whyFailed'

export type TxPanelProps<Coin extends BlockChainCoin> = PanelProps<SignedPayment> & { txInfo: PaymentInfo<Coin> }

/** How the payment panel of one family of chains differs. */
interface Entry<T> {
  panel: TxPanelProps<BlockChainCoin>
  /** The receiver may be a contract that has a name. */
  namesReceiver?: boolean
  /** Below the wallet's balance, and below the receiver. */
  walletNote?: string | false
  call?: ReactNode
  /** Nothing while nobody can tell it. */
  fee: string | false
  feeNote?: string
  /** The page names no gas limit: most payments take far less than the fee that is shown. */
  guessesGas?: boolean
  /** Where the user chooses the fee. */
  feeView?: { title: string; sliders: ReactNode }
  /** What the button says in place of paying. */
  obstacle?: string | false
  payTitle?: string
  build(): Promise<T | null>
  notBuilt: string
  notSigned: string
  /** It slides out on the right password, not after signing. */
  leavesFirst?: boolean
  onSigned?(transaction: T): void
}

const nameOf = (address: string) => DAppHelper.DAppNameOfContractAddress(address)

/** Shows a web page's payment and signs it. The page that opened the panel sends it. */
export function TxPanel<T extends BlockchainTransaction>(entry: Entry<T>) {
  const { panel, namesReceiver, walletNote, call, fee, feeNote, feeView, obstacle } = entry
  const { txInfo, currentWallet, callback } = panel
  const { Token } = txInfo
  const page = usePage()
  const [showsFee, setShowsFee] = useState(false)
  const isSigning = useRef(false)
  const amount = Token.formatValue(txInfo.Amount).defaultUnit

  async function sign(wallet: HDWallet, transaction: T, password: string): Promise<PanelResult<SignedPayment>> {
    if (entry.leavesFirst) {
      panel.onNeedPopViewOut()
      await page.pause(200)
    }
    try {
      await wallet.signTransaction(transaction, password)
      entry.onSigned?.(transaction)
      return [false, 'Success', Object.assign(txInfo, { Transaction: transaction })]
    } catch (error) {
      return [true, entry.notSigned, whyFailed(error)]
    } finally {
      page.hideActivityToast()
    }
  }

  async function pay() {
    if (!txInfo.ContractData && isLostAt(Token, txInfo.ToAddress))
      return page.showAlert('', _t('paymentETHPage.tokenContract'))
    let isCovered = true
    const renewed =
      Token.Contract && Token instanceof NorvikDAduriToken
        ? renewToPay(Token, txInfo.Amount).then((covers) => (isCovered = covers))
        : renewForPayment(Token)
    await awaitRenewal(page, renewed, Token)
    if (!isCovered) return page.showAlert('', _t('paymentBTCPage.ValidBalanceInsufficient'))
    const built = page.waitFor(entry.build(), { busy: _t('paymentETHPage.creatingTx') })
    let reason: string | null = null
    const transaction = await built.catch((error: unknown) => {
      console.log('create transaction fail: ', error)
      reason = ownOf(reasonOf(error))
    })
    if (reason && panel.isOpen()) return page.showAlert('', reason) // the user may do something about it
    if (!transaction) return callback(true, entry.notBuilt)
    if (!panel.isOpen()) return // the site has gone on: nobody sees any more what the questions are about
    const { guessesGas } = entry
    if (!(await confirmPayment(page, transaction, isCall(transaction) ? 'call' : 'site', { guessesGas }))) return
    // Read from the transaction: only now are its inputs chosen
    const cost = transaction.highestCost
    const whatIsSigned = [
      ...(callInWords(Token, txInfo.ToAddress, txInfo.ContractData) ?? []),
      _t('DEFIPage.signsPayment').replace('{}', () => formatAmount(amount, Token.Symbol)),
      Number(cost) > 0 ? `${_t('sendTxPage.maxFee')}: ${formatFee(cost!, transaction.feeSymbol)}` : '',
      // A page can swap its request for another just before the tap
      `${_t('DEFIPage.toAddress')}: ${txInfo.ToAddress}`,
      txInfo.ContractData && `${_t('paymentETHPage.contractData')}:\n${callLines(txInfo.ContractData).join('\n')}`,
    ]
      .filter(Boolean)
      .join('\n')
    await withPassword(page, panel, whatIsSigned, async (wallet, password) =>
      callback(...(await sign(wallet, transaction, password))),
    )
  }
  function onPayButtonClicked() {
    if (isSigning.current) return
    isSigning.current = true
    void pay().finally(() => (isSigning.current = false))
  }

  const feeFact = (
    <Fact label={_t('DEFIPage.fee')} value={fee ? <Figures text={fee} /> : UNKNOWN}>
      {fee && feeNote && <small>{feeNote}</small>}
    </Fact>
  )
  if (showsFee && feeView) {
    const done = (
      <Button block onClick={() => setShowsFee(false)}>
        {_t('DEFIPage.done')}
      </Button>
    )
    return (
      <WebviewBasePopView key="fee" panel={panel} title={feeView.title} foot={done}>
        {feeView.sliders}
        {feeFact}
      </WebviewBasePopView>
    )
  }

  const payButton = (
    <Button block color="primary" disabled={!!obstacle} onClick={onPayButtonClicked}>
      {obstacle || (entry.payTitle ?? _t('DCExchange.payment'))}
    </Button>
  )
  return (
    <WebviewBasePopView panel={panel} title={_t('DEFIPage.sendConfirm')} foot={payButton}>
      <div className="site-amount" role="group" aria-label={_t('DEFIPage.amount')}>
        <Amount text={amount} size="hero" />
        <span className="chip">
          <CoinIcon image={Token.ShowIcon ?? imageOfChain(Token.BelongToChain)} symbol={Token.Symbol} />
          {Token.Symbol}
        </span>
      </div>
      <Fact label={_t('DEFIPage.toAddress')} value={namesReceiver && nameOf(txInfo.ToAddress)}>
        <Address text={txInfo.ToAddress} />
      </Fact>
      {call}
      {feeView ? (
        <button type="button" className="opens" onClick={() => setShowsFee(true)}>
          {feeFact}
          <ChevronRight />
        </button>
      ) : (
        feeFact
      )}
      <WalletFact wallet={currentWallet} coin={Token}>
        {walletNote && <small>{walletNote}</small>}
      </WalletFact>
    </WebviewBasePopView>
  )
}

interface SliderProps {
  label: string
  /** The chosen value with its unit. */
  text: string
  range: FeeRange
  step?: number
  value: string
  onChange(value: string): void
}

export function RangeFact({ label, text, range: { min, max }, step, value, onChange }: SliderProps) {
  return (
    <Fact label={label} value={text}>
      {max > min && (
        <Slider
          label={label}
          text={text}
          min={min}
          max={max}
          step={step}
          value={Math.max(Number(value), min)}
          onChange={(position) => onChange(String(position))}
        />
      )}
    </Fact>
  )
}
