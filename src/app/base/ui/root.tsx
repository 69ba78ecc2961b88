import 'antd-mobile/es/global'
import { useEffect, useReducer, useSyncExternalStore } from 'react'
import { createRoot } from 'react-dom/client'
import { _t, Alert, AppLanguage, AppSetting, install, RedEvave, StoreMgr } from '@core/globals'
import { loadKeyCode } from '@core/keyCode'
import { pause } from '@core/tools'
import { platform } from '@platform'
import { AssetHomePage } from '@app/okuwallet/AssetHomePage'
import { PageLock } from '../pages/home/PageLock'
import type { PageComponent, RouteName } from '../routes'
import { answerSystemBack } from './navigation/back'
import { idle } from './frames'
import { Layer } from './navigation/Layer'
import { PageStack, UIMgr } from './navigation/navigation'
import { Opening } from './Spinner'
import { DrawerHomePage } from './navigation/tabs'
import './look.css'
import './kit.css'

function Root() {
  const [, redraw] = useReducer((n: number) => n + 1, 0)
  useEffect(() => {
    const page = 'root'
    AppLanguage.addRefreshFunc({ page, refreshFunc: redraw })
    return () => AppLanguage.removeRefreshFunc(page)
  }, [])
  const { textLanguage } = AppLanguage
  useEffect(() => void (document.documentElement.lang = textLanguage), [textLanguage])
  const isOpening = useSyncExternalStore(UIMgr.subscribe, () => UIMgr.snapshot().isOpening)
  return (
    <>
      <PageStack bottom={<DrawerHomePage />} />
      <PageLock />
      {isOpening && (
        <Layer className="toast-layer" role="status" aria-label={_t('common.loading')}>
          <Opening />
        </Layer>
      )}
    </>
  )
}

// The kit's dialogs and the table of all pages come after the first screen
const loadRoutes = () => import('../routes')
const loadPrompts = () => import('./prompts')

/** Once for each loss: the user can do no more than know of it. */
function tellLosses() {
  const losses = StoreMgr.losses().join(' ')
  if (losses === AppSetting.setting.LossesTold) return
  AppSetting.setAppSetting({ LossesTold: losses })
  if (losses) Alert(_t('common.partUnreadable'))
}

/** So that everyday pages open at once, and the app without a connection. */
async function loadPages() {
  await Promise.all([loadPrompts(), loadKeyCode()]).catch(() => {})
  tellLosses()
  await AppLanguage.loadAll().catch(() => {})
  const { everydayPages } = await loadRoutes().catch(() => ({ everydayPages: [] }))
  for (const name of everydayPages) {
    await pause(100)
    await idle(2000)
    await UIMgr.load(name).catch(() => {}) // tried again when it is opened
  }
  await platform.offline.keepApp().catch((error: unknown) => console.error('the app is not kept offline: ', error))
}

/** The keyboard leaves when the user turns to something else than a field or a button. */
function blurField({ target }: Event) {
  const { activeElement } = document
  const staysOpen = target instanceof Element && target.closest('input, textarea, button, a, [role]')
  if (!staysOpen && activeElement instanceof HTMLElement) activeElement.blur()
}

/** Without them a page still shows what doesn't need them, such as the backup words. */
const readHistories = () =>
  StoreMgr.readHistories().catch((error: unknown) => console.error("the histories can't be read: ", error))

/** What may be needed anywhere but on the first screen. */
const loadTheRest = () => Promise.all([import('./kitSetup'), AppLanguage.loadWhole(), RedEvave.loadTools()])

async function loadPage(name: Exclude<RouteName, 'DrawerHomePage'>): Promise<PageComponent> {
  const page = loadRoutes().then(({ pageOfRoute, isOfPayments }) =>
    Promise.all([pageOfRoute(name), isOfPayments(name) && readHistories()]),
  )
  return (await Promise.all([page, loadTheRest()]))[0][0]
}

/** Draws the app. The services must be there. */
export function drawRoot(element: HTMLElement): void {
  UIMgr.pages.set(UIMgr.HomePage, AssetHomePage)
  UIMgr.loadPage = loadPage
  install({
    Alert: async (...question) => (await loadPrompts()).showAlert(...question),
    // After a password the code of the ciphers is needed next
    passwordPrompt: async (...question) =>
      (await Promise.all([loadPrompts(), loadKeyCode()]))[0].passwordPrompt(...question),
  })
  answerSystemBack()
  addEventListener('pointerdown', blurField, { passive: true })
  createRoot(element).render(<Root />)
  void idle(2000).then(readHistories) // after the first questions for the amounts
  setTimeout(loadPages, 2000)
}
