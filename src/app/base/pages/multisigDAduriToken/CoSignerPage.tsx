import { Button } from 'antd-mobile'
import { ShieldCheck } from 'lucide-react'
import type { ReactNode } from 'react'
import { _t } from '@core/globals'
import { multisigWalletQRCoder } from '@coldwallet/qr/multisig'
import { chainAddressToHumanAddress } from '@nk/blockchain/chain/blockchainTools'
import type { SignRequest } from '@nk/blockchain/multisig/check'
import { NorvikDAduriMultisigTxOrder as Order, type SignResult } from '@nk/blockchain/multisig/order'
import { Address } from '../../ui/Address'
import { BaseQRCodePage, type QRCodePageState } from '../qr/BaseQRCodePage'
import { Section, Verdict } from './parts'
import { CHECK_LIMIT, Checking, Codes, signAsPartner } from './signing'

/** What a partner is asked to sign. */
export interface CoSignerSubject<Request, Match> {
  readonly title: string
  /** What the hash stands for; null when the phone can't tell. */
  check(request: Request): Promise<Match | null>
  renderChecked(match: Match): ReactNode
  /** The requester's word alone. */
  renderClaim(request: Request): ReactNode
}

interface State<Match> extends QRCodePageState {
  /** Undefined while the check runs. */
  match: Match | null | undefined
  SignResult: SignResult | null
}

/** The phone need not hold the account, and stores nothing. */
function temporaryOrder(request: SignRequest | null): Order | null {
  if (!request?.BelongToChain || request.NeedSigner.length === 0) return null
  const { BelongToChain, TransactionHashToSign, NeedSigner } = request
  if (!/^(0x)?[\da-f]{64}$/i.test(TransactionHashToSign)) return null
  return new Order({ BelongToChain, TransactionHashToSign, Partners: JSON.stringify(NeedSigner) })
}

/**
 * A partner's side of an order: checks the scanned request, signs its hash, and shows the signature as codes. A hash that
 * the phone hasn't worked out itself may be that of a payment of the partner's own money, so it signs none.
 */
export abstract class CoSignerPage<Request extends SignRequest, Match> extends BaseQRCodePage<
  { requestInfo: Request | null },
  State<Match>
> {
  override state: State<Match> = { qrCodeCurrentPage: 0, match: undefined, SignResult: null }
  private readonly request = this.props.requestInfo
  private readonly order = temporaryOrder(this.request)

  protected abstract readonly subject: CoSignerSubject<Request, Match>

  protected encode(): string[] {
    return multisigWalletQRCoder.encodeMultisigTxSignResultCode(1, this.state.SignResult!)
  }

  override componentDidMount(): void {
    super.componentDidMount()
    if (this.request && this.order) return void this.check(this.request)
    const leave = {
      text: _t('common.ok'),
      style: 'cancel',
      onPress: () => this.runDelay(() => this.popPage(), 200),
    } as const
    this.runDelay(
      () => this.showAlert(_t('MultisigEToken.notEnoughInfo'), _t('MultisigEToken.notEnoughInfoToCreateTx'), leave),
      200,
    )
  }
  private async check(request: Request): Promise<void> {
    this.setState({ match: undefined })
    const late = (match: Match | null) => this.setState({ match })
    late(await this.waitFor(this.subject.check(request), { limit: CHECK_LIMIT, late }).catch(() => null))
  }

  onSignOrderButtonClicked(order: Order): void {
    const wallets = order.getPartnerWallets()
    if (wallets.length > 0) signAsPartner(this, order, wallets, (SignResult) => this.setState({ SignResult }))
    else this.showAlert(_t('MultisigEToken.noLocalWalletToPay'), _t('MultisigEToken.noLocalWalletToSignMsg'))
  }

  override renderNavigationTitle(): ReactNode {
    return this.subject.title
  }
  override renderPage(): ReactNode {
    const { order, request, subject } = this
    const { match, SignResult: result, qrCodeCurrentPage } = this.state
    if (!order || !request) return null
    if (match === undefined) return <Checking text={_t('MultisigEToken.checking')} />
    return (
      <>
        {result && (
          <Codes
            title={_t('MultisigEToken.signResult')}
            page={qrCodeCurrentPage}
            total={this.qrCodeTotalPage}
            onMove={(page) => this._moveScrollToPage(page)}
          >
            {this.renderQRCodeScrollView()}
          </Codes>
        )}
        {match ? (
          <Verdict icon={ShieldCheck} title={_t('MultisigEToken.checked')} text={_t('MultisigEToken.checkedMsg')} />
        ) : (
          <Verdict title={_t('MultisigEToken.unchecked')} text={_t('MultisigEToken.notSignedUnchecked')} />
        )}
        {match ? subject.renderChecked(match) : subject.renderClaim(request)}
        <Section title={_t(result ? 'MultisigEToken.currentSigner' : 'MultisigEToken.needSigner')} />
        <div className={result ? 'card signatures is-good' : 'card signatures'}>
          {[...new Set(result ? [result.Signer] : order.Partners)].map((address) => (
            <Address key={address} text={chainAddressToHumanAddress(order.BelongToChain, address)} />
          ))}
        </div>
      </>
    )
  }
  override renderFoot(): ReactNode {
    const { order, request } = this
    const { match, SignResult } = this.state
    if (!order || !request || SignResult) return null
    return (
      <>
        <Button onClick={() => this.pagePopBack()}>{_t('common.cancel')}</Button>
        {match === null ? (
          <Button color="primary" onClick={() => void this.check(request)}>
            {_t('MultisigEToken.checkAgain')}
          </Button>
        ) : (
          <Button color="primary" disabled={!match} onClick={() => this.onSignOrderButtonClicked(order)}>
            {_t('MultisigEToken.signOrder')}
          </Button>
        )}
      </>
    )
  }
}
