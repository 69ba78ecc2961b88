import { Button } from 'antd-mobile'
import { CircleCheck } from 'lucide-react'
import { createRef, type ReactNode } from 'react'
import type { SharedAccount } from '@coldwallet/qr/multisig'
import { _t, RedEvave } from '@core/globals'
import { chainAddressToMachineAddress, isValidatdAduriAddress } from '@nk/blockchain/chain/blockchainTools'
import type { AccountInfo, MultisigAccount } from '@nk/blockchain/multisig/multisigModule'
import { isSameSetting, isSoundSetting } from '@nk/blockchain/multisig/network'
import { autoName, partnerWallets } from '@nk/blockchain/multisig/partners'
import type { TextKey } from '../../texts'
import { NavBarPage } from '../../ui/BasePage'
import { MultisigAccountInfoEditDialog } from './MultisigAccountInfoEditDialog'
import { Verdict } from './parts'
import { CHECK_LIMIT, Checking } from './signing'
import { whyFailed } from '../../ui/whyFailed'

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

interface State {
  /** What the chain says of the account; `problem` where that can't be added. */
  chain: { readonly info: Offer } | { readonly problem: string } | null
}
type Offer = Omit<AccountInfo, 'Name'> & { readonly BelongToChain: string; readonly Name?: string }

/** Puts an account that exists on the chain into the list of wallets. A code is only a claim: the chain is asked first. */
export class BindDAduriMultisigAccountPage extends NavBarPage<Props, State> {
  override state: State = { chain: null }
  private readonly problem = problemOf(this.props.accountInfo)
  private readonly module = RedEvave.Blockchain.multisigModuleOfChain(this.props.accountInfo?.BelongToChain ?? '')
  private readonly editView = createRef<MultisigAccountInfoEditDialog>()

  override componentDidMount(): void {
    super.componentDidMount()
    const leave = { text: _t('common.cancel'), style: 'cancel', onPress: () => this.popPage() } as const
    if (this.problem) this.showAlert(_t('sendTxPage.err'), _t(this.problem), leave)
    else void this.askChain()
  }

  private async askChain(): Promise<void> {
    this.setState({ chain: null })
    const asked = this.offerOf(this.props.accountInfo!).catch((error: unknown) => ({ problem: whyFailed(error) }))
    const late = (chain: State['chain']) => this.setState({ chain })
    late(await this.waitFor(asked, { limit: CHECK_LIMIT, late }).catch(() => ({ problem: _t('common.timeout') })))
  }
  private async offerOf(shared: NonNullable<Props['accountInfo']>): Promise<State['chain']> {
    const { BelongToChain } = this.module!
    const onChain = await this.module!.accountAt(shared.Address)
    if (!onChain) return { problem: _t('MultisigEToken.notOnChain') }
    if (!isSameSetting(shared, onChain)) return { problem: _t('MultisigEToken.falseCode') }
    const { Version, Threshold } = onChain
    const held = this.held
    const Partners = shared.Partners.map(
      (address) => held?.partnerOfAddress(address) ?? { Address: chainAddressToMachineAddress(BelongToChain, address) },
    )
    const { Address } = shared
    return { info: { BelongToChain, Address, Partners, Threshold, Version, isConfirmed: true, Name: held?.Name } }
  }
  private get held(): MultisigAccount | null {
    return this.module?.heldAccount(this.props.accountInfo?.Address ?? '') ?? null
  }

  /** A held object stays, with its coins and orders. */
  async _onBindMultisigAccountButtonClicked(info: Offer): Promise<void> {
    const { Name, Partners } = this.editView.current!.getCurrentInfo()
    const edited = { ...info, Name: Name || autoName(info.Address), Partners }
    const { held } = this
    if (held) {
      held.changeInfo(edited)
      return this.finish(held)
    }
    try {
      const account = await this.waitFor(this.module!.addAccount(edited), {
        busy: _t('MultisigEToken.CreatingLocalAccount'),
      })
      this.toastMessage(_t('MultisigEToken.createSuccess'), 1000)
      this.runDelay(() => this.finish(account), 1000)
    } catch (error) {
      this.showAlert(_t('MultisigEToken.createFail'), whyFailed(error))
    }
  }
  private finish(account: MultisigAccount): void {
    RedEvave.CurrentWallet = account
    this.runInCurrentScene(() => this.pagePopBack())
  }

  override renderNavigationTitle(): ReactNode {
    return _t('MultisigEToken.addSharedAccount')
  }
  override renderPage(): ReactNode {
    const { chain } = this.state
    if (this.problem) return null
    if (!chain) return <Checking text={_t('MultisigEToken.SyncingData')} />
    if ('problem' in chain) return <Verdict title={_t('MultisigEToken.createFail')} text={chain.problem} />
    const { info } = chain
    return (
      <>
        {this.held && <Verdict icon={CircleCheck} title={_t('MultisigEToken.hadAddAccount')} />}
        {partnerWallets(info.BelongToChain, info.Partners).length === 0 && (
          <Verdict title={_t('MultisigEToken.noPartnerHere')} />
        )}
        {!this.held && <p className="card info">{_t('MultiSigBTC.compareKeys')}</p>}
        <MultisigAccountInfoEditDialog ref={this.editView} accountInfo={info} />
      </>
    )
  }
  override renderFoot(): ReactNode {
    const { chain } = this.state
    if (!chain) return null
    if ('problem' in chain)
      return (
        <Button block color="primary" onClick={() => void this.askChain()}>
          {_t('MultisigEToken.checkAgain')}
        </Button>
      )
    return (
      <Button block color="primary" onClick={() => void this._onBindMultisigAccountButtonClicked(chain.info)}>
        {_t(this.held ? 'common.ok' : 'MultisigEToken.addSharedAccount')}
      </Button>
    )
  }
}
