import { Button } from 'antd-mobile'
import type { ReactNode } from 'react'
import { readShare, type SharedBitcoin, type SharedTron } from '@coldwallet/qr/sharedAddress'
import { _t, RedEvave } from '@core/globals'
import { MultiSigBTCHelper } from '@nk/blockchain/chain/bitcoin/MultiSigBTCHelper'
import { MultiKeyTRXHelper } from '@nk/blockchain/chain/tron/MultiKeyTRXHelper'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import { signsAsPartner } from '@nk/blockchain/multisig/partners'
import { NavBarPage } from '../../ui/BasePage'
import { whyFailed } from '../../ui/whyFailed'
import { AssetPageCreateReturn } from '../../ui/navigation/popReturn'
import { Section, Verdict } from '../multisigDAduriToken/parts'
import { CHECK_LIMIT } from '../multisigDAduriToken/signing'
import { addCoins, isOwnPublicKey, MultiKeyTRXTokenInfoCell, MultiSigTokenInfoCell } from './cells'

/** What a share code offers to the current wallet. */
interface Offer {
  readonly cell: ReactNode
  readonly isPartner: boolean
  readonly isHeld: boolean
  /** Of a code that contradicts itself nothing is shown: where addresses belong there may be a thief's letter. */
  readonly isSound: boolean
  /** Rejects where the chain does. */
  coins(WalletID: string): Promise<BlockChainCoin[]>
}

function initBTCTokenInfo(shared: SharedBitcoin): Offer {
  const { address, redeemScript, signTotal, partners, tag } = shared
  const keys = partners.map(({ pub }) => pub)
  const isSound = MultiSigBTCHelper.isAddressOf(address, redeemScript, keys, signTotal)
  const info = { Address: address, PublicKeys: partners, Tag: tag, SignTotal: signTotal, RedeemScript: redeemScript }
  return {
    cell: <MultiSigTokenInfoCell tokenInfo={shared} />,
    isPartner: keys.some(isOwnPublicKey),
    isHeld: MultiSigBTCHelper.verifyHaveAddress(address),
    isSound,
    async coins(WalletID) {
      if (signTotal === 1) throw new Error(_t('MultiSigBTC.oneSignature'))
      // Only of a sound one, since making the coin stores its partners
      const coin = isSound && MultiSigBTCHelper.createCoinWithInfo({ ...info, WalletID })
      return coin ? [coin] : []
    },
  }
}

function initTRXTokenInfo(shared: SharedTron): Offer {
  const { address, keys, threshold, activeId } = shared
  const isSound = MultiKeyTRXHelper.isAccountOf(address, keys, threshold, activeId)
  const info = { Address: address, Keys: keys, Threshold: threshold }
  return {
    cell: (
      <>
        <p className="card info">{_t('MultiKeyTRX.ownerKeyTip')}</p>
        <MultiKeyTRXTokenInfoCell tokenInfo={shared} />
      </>
    ),
    isPartner: keys.some(({ Address }) => MultiKeyTRXHelper.isSameAddresses(Address)),
    isHeld: MultiKeyTRXHelper.verifyHaveAddress(address),
    isSound,
    async coins(WalletID) {
      const coins = isSound ? MultiKeyTRXHelper.createCoinWithInfo({ ...info, WalletID }) : []
      await coins[0]?.confirmPartners()
      return coins
    },
  }
}

/** A partner's side of a share code. */
export class AddMultiSigTokenPage extends NavBarPage<{ tokenInfo: unknown }> {
  private readonly shared = readShare(this.props.tokenInfo)

  private get offer(): Offer | null {
    const { shared } = this
    return shared && ('keys' in shared ? initTRXTokenInfo(shared) : initBTCTokenInfo(shared))
  }

  async addMultiSigTokenClick(): Promise<void> {
    const { offer } = this
    const wallet = RedEvave.CurrentWallet
    if (!offer || !wallet || this.isBusy) return
    if (offer.isHeld) return this.showAlert(_t('MultiSigBTC.addressRepeatTip'))
    // A finder of the phone could else have the wallet show an address of their own
    if (
      wallet.WalletType === 'HD' &&
      !(await wallet.verifyWalletAccountPassword(_t('MultiSigBTC.joinsYours')).catch(() => null))
    )
      return
    const wait = { busy: _t('MultisigEToken.SyncingData'), limit: CHECK_LIMIT }
    const coins = await this.waitFor(offer.coins(wallet.WalletID), wait).catch(whyFailed)
    if (typeof coins === 'string') return this.showAlert(_t('MultisigEToken.createFail'), coins)
    if (!(await addCoins(this, wallet, coins, _t('MultiSigBTC.addAddressErr')))) return
    this.showAlert(_t('MultiSigBTC.addAddressSuc'), _t('MultiSigBTC.keepPartnersCode'))
    this.popPage(AssetPageCreateReturn())
  }

  /** The keys are those of a coin, which its user may have taken out of the list. */
  private whyNotPartner(): string {
    const wallet = RedEvave.CurrentWallet
    const [symbol, coin] =
      this.shared && 'keys' in this.shared ? ['TRX', wallet?.HoldingChainCoinTRX] : ['BTC', wallet?.HoldingChainCoinBTC]
    return coin ? _t('MultiSigBTC.notPartner') : _t('MultiSigBTC.addCoinFirst').replace('{}', () => symbol)
  }

  override renderNavigationTitle(): ReactNode {
    return _t('MultiSigBTC.addAddressPageTitle')
  }
  override renderPage(): ReactNode {
    const { offer } = this
    if (!offer) return <Verdict title={_t('MultisigEToken.notSupportThisChain')} />
    if (!offer.isSound) return <Verdict title={_t('MultiSigBTC.addAddressErr')} />
    return (
      <>
        {!offer.isPartner && <Verdict title={this.whyNotPartner()} />}
        {offer.isPartner && !signsAsPartner(RedEvave.CurrentWallet!) && (
          <Verdict title={_t('MultisigEToken.noPartnerHere')} />
        )}
        <Section title={_t('coinInformationPage.coinInfoTitle')} />
        <p className="card info">{_t('MultiSigBTC.compareKeys')}</p>
        {offer.cell}
      </>
    )
  }
  override renderFoot(): ReactNode {
    const { offer } = this
    return (
      <Button
        block
        color="primary"
        disabled={!offer?.isPartner || !offer.isSound}
        onClick={() => void this.addMultiSigTokenClick()}
      >
        {_t('MultiSigBTC.addButtonTitle')}
      </Button>
    )
  }
}
