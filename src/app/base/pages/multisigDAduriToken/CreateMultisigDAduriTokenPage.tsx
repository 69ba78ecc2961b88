import { CircleCheck, ScanLine, Search, TriangleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import { APP_EVENT } from '@core/events'
import { _t, RedEvave } from '@core/globals'
import { plainAddress } from '@core/plainAddress'
import { LIMIT, SECOND } from '@core/spans'
import type { NorvikDAduriMainToken } from '@nk/blockchain/chain/evm/coin'
import { autoTag, isBeyondSigning } from '@nk/blockchain/multisig/partners'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import { MainButton } from '../../ui/MainButton'
import { NavBarPage } from '../../ui/BasePage'
import { IconButton, TextInputA } from '../../ui/controls'
import { Address } from '../../ui/Address'
import { textPrompt } from '../../ui/prompts'
import { Spinner } from '../../ui/Spinner'
import { confirmAddresses } from '../payment/questions'
import { toastFailure } from './failure'
import { HoldersPicker } from './HoldersPicker'
import { isAddressDuplicate, isShared, isTagDuplicate, PartnerCard, type TagState } from './parts'

interface Props {
  wallet?: WalletAccount
  /** Its address is the first partner, and it pays for the account. */
  token: NorvikDAduriMainToken
}
interface Row extends TagState {
  readonly Address: string
  /** Whether the address is a multisig account itself, which could never sign. Null until the chain has said. */
  readonly isProxyAddr: boolean | null
}
interface State {
  rows: readonly Row[]
  signNum: number
}

const ASK_AGAIN = 2 * SECOND

/** The partners of a new account, and how many of them must sign. */
export class CreateMultisigDAduriTokenPage extends NavBarPage<Props, State> {
  override state: State = { rows: this.newRows(3), signNum: 2 }
  private readonly module = RedEvave.Blockchain.multisigModuleOfChain(this.props.token.BelongToChain)
  private readonly Creator = this.module?.accountCreator(this.props.token)
  private currentScanIndex: number | null = null

  private newRows(count: number): Row[] {
    const own = this.props.token.Address ?? ''
    const empty: Row = { Address: '', Tag: '', isAutoTag: false, isProxyAddr: null }
    return [
      { Address: own, Tag: autoTag(own), isAutoTag: true, isProxyAddr: false },
      ...Array.from({ length: count - 1 }, () => empty),
    ]
  }

  override componentDidMount(): void {
    super.componentDidMount()
    this.addEvent(APP_EVENT.scanQRCodeString, (text) => {
      if (this.currentScanIndex !== null) this.verifyAndSetAddress(text, this.currentScanIndex)
      this.currentScanIndex = null
    })
  }

  // Rows

  private changeRow(index: number, part: Partial<Row>, then?: () => void): void {
    this.setState(({ rows }) => ({ rows: rows.map((row, i) => (i === index ? { ...row, ...part } : row)) }), then)
  }
  private isAddress(text: string): boolean {
    return this.props.token.isValidatdAduriAddress(text)
  }

  verifyAndSetAddress(text: string, index: number): void {
    const address = plainAddress(text)
    if (!this.isAddress(address)) return this.changeRow(index, { Address: address, isProxyAddr: null })
    const row = { Address: address, Tag: autoTag(address), isAutoTag: true, isProxyAddr: null }
    this.changeRow(index, row, () => void this._checkMultisigAccountAddress(address, index))
  }
  /** The answer belongs to the address: a row that holds another one by then doesn't get it. */
  private async _checkMultisigAccountAddress(address: string, index: number): Promise<void> {
    const isStill = () => this.didMount && this.state.rows[index]?.Address === address
    while (this.Creator && isStill()) {
      const isProxyAddr = await this.Creator.isMultiAccountCreated(address).catch(() => null)
      if (isProxyAddr === null) await this.pause(ASK_AGAIN)
      else if (isStill()) return this.changeRow(index, { isProxyAddr })
    }
  }

  private addressProblem({ Address: address, isProxyAddr }: Row): string | null {
    if (!address) return null
    if (!this.isAddress(address)) return _t('paymentETHPage.invalidAddress')
    if (isAddressDuplicate(address, this.state.rows)) return _t('MultisigEToken.duplicateAddress')
    if (isProxyAddr || isShared(address)) return _t('MultisigEToken.isMultisigAddress')
    const { token } = this.props
    const cannotSign = isBeyondSigning(token.BelongToChain, token.toMachineAddress(address))
    return cannotSign ? _t('MultisigEToken.cannotSign') : null
  }
  private isUnchecked(row: Row): boolean {
    return row.isProxyAddr === null && this.isAddress(row.Address)
  }
  private isRowValid(row: Row): boolean {
    const isTagged = !!row.Tag && !isTagDuplicate(row.Tag, this.state.rows)
    return isTagged && row.isProxyAddr === false && !this.addressProblem(row)
  }

  // Leaving

  onScanButtonClicked(index: number): void {
    this.currentScanIndex = index
    this.pushPage('qrCodeScanner', { aimQRCodeType: 'scanString' })
  }
  /** A partner's address, too, may be a thief's that was copied from the history. */
  async createAddressButtonClicked(): Promise<void> {
    const { token: PayToken } = this.props
    const { rows } = this.state
    const partners = rows.slice(1).map(({ Address: address }) => address)
    if (this.isBusy || !(await confirmAddresses(this, PayToken, partners))) return
    const Partners = rows.map(({ Address: address, Tag }) => ({
      Address: PayToken.toMachineAddress(address),
      Tag,
    }))
    this.pushPage('ConfirmMultisigDAduriTokenPage', {
      accountConfig: { Partners, Threshold: this.state.signNum, PayToken },
    })
  }
  async onSearchCreatedAccountButtonClicked(): Promise<void> {
    const { token: ownerToken, popBackToPageKey } = this.props
    const manager = this.module?.accountManager(ownerToken)
    if (!manager) return this.findByAddress()
    try {
      const asked = manager.updateCreatedAccountNumber()
      const count = await this.waitFor(asked, { busy: _t('common.searching'), limit: LIMIT.usual })
      if (count > 0) this.pushPage('ManageCreatedMultisigDAduriAccountPage', { ownerToken, popBackToPageKey })
      else this.showAlert(_t('MultisigEToken.noCreatedAccount'), _t('MultisigEToken.noCreatedAccountMsg'))
    } catch (error) {
      toastFailure(this, error)
    }
  }

  /**
   * Ethereum and BSC have no contract that lists accounts: after the loss of all phones only the address leads to one.
   */
  private async findByAddress(): Promise<void> {
    const question = { title: _t('MultisigEToken.searchCreatedAccount'), message: _t('MultisigEToken.typeAddressMsg') }
    const typed = await textPrompt({ ...question, placeholder: _t('MultisigEToken.address') }).catch(() => '')
    const address = plainAddress(typed)
    if (!address) return
    if (!this.isAddress(address)) return this.showAlert(_t('paymentETHPage.invalidAddress'))
    try {
      const asked = this.module!.accountAt(address)
      const setting = await this.waitFor(asked, { busy: _t('common.searching'), limit: LIMIT.usual })
      if (!setting) return this.toastMessage(_t('MultisigEToken.notOnChain'), 4000)
      const { BelongToChain } = this.props.token
      const accountInfo = { ...setting, BelongToChain, Address: address, isConfirmed: true }
      this.pushPage('BindDAduriMultisigAccountPage', { accountInfo, popBackToPageKey: 'tabAssessmentHome' })
    } catch (error) {
      toastFailure(this, error)
    }
  }

  // The screen

  override renderNavigationTitle(): ReactNode {
    return _t('MultisigEToken.createPageTitle')
  }
  override navigationRightButton(): ReactNode {
    const search = () => void this.onSearchCreatedAccountButtonClicked()
    return <IconButton icon={Search} label={_t('MultisigEToken.searchCreatedAccount')} onPress={search} />
  }
  override renderPage(): ReactNode {
    const { rows, signNum } = this.state
    return (
      <>
        <HoldersPicker
          holders={rows.length}
          signers={signNum}
          mostHolders={16}
          leastSigners={1}
          onConfirm={(holders, signers) => this.setState({ rows: this.newRows(holders), signNum: signers })}
        />
        <p className="card info">
          {_t('MultisigEToken.signExplain')}
          <br />
          {_t('MultisigEToken.partnerKeys')}
        </p>
        {rows.map((row, index) => this.renderRow(row, index))}
      </>
    )
  }
  private renderRow(row: Row, index: number): ReactNode {
    const isOwn = index === 0
    const scan = (
      <IconButton icon={ScanLine} label={_t('assetHomePage.scan')} onPress={() => this.onScanButtonClicked(index)} />
    )
    return (
      <PartnerCard
        key={index}
        index={index}
        partners={this.state.rows}
        mark={this.renderMark(row)}
        end={isOwn ? <small>{_t('MultisigEToken.myAccount')}</small> : scan}
        onTagChange={(Tag) => this.changeRow(index, { Tag, isAutoTag: false })}
      >
        {isOwn ? (
          <Address text={this.props.token.ShowAddress ?? ''} />
        ) : (
          <TextInputA
            multiline
            label={_t('MultisigEToken.partnerAddress')}
            placeholder={_t('MultisigEToken.addressInputPrompt')}
            value={row.Address}
            onChangeText={(text) => this.verifyAndSetAddress(text, index)}
            wrong={this.addressProblem(row)}
          />
        )}
      </PartnerCard>
    )
  }
  private renderMark(row: Row): ReactNode {
    if (!row.Address) return null
    if (this.isUnchecked(row)) return <Spinner />
    return this.isRowValid(row) ? <CircleCheck className="is-good" /> : <TriangleAlert className="is-bad" />
  }
  override renderFoot(): ReactNode {
    const { rows } = this.state
    const isValid = rows.every((row) => this.isRowValid(row))
    const isAsking = rows.some((row) => this.isUnchecked(row))
    return (
      <MainButton
        isReady={isValid}
        missing={_t(isAsking ? 'MultisigEToken.SyncingData' : 'MultisigEToken.fillInPartners')}
        onPress={() => void this.createAddressButtonClicked()}
      >
        {_t('MultisigEToken.createButtonTitle')}
      </MainButton>
    )
  }
}
