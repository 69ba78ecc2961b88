import { Hash, PenLine, Trash2 } from 'lucide-react'
import { _t } from '@core/globals'
import { WalletDetailInfoPage as Base } from '../base/pages/wallet/WalletDetailInfoPage'
import { ListCell } from '../base/ui/controls'
import { UIMgr } from '../base/ui/navigation/navigation'
import '../base/pages/wallet/wallet.css'

/** The wallet's settings as a plain list. */
export class WalletDetailInfoPage extends Base {
  override pagePopBack() {
    UIMgr.pop()
  }
  override renderPage() {
    const id = this.walletID()
    return (
      <>
        <div className="card">
          <ListCell
            icon={PenLine}
            title={_t('manageWalletPage.walletName')}
            subTitle={<bdi>{this.wallet.Name}</bdi>}
            onPress={() => void this.onEditWalletNameButtonClicked()}
          />
          {id && (
            <ListCell
              icon={Hash}
              title={_t('manageWalletPage.walletID')}
              subTitle={id}
              showArrow={false}
              onPress={() => {}}
            />
          )}
        </div>
        <div className="card">
          {this.renderPinCodeCell()}
          {this.renderObserveCell()}
          {this.renderBackupCell()}
          {this.renderCardPasswordCell()}
        </div>
        <div className="card destroys">
          <ListCell
            icon={Trash2}
            title={_t('manageWalletPage.deleteWallet')}
            onPress={() => void this._onDeleteWalletButtonClicked()}
          />
        </div>
        {this.renderPinPad()}
      </>
    )
  }
  override renderFoot() {
    return null
  }
}
