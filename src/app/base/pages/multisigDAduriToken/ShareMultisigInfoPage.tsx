import type { ReactNode } from 'react'
import { multisigWalletQRCoder } from '@coldwallet/qr/multisig'
import { _t } from '@core/globals'
import type { MultisigAccount } from '@nk/blockchain/multisig/multisigModule'
import { BaseQRCodePage } from '../qr/BaseQRCodePage'
import { AccountFacts } from './parts'

/** The code by which a partner adds the account. */
export class ShareMultisigInfoPage extends BaseQRCodePage<{ account: MultisigAccount }> {
  protected override encode(): string[] {
    return multisigWalletQRCoder.encodeMultisigAccountShareCode(1, this.props.account)
  }
  protected override get message(): ReactNode {
    return <p>{_t('MultisigEToken.scanQRCodeToAddThisAccount')}</p>
  }
  override renderNavigationTitle(): ReactNode {
    return _t('MultisigEToken.shareAccount')
  }
  override renderPage(): ReactNode {
    return (
      <>
        <AccountFacts account={this.props.account} />
        {super.renderPage()}
      </>
    )
  }
}
