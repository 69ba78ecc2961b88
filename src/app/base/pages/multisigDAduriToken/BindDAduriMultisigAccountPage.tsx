import { Button } from 'antd-mobile'
import { CircleCheck } from 'lucide-react'
import { createRef, type ReactNode } from 'react'
import type { SharedAccount } from '@coldwallet/qr/multisig'
import { _t, RedEvave } from '@core/globals'
import { reasonOf } from '@core/tools'
import { chainAddressToMachineAddress, isValidatdAduriAddress } from '@nk/blockchain/chain/blockchainTools'
import { autoName, type MultisigAccount } from '@nk/blockchain/multisig/multisigModule'
import { isSoundSetting } from '@nk/blockchain/multisig/network'
import type { TextKey } from '../../texts'
import { NavBarPage } from '../../ui/BasePage'
import { type EditedInfo, MultisigAccountInfoEditDialog } from './MultisigAccountInfoEditDialog'
import { Verdict } from './parts'

interface Props {
  /** From a partner's code, or with its version from the list of accounts on the chain. */
  accountInfo: (SharedAccount & { readonly Version?: string }) | null
}

function problemOf(info: SharedAccount | null): TextKey | null {
  if (!info) return 'MultisigEToken.invalidParams'
  const { BelongToChain: chain, Address, Partners } = info
  if (!chain || !RedEvave.Blockchain.multisigModuleOfChain(chain)) return 'MultisigEToken.notSupportThisChain'
  const isSound =
    Partners.length > 1 &&
    isSoundSetting(info) &&
    [Address, ...Partners].every((address) => isValidatdAduriAddress(chain, address))
  return isSound ? null : 'MultisigEToken.invalidParams'
}

/** Puts an account that exists on the chain into the list of wallets. */
export class BindDAduriMultisigAccountPage extends NavBarPage<Props> {
  private readonly problem = problemOf(this.props.accountInfo)
  private readonly offer = this.problem ? null : this.offerOf(this.props.accountInfo!)
  private readonly editView = createRef<MultisigAccountInfoEditDialog>()

  private offerOf(shared: NonNullable<Props['accountInfo']>) {
    const module = RedEvave.Blockchain.multisigModuleOfChain(shared.BelongToChain!)!
    const { BelongToChain } = module
    const held = module.heldAccount(shared.Address)
    const partnerOf = (address: string) =>
      held?.partnerOfAddress(address) ?? { Address: chainAddressToMachineAddress(BelongToChain, address) }
    const info = { ...shared, BelongToChain, Name: held?.Name, Partners: shared.Partners.map(partnerOf) }
    return { module, info, held, isSame: !!held?.hasSetting(shared) }
  }

  override componentDidMount(): void {
    super.componentDidMount()
    const leave = { text: _t('common.cancel'), style: 'cancel', onPress: () => this.popPage() } as const
    if (this.problem) this.showAlert('Error', _t(this.problem), leave)
  }

  _onBindMultisigAccountButtonClicked(): void {
    const { info, held, isSame } = this.offer!
    const { Name, Partners } = this.editView.current!.getCurrentInfo()
    const edited = { Name: Name || autoName(info.Address), Partners }
    if (!held) return void this.add(edited)
    // The held object stays, with its coins and orders
    const update = () => {
      held.changeInfo({ ...edited, Threshold: info.Threshold })
      this.finish(held)
    }
    if (isSame) return update()
    this.showAlert(
      _t('MultisigEToken.hadAddAccount'),
      _t('MultisigEToken.hadAddAccountButDiffWarning'),
      { text: _t('common.cancel'), style: 'cancel' },
      { text: _t('MultisigEToken.addSharedAccount'), onPress: update },
    )
  }
  private async add(edited: EditedInfo): Promise<void> {
    const { module, info } = this.offer!
    try {
      const account = await this.waitFor(module.addAccount({ ...info, ...edited }), {
        busy: _t('MultisigEToken.CreatingLocalAccount'),
      })
      this.toastMessage(_t('MultisigEToken.createSuccess'), 1000)
      this.runDelay(() => this.finish(account), 1000)
    } catch (error) {
      const failed = _t('MultisigEToken.createFail')
      this.showAlert(failed, `${failed}: ${reasonOf(error)}`)
    }
  }
  private finish(account: MultisigAccount): void {
    RedEvave.CurrentWallet = account
    this.popPage()
  }

  override renderNavigationTitle(): ReactNode {
    return _t('MultisigEToken.addSharedAccount')
  }
  override renderPage(): ReactNode {
    if (!this.offer) return null
    const { info, held, isSame } = this.offer
    const title = _t('MultisigEToken.hadAddAccount')
    return (
      <>
        {isSame && <Verdict icon={CircleCheck} title={title} />}
        {held && !isSame && <Verdict title={title} text={_t('MultisigEToken.hadAddAccountButDiffWarning')} />}
        <MultisigAccountInfoEditDialog ref={this.editView} accountInfo={info} />
      </>
    )
  }
  override renderFoot(): ReactNode {
    return (
      this.offer && (
        <Button block color="primary" onClick={() => this._onBindMultisigAccountButtonClicked()}>
          {_t(this.offer.isSame ? 'common.ok' : 'MultisigEToken.addSharedAccount')}
        </Button>
      )
    )
  }
}
