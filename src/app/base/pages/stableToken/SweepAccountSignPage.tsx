import { Button } from 'antd-mobile'
import { Copy, TriangleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import { _t } from '@core/globals'
import { Tools } from '@core/tools'
import { sweepHash, type SweepSignature, sweepSignature } from '@nk/blockchain/chain/evm/adminAction'
import { signatureParts } from '@nk/blockchain/chain/evm/signedOutside'
import type { NorvikStableToken } from '@nk/blockchain/chain/evm/stableToken'
import type { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import { signHash } from '@nk/blockchain/wallet/messages'
import { Address } from '../../ui/Address'
import { UIMgr } from '../../ui/navigation/navigation'
import { NfcSignedBasePage, notSigned, signByWalletKind } from '../payment/signing'
import { text } from './parts'

/** A holder's consent that the sweep admin moves the tokens. It goes to the admin as a text. */
export class SweepAccountSignPage extends NfcSignedBasePage<
  { token: NorvikStableToken },
  { signResult?: SweepSignature }
> {
  override state: { signResult?: SweepSignature } = {}

  override componentDidMount(): void {
    super.componentDidMount()
    if (this.props.token.BelongToWallet?.WalletType === 'DUD') this.startNFCAfterCheckSupportAndEnable().catch(() => {})
  }

  private sign(): void {
    const { token } = this.props
    if (!token.hasImplementation) return this.showAlert(_t('paymentETHPage.singFail'), text('readFail'))
    const hash = sweepHash(token)
    const onSigned = (signature: string) => {
      this.show(signature)
      UIMgr.pop()
    }
    signByWalletKind(token.BelongToWallet, {
      HD: async (wallet) => this.show(await this.signWithPassword(wallet as HDWallet, hash)),
      Cold: () => this.pushPage('RequestCSSignAdminActionTXPage', { coin: token, hash, onSigned }),
      DUD: async () => this.show(await this.signHashWithCard(token, hash)),
    })
  }
  private async signWithPassword(wallet: HDWallet, hash: string): Promise<string | null> {
    const question = [_t('paymentETHPage.inputPassword'), text('sweepApplicationPermission')] as const
    const password = await this.passwordOf(wallet, ...question, ...notSigned())
    if (password === null) return null
    this.showActivityToast(text('signingSweep'))
    await this.pause(200) // deriving the key stops the screen: the toast must be drawn before
    const node = wallet.HDNodeForCoin(this.props.token, password)
    this.hideActivityToast()
    return node && signHash(hash, node.privateKey)
  }
  private show(signature: string | null): void {
    if (signature)
      this.setState({ signResult: sweepSignature(this.props.token.ShowAddress!, signatureParts(signature)) })
  }
  private copyResult({ address, sign, r, s, v }: SweepSignature): Promise<void> {
    const lines = Object.entries({ address, sign: Tools.removeHexHeader(sign), r, s, v })
    return this.copy(lines.map((line) => line.join(': ')).join('\n'))
  }

  override renderNavigationTitle(): ReactNode {
    return text('sweepApplication')
  }
  override renderPage(): ReactNode {
    const { signResult } = this.state
    if (!signResult)
      return (
        <div className="card center sweep-consent">
          <span className="tile big">
            <TriangleAlert />
          </span>
          <p>{text('sweepAccountMsg').replace('{}', () => this.props.token.Symbol)}</p>
        </div>
      )
    return (
      <>
        <div className="card info">{text('copySweepSign')}</div>
        <div className="card">
          {(['r', 's', 'v'] as const).map((part) => (
            <div key={part} className="action-field">
              <small>{part}</small>
              <Address text={signResult[part]} />
            </div>
          ))}
        </div>
      </>
    )
  }
  override renderFoot(): ReactNode {
    const { signResult } = this.state
    return (
      <Button block color="primary" onClick={() => void (signResult ? this.copyResult(signResult) : this.sign())}>
        {signResult && <Copy />}
        {text(signResult ? 'copySingResult' : 'sweepSign')}
      </Button>
    )
  }
}
