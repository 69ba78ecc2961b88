import { Button } from 'antd-mobile'
import { ShieldCheck } from 'lucide-react'
import type { ReactNode } from 'react'
import { fieldsOf } from '@core/fields'
import { MULTISIG_FUNCTION } from '@coldwallet/qr/protocol'
import { readHashRequest, signedAnswer } from '@coldwallet/qr/sharedAddress'
import { _t, BlockchainDef, RedEvave } from '@core/globals'
import { checkRequest, paymentOf } from '@nk/blockchain/chain/bitcoin/checkRequest'
import { MultiKeyTRXHelper } from '@nk/blockchain/chain/tron/MultiKeyTRXHelper'
import type { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import { Verdict } from '../multisigDAduriToken/parts'
import { CHECK_LIMIT, Checking, passwordOf } from '../multisigDAduriToken/signing'
import type { Payment } from '@nk/blockchain/payment/similar'
import { confirmPayment } from '../payment/questions'
import { NfcSignedBasePage } from '../payment/signing'
import { type Transfer, TransferFacts } from './TransferFacts'
import { whyFailed } from '../../ui/whyFailed'

/** A request, read with the coin that the wallet holds at its sender. */
interface Asked extends Transfer {
  /** Where the partner who asks chooses the fee. */
  readonly payment?: Payment
  /** Whether the signature is for this transfer and nothing else. */
  check(): Promise<boolean>
  sign(password: string): Promise<string | readonly object[]>
}

function bitcoinRequest(wallet: HDWallet, data: unknown): Asked {
  const request = readHashRequest(data)
  if (!request) throw new Error(_t('MultiSigBTC.invalidRequest'))
  const coin = wallet.HoldingChainCoinMultiSigBtc.find(({ Address }) => Address === request.from)
  if (!coin) throw new Error(_t('MultiKeyTRX.notHeld'))
  if (!coin.isValidatdAduriAddress(request.to)) throw new Error(_t('MultiSigBTC.invalidRequest')) // it could be a letter
  return {
    ...request,
    coin,
    payment: paymentOf(coin, request),
    check: () => checkRequest(coin, request),
    sign: (password) => wallet.signMultiSigBTCInputHash(request, password),
  }
}

/** It carries the transaction itself, and can't be read where that is another one. */
function tronRequest(wallet: HDWallet, data: unknown): Asked {
  const request = fieldsOf(data)
  return {
    ...MultiKeyTRXHelper.readRequest(wallet, request),
    check: async () => true,
    sign: (password) => wallet.signMultiKeyTRXTxRaw(request, password),
  }
}

interface Props {
  /** The current one. Its PIN covers the page, too, if that gets it. */
  wallet?: WalletAccount
  signData: unknown
}
interface State {
  /** Undefined while the check runs. */
  isChecked?: boolean
}

/**
 * A partner's side of a payment: checks the scanned request, signs it, and shows the answer. Hashes that the phone
 * can't compute are neither signed nor passed to an offline device: they may spend the partner's own bitcoins.
 */
export class QRSignMultiSigTransactionPage extends NfcSignedBasePage<Props, State> {
  override state: State = {}
  private readonly wallet = (this.props.wallet ?? RedEvave.CurrentWallet) as HDWallet
  /** Or why it can't be signed. */
  private readonly asked = this.read()

  private read(): Asked | string {
    const { signData } = this.props
    const { chain } = fieldsOf(signData)
    try {
      if (chain === BlockchainDef.CHAIN_NAME.Bitcoin) return bitcoinRequest(this.wallet, signData)
      if (chain === BlockchainDef.CHAIN_NAME.Tron) return tronRequest(this.wallet, signData)
      return _t('MultisigEToken.notSupportThisChain')
    } catch (error) {
      return whyFailed(error)
    }
  }

  override componentDidMount(): void {
    super.componentDidMount()
    if (typeof this.asked !== 'string') this.check(this.asked)
  }
  private check(asked: Asked): void {
    this.setState({ isChecked: undefined })
    const late = (isChecked: boolean) => this.setState({ isChecked })
    this.waitFor(asked.check(), { limit: CHECK_LIMIT, late }).then(late, (error: unknown) => {
      console.log('check a request error: ', error)
      late(false)
    })
  }

  private async sign(asked: Asked): Promise<void> {
    const { payment, coin: Coin, to: ToAddress, amount } = asked
    const transfer = payment ?? { Coin, ToAddress, AmountString: () => Coin.formatValue(amount) }
    if (!(await confirmPayment(this, transfer, 'partner'))) return
    if (this.wallet.WalletType !== 'HD') return this.toastMessage(_t('MultiSigBTC.scanWithDevice'), 4000)
    const password = await passwordOf(this, this.wallet, _t('MultisigEToken.signAsPartnerMsg'))
    if (password === null) return
    try {
      const data = signedAnswer(this.props.signData, await asked.sign(password))
      this.pushPage('ShareMultiSigInfoPage', { qrShowData: { function: MULTISIG_FUNCTION.SIGNED, data } })
    } catch (error) {
      this.showAlert(_t('paymentBTCPage.singFail'), whyFailed(error))
    } finally {
      this.hideActivityToast()
    }
  }

  override renderNavigationTitle(): ReactNode {
    return _t('MultiSigBTC.signMultiPageTitle')
  }
  override renderPage(): ReactNode {
    const { asked } = this
    const { isChecked } = this.state
    if (typeof asked === 'string') return <Verdict title={_t('MultiSigBTC.cannotSign')} text={asked} />
    if (isChecked === undefined) return <Checking text={_t('MultiSigBTC.checking')} />
    return (
      <>
        {isChecked ? (
          <Verdict icon={ShieldCheck} title={_t('MultisigEToken.checked')} text={_t('MultiSigBTC.checkedMsg')} />
        ) : (
          <Verdict title={_t('MultisigEToken.unchecked')} text={_t('MultisigEToken.notSignedUnchecked')} />
        )}
        <TransferFacts {...asked} />
      </>
    )
  }
  override renderFoot(): ReactNode {
    const { asked } = this
    const { isChecked } = this.state
    return (
      <>
        <Button onClick={() => this.pagePopBack()}>{_t('common.cancel')}</Button>
        {typeof asked !== 'string' &&
          (isChecked === false ? (
            <Button color="primary" onClick={() => this.check(asked)}>
              {_t('MultisigEToken.checkAgain')}
            </Button>
          ) : (
            <Button color="primary" disabled={!isChecked} onClick={() => void this.sign(asked)}>
              {_t('MultisigEToken.signOrder')}
            </Button>
          ))}
      </>
    )
  }
}
