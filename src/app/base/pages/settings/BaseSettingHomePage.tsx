import { APP_EVENT } from '@core/events'
import { _t, AppSetting } from '@core/globals'
import { NavBarPage } from '../../ui/BasePage'
import { ListCell, SwitcherListCell } from '../../ui/controls'
import { UIMgr } from '../../ui/navigation/navigation'
import { menuRows, type MenuTag } from './menuRows'

const TAPS_TO_DEBUG = 6

/** A menu: its subclass says which rows stand in which card. */
export class BaseSettingHomePage<P = object> extends NavBarPage<P> {
  private _debugCount = 0

  override componentDidMount() {
    super.componentDidMount()
    this.addEvent(APP_EVENT.appSettingChanged, () => this.refreshPage())
  }

  protected renderMenu(...cards: (readonly MenuTag[])[]) {
    return cards
      .map((tags) => tags.map((tag) => this._renderMenuCellOfTag(tag)).filter(Boolean))
      .filter((rows) => rows.length > 0)
      .map((rows, i) => (
        <div key={i} className="card">
          {rows}
        </div>
      ))
  }

  /** Nothing for an unknown tag, or for what the build lacks. */
  _renderMenuCellOfTag(tag: MenuTag) {
    if (!Object.hasOwn(menuRows, tag)) return null
    const { icon, title, value, route, setting, onSwitched, isOffered } = menuRows[tag]
    if (isOffered?.() === false) return null
    const row = { icon, title: _t(title), subTitle: value?.() }
    if (setting) {
      const onSwitch = (on: boolean) => {
        AppSetting.setAppSetting({ [setting]: on })
        onSwitched?.(on)
      }
      return <SwitcherListCell key={tag} {...row} isToggleOn={AppSetting.setting[setting]} onSwitch={onSwitch} inMenu />
    }
    return <ListCell key={tag} {...row} showArrow={!!route} onPress={() => this.onMenuCellClicked(tag)} />
  }

  protected onMenuCellClicked(tag: MenuTag) {
    const { route } = menuRows[tag]
    if (tag === 'Version') this._debugCount++
    if (route === 'AboutUsPage') UIMgr.push(route, { showDebugMsg: this._debugCount > TAPS_TO_DEBUG })
    else if (route) UIMgr.push(route)
  }
}
