import type { ReactNode } from 'react'
import { TAG_LENGTH } from '@core/fields'
import { _t } from '@core/globals'
import { chainAddressToHumanAddress } from '@nk/blockchain/chain/blockchainTools'
import { autoTag, type Partner, partnerWallets } from '@nk/blockchain/multisig/partners'
import { BaseDialog } from '../../ui/BaseDialog'
import { TextInputA } from '../../ui/controls'
import { Address } from '../../ui/Address'
import { AccountFacts, isAddressDuplicate, isTagDuplicate, PartnerCard, Section, type TagState } from './parts'

/** An account, or what a code or the chain tells of one. */
interface Info {
  readonly BelongToChain: string
  readonly Address: string
  readonly Threshold: number
  readonly Partners: readonly Partner[]
  readonly Version?: string
  readonly Name?: string
  readonly isConfirmed?: boolean
}
export interface EditedInfo {
  readonly Name: string
  readonly Partners: readonly Partner[]
}

interface Props {
  accountInfo: Info
  /** Each time the user leaves a field. */
  onEditChange?(info: EditedInfo): void
}
interface State {
  accountTag: string
  partnerInfos: readonly (TagState & { readonly Address: string })[]
}

/** An account with its partners; the user gives it a name, and each partner a tag. */
export class MultisigAccountInfoEditDialog extends BaseDialog<Props, State> {
  override state = this.stateOf(this.props.accountInfo)

  private localName(address: string): string | undefined {
    return partnerWallets(this.props.accountInfo.BelongToChain, [{ Address: address }])[0]?.PartnerWallet.Name
  }
  private automaticTag(address: string): string {
    return this.localName(address) ?? autoTag(address)
  }
  private stateOf({ Name = '', Partners }: Info): State {
    const tagged = ({ Address: address, Tag }: Partner) => ({
      Address: address,
      Tag: Tag || this.automaticTag(address),
      isAutoTag: !Tag,
    })
    return { accountTag: Name, partnerInfos: Partners.map(tagged) }
  }

  initEditViewWithInfo(info: Info): void {
    this.setState(this.stateOf(info))
  }
  getCurrentInfo(): EditedInfo {
    const { accountTag, partnerInfos } = this.state
    const Partners = partnerInfos.map(({ Address: address, Tag }) => ({
      Address: address,
      Tag: Tag || autoTag(address),
    }))
    return { Name: accountTag.trim(), Partners }
  }
  private report = () => this.props.onEditChange?.(this.getCurrentInfo())

  private setTag(index: number, Tag: string, then?: () => void): void {
    this.setState(
      ({ partnerInfos }) => ({
        partnerInfos: partnerInfos.with(index, { ...partnerInfos[index]!, Tag, isAutoTag: false }),
      }),
      then,
    )
  }
  private onTagLeft(index: number): void {
    const { partnerInfos } = this.state
    const { Tag } = partnerInfos[index]!
    if (isTagDuplicate(Tag, partnerInfos)) this.setTag(index, `${Tag}(1)`, this.report)
    else this.report()
  }
  private onNameLeft(): void {
    this.setState(({ accountTag }) => ({ accountTag: accountTag.trim() || 'MultiSigAccount' }), this.report)
  }

  override renderPage(): ReactNode {
    const { accountInfo } = this.props
    const { accountTag, partnerInfos } = this.state
    return (
      <>
        <AccountFacts account={accountInfo} />
        <TextInputA
          label={_t('MultisigEToken.accountName')}
          placeholder={_t('MultisigEToken.tagInputPrompt')}
          maxLength={TAG_LENGTH}
          value={accountTag}
          onChangeText={(text) => this.setState({ accountTag: text })}
          onBlur={() => this.onNameLeft()}
        />
        <Section
          title={`${_t('MultisigEToken.partner')}  /  ${_t('MultisigEToken.threshold')}: ${accountInfo.Threshold}`}
        />
        {partnerInfos.map(({ Address: address }, index) => this.renderPartner(address, index))}
      </>
    )
  }
  private renderPartner(address: string, index: number): ReactNode {
    const { partnerInfos } = this.state
    const local = this.localName(address)
    return (
      <PartnerCard
        key={index}
        index={index}
        partners={partnerInfos}
        end={local && <small>{`${_t('MultisigEToken.localWallet')}: ${local}`}</small>}
        onTagChange={(tag) => this.setTag(index, tag)}
        onTagLeft={() => this.onTagLeft(index)}
      >
        <Address text={chainAddressToHumanAddress(this.props.accountInfo.BelongToChain, address)} />
        {isAddressDuplicate(address, partnerInfos) && (
          <small className="is-bad">{_t('MultisigEToken.duplicateAddress')}</small>
        )}
      </PartnerCard>
    )
  }
}
