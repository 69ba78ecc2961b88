import { _t, AppConfig } from '@core/globals'
import { BasePage } from '../../ui/BasePage'
import { menuRows, type MenuRow } from './menuRows'

const isThere = ({ route }: MenuRow) => route !== undefined

/** The user's pages as buttons in four columns, row by row as the build lists them. */
export class UserHomeGridPage extends BasePage {
  override renderPage() {
    const rows = AppConfig.UserHomePageMenuConfig.map((tags) => tags.map((tag) => menuRows[tag]))
    return (
      <>
        <header className="header deep">
          <h1 className="total">
            <img src="/icon.svg" alt={AppConfig.AppName} width="66" />
          </h1>
        </header>
        <main className="body">
          {rows
            .filter((row) => row.some(isThere))
            .map((row, i) => (
              <div key={i} className="card tiles">
                {row.map((entry) => (isThere(entry) ? this._renderSettingButton(entry) : <span key={entry.title} />))}
              </div>
            ))}
        </main>
      </>
    )
  }

  _renderSettingButton({ icon: Icon, title, route }: MenuRow) {
    return (
      <button key={title} type="button" onClick={() => route && this.pushPage(route)}>
        <span className="tile">
          <Icon />
        </span>
        {_t(title)}
      </button>
    )
  }
}
