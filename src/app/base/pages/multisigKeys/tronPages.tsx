import { Button } from 'antd-mobile'
import type { ReactNode } from 'react'
import { _t, RedEvave } from '@core/globals'
import { Tools } from '@core/tools'
import { ACTIVATION_FEE, MultiKeyTRX, type PartnerKey } from '@nk/blockchain/chain/tron/coin/multiKey'
import { MultiKeyTRXHelper } from '@nk/blockchain/chain/tron/MultiKeyTRXHelper'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import { isBeyondSigning, signsAsPartner } from '@nk/blockchain/multisig/partners'
import type { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import { MainButton } from '../../ui/MainButton'
import { NavBarPage } from '../../ui/BasePage'
import { Address } from '../../ui/Address'
import { AssetPageCreateReturn } from '../../ui/navigation/popReturn'
import { Fact, isShared, Section } from '../multisigDAduriToken/parts'
import { confirmAddresses } from '../payment/questions'
import { notSigned, signByWalletKind } from '../payment/signing'
import { AccountCard, addCoins } from './cells'
import { HoldersPage, type HoldersKind } from './HoldersPage'
import { whyFailed } from '../../ui/whyFailed'

interface CreateParams {
  wallet: WalletAccount
  /** The wallet's own TRX, and their address. */
  coin: BlockChainCoin
  address: string | null
}

/** Collects the partners' addresses, and derives the account's own from them. */
export class CreateMultiKeyTRXPage extends HoldersPage<{ pageParams: CreateParams }> {
  protected kind(): HoldersKind {
    const texts = { rowTitle: _t('MultiKeyTRX.addressTitle'), keyLabel: _t('MultisigEToken.partnerAddress') }
    return {
      holders: 2,
      mostHolders: 5,
      title: _t('MultiKeyTRX.createPageTitle'),
      whoCanPay: _t('MultiKeyTRX.signExplain'),
      ...texts,
    }
  }
  protected ownKey(): string {
    return this.props.pageParams.address ?? ''
  }
  _isAddressDuplicate(address: string): boolean {
    return this.state.rows.filter(({ key }) => Tools.isSameAddress(key, address)).length > 1
  }
  protected problemOf(address: string): string | null {
    if (this._isAddressDuplicate(address)) return _t('MultiKeyTRX.addressRepeat')
    const { coin } = this.props.pageParams
    if (!coin.isValidatdAduriAddress(address)) return _t('paymentETHPage.invalidAddress')
    if (isShared(address)) return _t('MultisigEToken.isMultisigAddress')
    return isBeyondSigning(coin.BelongToChain, address, signsAsPartner) ? _t('MultisigEToken.cannotSign') : null
  }
  protected override _dealReceiptQRCode(address: string, index: number): void {
    if (this.state.rows.some(({ key }) => key === address)) this.showAlert(_t('MultiKeyTRX.addressRepeat'))
    else super._dealReceiptQRCode(address, index)
  }

  async createAddressButtonClicked(): Promise<void> {
    const wallet = this.props.pageParams.wallet as HDWallet
    const partners = this.state.rows.slice(1).map(({ key }) => key)
    if (this.isBusy || !(await confirmAddresses(this, this.props.pageParams.coin, partners))) return
    const password = await this.passwordOf(
      wallet,
      _t('MultiKeyTRX.inputPassword'),
      _t('MultiKeyTRX.inputPwForPrivateKey'),
      _t('coinInformationPage.incorrectPw'),
      _t('coinInformationPage.inCorrectPwMsg'),
    )
    if (password === null) return

    const { rows, signNum: threshold } = this.state
    const keys = rows.map(({ key }) => ({ Address: key, Weight: 1 }))
    const addressIndex = MultiKeyTRXHelper.addressIndexWithKeys(keys, threshold)
    const account = new MultiKeyTRX({ AddressIndex: Number(addressIndex) })
    // Deriving the key stops the screen: the toast must be drawn before
    const derived = this.pause(100).then(() => wallet.addressOfWalletCoin(account, password))
    const ownerAddress = await this.waitFor(derived, { busy: _t('MultiKeyTRX.createing') })
    if (!ownerAddress) return this.showAlert(_t('MultiKeyTRX.createFail'), _t('MultiKeyTRX.createFailMsg'))
    this.pushPage('ConfirmMultiKeyTRXPage', { pageParams: { ownerAddress, keys, threshold, wallet, addressIndex } })
  }

  /** True while the button is disabled. */
  createButtonStatus(): boolean {
    return !this.state.rows.every((row) => this.hasKey(row))
  }
  override renderFoot(): ReactNode {
    const { addressCaveat: caveat } = this.props.pageParams.coin
    return (
      <MainButton
        isReady={!this.createButtonStatus()}
        missing={_t(caveat ? `receiptPage.${caveat}` : 'MultisigEToken.fillInPartners')}
        onPress={() => void this.createAddressButtonClicked()}
      >
        {_t('MultiSigBTC.createButtonTitle')}
      </MainButton>
    )
  }
}

interface Account {
  ownerAddress: string
  keys: readonly PartnerKey[]
  threshold: number
}

function AccountPanel({ ownerAddress, keys, threshold, children }: Account & { children?: ReactNode }) {
  return (
    <>
      <AccountCard address={ownerAddress} threshold={threshold} holders={keys.length}>
        <Fact title={_t('MultiKeyTRX.coinType')}>TRX</Fact>
        {children}
      </AccountCard>
      <Section title={_t('MultiKeyTRX.keys')} />
      <div className="card signatures">
        {keys.map((key) => (
          <Address key={key.Address} text={key.Address} />
        ))}
      </div>
    </>
  )
}

type ConfirmParams = Account & { wallet: WalletAccount; addressIndex: string }

/** Shows the new account, and adds it to the wallet with its USDT. */
export class ConfirmMultiKeyTRXPage extends NavBarPage<{ pageParams: ConfirmParams }> {
  confirmAddressButtonClicked(): void {
    signByWalletKind(RedEvave.CurrentWallet, { HD: (wallet) => this.addTo(wallet) })
  }
  private async addTo(wallet: WalletAccount): Promise<void> {
    const { ownerAddress, keys: Keys, threshold: Threshold, addressIndex: AddressIndex } = this.props.pageParams
    const info = { Address: ownerAddress, Keys, WalletID: wallet.WalletID, Threshold, AddressIndex }
    if (this.isBusy) return
    if (await addCoins(this, wallet, MultiKeyTRXHelper.createCoinWithInfo(info), _t('MultiSigBTC.createAddressErr')))
      this.popToPage('tabAssessmentHome', AssetPageCreateReturn())
  }

  override renderNavigationTitle(): ReactNode {
    return _t('MultiSigBTC.addressConfirm')
  }
  override renderPage(): ReactNode {
    return (
      <>
        <p className="card info">{_t('MultiKeyTRX.notePartners')}</p>
        <AccountPanel {...this.props.pageParams} />
        <ol className="card info steps">
          {_t('MultiKeyTRX.activationNext')
            .split('\n')
            .map((step) => (
              <li key={step}>{step}</li>
            ))}
        </ol>
      </>
    )
  }
  override renderFoot(): ReactNode {
    return (
      <Button block color="primary" onClick={() => this.confirmAddressButtonClicked()}>
        {_t('MultiSigBTC.confirmCreateButton')}
      </Button>
    )
  }
}

/** Gives the partners their permission on the chain. */
export class ActivityMultiKeyTRXPage extends NavBarPage<{ token: MultiKeyTRX }> {
  confirmAddressButtonClicked(): void {
    signByWalletKind(RedEvave.CurrentWallet, { HD: (wallet) => this.askForPassword(wallet as HDWallet) })
  }
  private async askForPassword(wallet: HDWallet): Promise<void> {
    if (this.props.token.isActivity) return
    const question = [_t('QRPaymentPage.inputPassword'), _t('MultiKeyTRX.activityPasswordMsg')] as const
    const password = await this.passwordOf(wallet, ...question, ...notSigned())
    if (password !== null) await this.trySignMuliKeyWithHDWallet(wallet, this.props.token, password)
  }

  async trySignMuliKeyWithHDWallet(wallet: HDWallet, token: MultiKeyTRX, password: string): Promise<void> {
    this.showActivityToast(_t('MultisigEToken.signing'))
    await this.pause(200)
    let hex: string
    try {
      ;({ hex } = await wallet.signMultiKeyTRXUpdatePermissions(token, password))
    } catch (error) {
      this.hideActivityToast()
      return this.showAlert(_t('paymentETHPage.singFail'), `${_t('QRPaymentPage.signFailMsg')}: ${whyFailed(error)}`)
    }
    try {
      await this.waitFor(token.sendActivation(hex), { busy: _t('MultiKeyTRX.activitying') })
    } catch (error) {
      console.log('activate a multi-key account error: ', error)
      return this.toastMessage(_t('MultiKeyTRX.activityErr'))
    }
    this.toastMessage(_t('MultiKeyTRX.activitySuc'), 3000)
    this.runDelay(() => this.popToPage('tabAssessmentHome', AssetPageCreateReturn()), 3000)
  }

  override renderNavigationTitle(): ReactNode {
    return _t('MultiKeyTRX.activityTitle')
  }
  override renderPage(): ReactNode {
    const { token } = this.props
    return (
      <AccountPanel ownerAddress={token.Address ?? ''} keys={token.Keys} threshold={token.Threshold}>
        <Fact title={_t('MultiKeyTRX.activityFee')} isBad>{`${ACTIVATION_FEE} (TRX)`}</Fact>
      </AccountPanel>
    )
  }
  override renderFoot(): ReactNode {
    return (
      <Button block color="primary" onClick={() => this.confirmAddressButtonClicked()}>
        {_t('MultiKeyTRX.confirmActivity')}
      </Button>
    )
  }
}
