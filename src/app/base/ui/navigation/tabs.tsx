import { ArrowLeftRight, Compass, LayoutGrid, MessageCircle, Wallet, type LucideIcon } from 'lucide-react'
import { useEffect, useRef, useState, useSyncExternalStore } from 'react'
import { addAppEventListener, APP_EVENT, sendAppEvent } from '@core/events'
import { _t, AppConfig, AppSetting, RedEvave } from '@core/globals'
import type { TextKey } from '../../texts'
import { PageBoundary } from './PageBoundary'
import { Popup } from '../Popup'
import { useAppEvent } from '../BasePage'
import { isTab, RoutePage, Still, UIMgr, type Tab } from './navigation'

const tabs: Record<Tab, [LucideIcon, title: TextKey, label?: TextKey]> = {
  tabAssessmentHome: [Wallet, 'tab.wallet'],
  tabDiscovery: [Compass, 'tab.discovery'],
  DExchange: [ArrowLeftRight, 'tab.t2tDex'],
  AiChat: [MessageCircle, 'tab.chat'],
  tabUserHome: [LayoutGrid, 'tab.more', 'tab.moreOfApp'], // the wallet's page has a button of that title, too
}

const hasExchange = () => AppConfig.isSupportT2TDExchange && AppSetting.setting.HasExchangeTab
const onExchangeSwitch = (changed: () => void) => addAppEventListener(APP_EVENT.T2TDExchangeTabSwitch, changed).remove

/** The bottom of the page stack: the tabs, and the drawer over them. */
export function DrawerHomePage() {
  const { scenes, tab: focused, tabs: opened, drawer } = useSyncExternalStore(UIMgr.subscribe, UIMgr.snapshot)
  const { id } = scenes[0]!
  const exchange = useSyncExternalStore(onExchangeSwitch, hasExchange)
  const [attention, setAttention] = useState(false)
  useAppEvent(APP_EVENT.T2TDExchangeTabAttention, setAttention)
  useAppEvent(APP_EVENT.onTablePageChanged, (tab) => tab === 'DExchange' && setAttention(false))

  useEffect(() => {
    if (!exchange && focused === 'DExchange') UIMgr.selectTab('tabAssessmentHome')
  }, [exchange, focused])

  const before = useRef(focused)
  useEffect(() => {
    if (before.current === focused) return
    before.current = focused
    if (focused !== 'tabAssessmentHome') sendAppEvent(APP_EVENT.shouldRecheckPinCode, RedEvave.CurrentWallet)
    sendAppEvent(APP_EVENT.onTablePageChanged, focused)
  }, [focused])

  const isShown: Record<Tab, boolean> = {
    tabAssessmentHome: true,
    tabDiscovery: true,
    DExchange: exchange,
    AiChat: AppConfig.isSupportAiChat,
    tabUserHome: true,
  }
  return (
    <>
      <div className="tabs">
        {Object.entries(opened).map(([name, params]) => (
          <div key={name} className="page" inert={name !== focused} hidden={name !== focused}>
            <PageBoundary>
              <Still still={scenes.length > 1}>{isTab(name) && <RoutePage scene={{ id, name, params }} />}</Still>
            </PageBoundary>
          </div>
        ))}
      </div>
      <nav>
        <div className="tab-bar" role="tablist">
          {Object.entries(tabs).map(([name, [Icon, title, label]]) => {
            if (!isTab(name) || !isShown[name]) return null
            return (
              <button
                key={name}
                type="button"
                role="tab"
                aria-selected={name === focused}
                aria-label={label && _t(label)}
                className={name === 'DExchange' && attention ? 'attention' : undefined}
                onClick={() => UIMgr.selectTab(name)}
              >
                <Icon />
                {_t(title)}
              </button>
            )
          })}
        </div>
      </nav>
      <Popup position="left" visible={drawer} onCancel={UIMgr.drawerClose}>
        <RoutePage scene={{ id, name: 'DrawerMenuPage', params: {} }} />
      </Popup>
    </>
  )
}
