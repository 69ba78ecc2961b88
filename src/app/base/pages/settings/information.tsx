import { MessageCircle, Phone, Users } from 'lucide-react'
import { _t, AppConfig, RedEvave } from '@core/globals'
import { Tools } from '@core/tools'
import { NavBarPage } from '../../ui/BasePage'
import { EmptyView } from '../../ui/controls'
import { menuRows, type MenuTag } from './menuRows'
import './settings.css'

/** With `showDebugMsg`, what the support asks for. */
export class AboutUsPage extends NavBarPage<{ showDebugMsg?: boolean }> {
  override renderNavigationTitle() {
    return _t('settingPage.about')
  }
  override renderPage() {
    if (this.props.showDebugMsg) return this._showDebugView()
    return <EmptyView icon={menuRows.About.icon} title={AppConfig.AppName} text={AppConfig.AppVersion} />
  }
  private _showDebugView() {
    return <p className="card log">{`ID: ${RedEvave.PushNotifyMgr?.GETUI_CID ?? null}\n${Tools.AppDebugLog}`}</p>
  }
}

const contacts = { qq: Users, wechat: MessageCircle, phone: Phone }

export class OnlineServerPage extends NavBarPage {
  override renderNavigationTitle() {
    return _t('userHomePage.customerService')
  }
  override renderPage() {
    return (
      <div className="card">
        {(['qq', 'wechat', 'phone'] as const).map((way) => {
          const Icon = contacts[way]
          return (
            <div key={way} className="row setting contact">
              <span className="tile">
                <Icon />
              </span>
              <span className="grow">{_t(`onlineServerPage.${way}`)}</span>
              <small>{AppConfig.Settings.customerService[way] || '–'}</small>
            </div>
          )
        })}
      </div>
    )
  }
}

/** A page that has its row's title and no content yet. */
const blank = (tag: MenuTag) =>
  class extends NavBarPage {
    override renderNavigationTitle() {
      return _t(menuRows[tag].title)
    }
    override renderPage() {
      return <EmptyView icon={menuRows[tag].icon} title={_t('settingPage.nothingHere')} />
    }
  }

export const FeedbackPage = blank('Feedback')
export const HelpPage = blank('Help')
export const AddressBookPage = blank('AddressBook')
