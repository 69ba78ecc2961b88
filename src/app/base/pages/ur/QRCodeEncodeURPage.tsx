import { Button } from 'antd-mobile'
import { Wallet } from 'lucide-react'
import type { ReactNode } from 'react'
import { _t } from '@core/globals'
import type { UREncoder } from '@coldwallet/ur/offlineWallet'
import { NavBarPage } from '../../ui/BasePage'
import { UIMgr } from '../../ui/navigation/navigation'
import { URQRCode } from '../../ui/qr'

interface Props {
  urEncode: UREncoder
  /** 1 for a wallet's account, 2 for a signature. */
  qrType?: 1 | 2
}

/** Shows a code for the camera of an external wallet. */
export class QRCodeEncodeURPage extends NavBarPage<Props> {
  private get isSignature(): boolean {
    return this.props.qrType !== 1
  }
  override renderNavigationTitle(): ReactNode {
    return _t(this.isSignature ? 'qrURPage.pageSignTitle' : 'qrURPage.pageBindTitle')
  }
  override renderPage(): ReactNode {
    return (
      <>
        <div className="card center">
          <URQRCode urEncode={this.props.urEncode} />
          <p>{_t(this.isSignature ? 'qrURPage.tipSignTitle' : 'qrURPage.tipBindTitle')}</p>
        </div>
        {!this.isSignature && (
          <>
            <h2 className="section">{_t('qrURPage.support')}</h2>
            <div className="card">
              <div className="row setting">
                <span className="tile">
                  <Wallet />
                </span>
                <span className="grow">MetaMask</span>
              </div>
            </div>
          </>
        )}
      </>
    )
  }
  override renderFoot(): ReactNode {
    return (
      this.isSignature && (
        <Button block color="primary" onClick={() => UIMgr.popTo('tabAssessmentHome')}>
          {_t('qrURPage.finish')}
        </Button>
      )
    )
  }
}
