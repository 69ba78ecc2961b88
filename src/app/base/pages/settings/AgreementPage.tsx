import { _t } from '@core/globals'
import { NavBarPage } from '../../ui/BasePage'
import { agreements, type Agreement } from './agreements'

abstract class AgreementPage extends NavBarPage {
  protected abstract text(): Agreement

  override renderPage() {
    const { illustrate, protocolText } = this.text()
    return (
      <div tabIndex={0}>
        {illustrate && <p className="card info">{illustrate}</p>}
        {protocolText.map(({ title, items }) => (
          <section key={title} className="card text">
            <h2>{title}</h2>
            {items.map((item) => item && <p key={item}>{item}</p>)}
          </section>
        ))}
      </div>
    )
  }
}

export class UserProtocolPage extends AgreementPage {
  override renderNavigationTitle() {
    return _t('settingPage.userProtocol')
  }
  protected text() {
    return agreements().userAgreement
  }
}

export class UserPrivatePage extends AgreementPage {
  override renderNavigationTitle() {
    return _t('settingPage.privateProtocol')
  }
  protected text() {
    return agreements().privacyPolicy
  }
}
