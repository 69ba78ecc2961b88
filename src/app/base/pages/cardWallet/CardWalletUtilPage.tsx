import { CreditCard, Hash, Nfc, RotateCcw, ScanSearch, WandSparkles, type LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import type { RenderCardWalletUtilCellTag } from '@app/okuwallet/baseAppConfig'
import { _t, AppConfig } from '@core/globals'
import { NFCManager } from '@nk/blockchain/card/nfcManager'
import type { Destination } from '../../routes'
import type { TextKey } from '../../texts'
import { NavBarPage } from '../../ui/BasePage'
import { EmptyView, ListCell } from '../../ui/controls'

type Tag = keyof typeof RenderCardWalletUtilCellTag
const forCard = { aimWalletType: 'DUD' } as const

const tools: Record<Tag, readonly [icon: LucideIcon, title: TextKey, opens: Destination]> = {
  CreateCard: [CreditCard, 'settingPage.createCardWallet', ['GenerateMnemonicPage', forCard]],
  AutoCreateCard: [WandSparkles, 'settingPage.autoCreateCardWallet', ['CreateCardWalletPage', {}]],
  RecoverCard: [RotateCcw, 'settingPage.recoverCardWallet', ['InputMnemonicPage', forCard]],
  ResetCard: [Hash, 'settingPage.recoverCardNumber', ['RecoverBlankCardPage', {}]],
  CheckCard: [ScanSearch, 'settingPage.checkCardWallet', ['ObserveCardWalletBalancePage', {}]],
}

/** All tools but one write to a card. */
const isOffered = (tag: Tag) =>
  Object.hasOwn(tools, tag) && (tag === 'CheckCard' ? NFCManager.supported : NFCManager.supportWriting)

/** The card tools that the build lists and the phone can run. */
export class CardWalletUtilPage extends NavBarPage {
  override renderNavigationTitle(): ReactNode {
    return _t('settingPage.cardWalletUtil')
  }
  override renderPage(): ReactNode {
    if (!NFCManager.supported)
      return <EmptyView icon={Nfc} title={_t('nfcManager.notSupported')} text={_t('nfcManager.notSupportedMsg')} />
    const rows = AppConfig.AppKSCWUtilCellConfig.filter(isOffered).map((tag) => this._renderOfTag(tag))
    return rows.length > 0 && <div className="card">{rows}</div>
  }
  _renderOfTag(tag: Tag): ReactNode {
    const [icon, title, opens] = tools[tag]
    return <ListCell key={tag} icon={icon} title={_t(title)} onPress={() => this.openPage(opens)} />
  }
}
