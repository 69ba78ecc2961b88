import type { ReactNode } from 'react'
import { _t } from '@core/globals'
import { Tools } from '@core/tools'
import { multisigWalletQRCoder } from '@coldwallet/qr/multisig'
import type { nstAdminAction } from '@nk/blockchain/chain/evm/stableTokenV2/action'
import {
  type ActionCandidate,
  type AdminSignRequest,
  checkAdminAction,
} from '@nk/blockchain/chain/evm/stableTokenV2/check'
import type { Checked } from '@nk/blockchain/multisig/check'
import type { NorvikDAduriMultisigTxOrder as Order } from '@nk/blockchain/multisig/order'
import { CoSignerPage, type CoSignerSubject } from '../../multisigDAduriToken/CoSignerPage'
import { AddressFact, Fact, NonceFact } from '../../multisigDAduriToken/parts'
import { type CollectionSubject, SignatureCollectionPage } from '../../multisigDAduriToken/SignatureCollectionPage'
import { confirmAddresses } from '../../payment/questions'
import { type Field, Fields, text } from '../parts'
import { fieldsOfClaim, viewOf } from './actions'
import { NSTV2PageTools } from './NSTV2PageTools'

interface FactsProps {
  name: string
  chain: string | null
  role: unknown
  fields: readonly Field[]
  children?: ReactNode
}

function Facts({ name, chain, role, fields, children }: FactsProps) {
  return (
    <div className="card facts">
      <div className="subject">
        <div>
          <b>{name}</b>
          <small>{[NSTV2PageTools.adminRoleNameFromTag(role), chain].filter(Boolean).join(' · ')}</small>
        </div>
      </div>
      <Fields fields={fields} />
      {children}
    </div>
  )
}

/** A symbol proves nothing: the token shows its contract. */
function ActionFacts({ action, children }: { action: nstAdminAction; children: ReactNode }) {
  const { BelongToChain: chain, Symbol, ContractAddress, Address } = action.BelongToToken
  return (
    <Facts {...viewOf(action)} chain={chain} role={action.BelongToAdmin.AdminRoleTag}>
      <AddressFact title={`${_t('MultisigEToken.contract')} · ${Symbol}`} chain={chain} address={ContractAddress!} />
      <AddressFact title={text('actingAccount')} chain={chain} address={Address!} />
      {children}
    </Facts>
  )
}

export class CollectDAduriMultisigAdminActionSignPage extends SignatureCollectionPage<{ adminAction: nstAdminAction }> {
  protected get subject(): CollectionSubject {
    const { adminAction: action } = this.props
    const order = action.ActionTxSigOrder!
    return {
      order,
      title: text('adminAction'),
      deleteQuestion: [text('deleteOrder'), text('deleteOrderWarning')],
      renderInfo: ({ currentNonce }) => (
        <ActionFacts action={action}>
          <NonceFact nonce={order.Transaction?.Nonce ?? 0} current={currentNonce} />
          <Fact title={_t('MultisigEToken.createTime')}>{Tools.formatTimeStamp(order.CreateTime)}</Fact>
        </ActionFacts>
      ),
      encode: () => multisigWalletQRCoder.encodeMultisigAdminActionSignRequestCode(1, action),
      onSent: ({ Hash }) => action.hadSendExecTransaction(Hash),
      remove: () => action.discard(),
    }
  }
}

export class SignDAduriMultisigAdminActionPage extends CoSignerPage<AdminSignRequest, Checked<ActionCandidate>> {
  protected get subject(): CoSignerSubject<AdminSignRequest, Checked<ActionCandidate>> {
    return {
      title: text('multisigActionSig'),
      check: checkAdminAction,
      renderChecked: ({ action, nonce }) => (
        <ActionFacts action={action}>
          <Fact title="Nonce">{nonce}</Fact>
        </ActionFacts>
      ),
      renderClaim: ({ BelongToChain, AdminAction: claim }) => (
        <Facts
          name={NSTV2PageTools.actionTypeToString(claim)}
          chain={BelongToChain}
          role={claim.Admin}
          fields={fieldsOfClaim(claim)}
        />
      ),
    }
  }
  override onSignOrderButtonClicked(order: Order): void {
    const { BelongToToken: token, ToAddress, ChangeToAddress } = this.state.match!.action
    const to = ToAddress ?? ChangeToAddress
    const agreed = to ? confirmAddresses(this, token, [token.toHumanAddress(to)]) : Promise.resolve(true)
    void agreed.then((goesOn) => goesOn && super.onSignOrderButtonClicked(order))
  }
}
