import { Button } from 'antd-mobile'
import type { ReactNode } from 'react'
import { TAG_LENGTH } from '@core/fields'
import { _t } from '@core/globals'
import { MultiSigBTCHelper } from '@nk/blockchain/chain/bitcoin/MultiSigBTCHelper'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import { NavBarPage } from '../../ui/BasePage'
import { TextInputA } from '../../ui/controls'
import { AssetPageCreateReturn } from '../../ui/navigation/popReturn'
import { Fact } from '../multisigDAduriToken/parts'
import { AccountCard, addCoins } from './cells'
import { type Holder, HoldersPage, type HoldersKind } from './HoldersPage'

const TagField = ({ tag, onChange }: { tag: string; onChange(tag: string): void }) => (
  <TextInputA
    label={_t('MultiSigBTC.tag')}
    placeholder={_t('MultisigEToken.tagInputPrompt')}
    maxLength={TAG_LENGTH}
    value={tag}
    onChangeText={onChange}
  />
)

interface CreateParams {
  wallet: WalletAccount
  /** Of the wallet's own BTC. */
  publicKey?: string
}

/** Collects the public keys of a new M-of-N address. */
export class CreateMultiSigBTCPage extends HoldersPage<{ pageParams: CreateParams }> {
  protected kind(): HoldersKind {
    const texts = { rowTitle: _t('MultiSigBTC.publicKey'), keyLabel: _t('MultiSigBTC.partnerKey') }
    return {
      holders: 3,
      mostHolders: 16,
      title: _t('MultiSigBTC.createPageTitle'),
      whoCanPay: _t('MultisigEToken.signExplain'),
      ...texts,
    }
  }
  protected ownKey(): string {
    return this.props.pageParams.publicKey ?? ''
  }
  protected problemOf(key: string): string | null {
    const { pointOf } = MultiSigBTCHelper
    const point = pointOf(key)
    if (!point) return _t('MultiSigBTC.invalidKey')
    return this.state.rows.filter((row) => pointOf(row.key) === point).length > 1 ? _t('MultiSigBTC.keyRepeat') : null
  }
  protected override isDone(row: Holder): boolean {
    return !!row.tag.trim() && super.isDone(row)
  }

  /** What the form still waits for. */
  private get missing(): string | null {
    const { rows } = this.state
    if (rows.some(({ key }) => !key)) return _t('MultiSigBTC.addPublicKeyTip')
    if (rows.some(({ tag }) => !tag.trim())) return _t('MultiSigBTC.tagInputPrompt')
    return rows.every((row) => this.hasKey(row)) ? null : _t('MultiSigBTC.addPublicKeyTip')
  }

  createAddressButtonClicked(): void {
    const { rows, signNum: signTotal } = this.state
    const { wallet } = this.props.pageParams
    if (this.missing) return this.showAlert(this.missing)
    const made = this.addressOfRows()
    if (!made) return this.toastMessage(_t('MultiSigBTC.tooManyKeys'), 4000)
    if (MultiSigBTCHelper.isWalletHoldingMultiKeyToken(wallet, made.address))
      return this.showAlert(_t('MultiSigBTC.addressRepeatTip'))
    const partners = rows.map(({ key, tag }) => ({ publicKey: key, tag: tag.trim() }))
    this.pushPage('ConfirmMultiSigPage', { pageParams: { ...made, partners, wallet, signTotal } })
  }
  /** Null when the script would be too long to be spent from. */
  private addressOfRows() {
    const { rows, signNum } = this.state
    const keys = rows.map(({ key }) => key)
    try {
      return MultiSigBTCHelper.addressOfKeys(keys, signNum)
    } catch (error) {
      console.log('create a multisig address error: ', error)
      return null
    }
  }

  protected override renderMore({ tag }: Holder, index: number): ReactNode {
    return <TagField tag={tag} onChange={(text) => this.changeRow(index, { tag: text })} />
  }
  override renderFoot(): ReactNode {
    const { missing } = this
    return (
      <>
        {missing && <small role="status">{missing}</small>}
        <Button block color="primary" onClick={() => this.createAddressButtonClicked()}>
          {_t('MultiSigBTC.createButtonTitle')}
        </Button>
      </>
    )
  }
}

interface ConfirmParams {
  address: string
  /** As they were entered. */
  partners: readonly { publicKey: string; tag: string }[]
  redeemScript: string
  wallet: WalletAccount
  signTotal: number
}

/** Shows the new address, and adds it to the wallet under a tag. */
export class ConfirmMultiSigPage extends NavBarPage<{ pageParams: ConfirmParams }, { tag: string }> {
  override state = { tag: '' }

  async confirmAddressButtonClicked(): Promise<void> {
    const { address: Address, partners, redeemScript, wallet, signTotal } = this.props.pageParams
    const Tag = this.state.tag.trim()
    if (!Tag) return this.showAlert(_t('MultiSigBTC.tagInputPrompt'))
    if (this.isBusy) return
    const script = { PublicKeys: partners, SignTotal: signTotal, RedeemScript: redeemScript }
    const coin = MultiSigBTCHelper.createCoinWithInfo({ Address, Tag, WalletID: wallet.WalletID, ...script })
    if (await addCoins(this, wallet, coin ? [coin] : [], _t('MultiSigBTC.createAddressErr')))
      this.popToPage('tabAssessmentHome', AssetPageCreateReturn())
  }

  override renderNavigationTitle(): ReactNode {
    return _t('MultiSigBTC.addressConfirm')
  }
  override renderPage(): ReactNode {
    const { address, partners, signTotal } = this.props.pageParams
    return (
      <>
        <AccountCard address={address} threshold={signTotal} holders={partners.length}>
          <Fact title={_t('MultiKeyTRX.coinType')}>BTC</Fact>
        </AccountCard>
        <TagField tag={this.state.tag} onChange={(tag) => this.setState({ tag })} />
        <p className="card info">{_t('MultiSigBTC.keepShareCode')}</p>
      </>
    )
  }
  override renderFoot(): ReactNode {
    return (
      <Button block color="primary" onClick={() => void this.confirmAddressButtonClicked()}>
        {_t('MultiSigBTC.confirmCreateButton')}
      </Button>
    )
  }
}
