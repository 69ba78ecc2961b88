import { expect, test } from 'vitest'
import { explorer } from '../../dev/explorer.ts'
import { openApp } from '../app'
import { forgetNewerFeatures } from '../olderBrowser'

test('a covered page hears events but does not navigate, and gets its result once the way back has ended', async () => {
  const { page } = await openApp({ full: true })
  await page.getByRole('tab', { name: 'More' }).waitFor()
  await page.evaluate(() => {
    class Listener extends core.BasePage<{ answer?: string }> {
      heard = 0
      override componentDidMount() {
        super.componentDidMount()
        this.addEvent(core.APP_EVENT.refreshChainHomePage, () => {
          this.heard++
          this.refreshPage()
          this.pushPage('FeedbackPage')
        })
      }
      override renderPage() {
        return `heard ${this.heard}, answer ${this.props.answer}`
      }
    }
    core.UIMgr.pages.set('HelpPage', Listener).set('FeedbackPage', core.BasePage)
    core.UIMgr.push('HelpPage')
    core.UIMgr.push('UserProtocolPage')
    core.sendAppEvent(core.APP_EVENT.refreshChainHomePage)
  })
  const listener = page.getByText('heard')
  await page.getByRole('heading', { name: 'User agreement' }).waitFor()
  await page.evaluate(() => core.sendAppEvent(core.APP_EVENT.refreshChainHomePage))
  expect(await listener.textContent()).toBe('heard 1, answer undefined')
  expect(await page.evaluate(() => core.UIMgr.currentScene)).toBe('UserProtocolPage')

  await page.clock.install()
  await page.clock.pauseAt(Date.now() + 60_000)
  await page.evaluate(() => core.UIMgr.pop({ answer: 'yes' }))
  await page.clock.runFor(790)
  expect(await listener.textContent()).toBe('heard 1, answer undefined')
  await page.clock.runFor(10)
  await page.getByText('answer yes').waitFor()
})

test('a password prompt hands over what was typed, and back counts as cancel', async () => {
  const { page } = await openApp({ full: true })
  const ask = () =>
    page.evaluate(() =>
      core.passwordPrompt('Sign').then(
        (text) => `typed ${text}`,
        (reason: unknown) => reason,
      ),
    )
  const field = page.getByRole('textbox', { name: 'Password' })
  const answers = [ask()]
  await field.fill('secret')
  await field.press('Enter')
  await field.waitFor({ state: 'detached' })
  answers.push(ask())
  await field.fill('half')
  await page.goBack()
  await field.waitFor({ state: 'detached' })
  expect(await Promise.all(answers)).toEqual(['typed secret', 'cancel'])
})

test('the system’s back request closes what is on top, one thing at a time', async () => {
  const { page } = await openApp()
  const [more, agreement] = [
    page.getByRole('tab', { name: 'More' }),
    page.getByRole('button', { name: 'User agreement' }),
  ]
  await more.click()
  await agreement.click()
  await page.getByRole('button', { name: 'Back' }).click()
  await agreement.click() // after a way back by button the browser's history is longer than the stack
  await page.getByText('Your backup words and passwords').waitFor()
  await page.goBack()
  await page.getByText('Privacy policy').click()
  await page.getByText('What the app sends').waitFor()
  await page.goBack()
  await page.getByText('Version').waitFor()
  expect(await page.locator('.page .page').count()).toBe(2)
})

test('back slides the page away, unless the finger has done so, as on iPhones', async () => {
  const { page } = await openApp()
  await page.getByRole('tab', { name: 'More' }).click()
  for (const byFinger of [false, true]) {
    await page.getByRole('button', { name: 'User agreement' }).click()
    await page.getByText('Your backup words and passwords').waitFor()
    const slides = page.evaluate((value) => {
      Object.defineProperty(PopStateEvent.prototype, 'hasUAVisualTransition', { value, configurable: true })
      return new Promise((resolve) =>
        addEventListener('popstate', () => resolve(document.documentElement.matches(':active-view-transition'))),
      )
    }, byFinger)
    await page.goBack()
    expect(await slides).toBe(!byFinger)
  }
})

test('nobody leaves a busy page by the system’s back request, however often it comes', async () => {
  const { page } = await openApp({ full: true })
  await page.evaluate(() => {
    class Busy extends core.BasePage {
      override componentDidMount() {
        super.componentDidMount()
        this.showActivityToast('Asking')
        this.addEvent(core.APP_EVENT.refreshChainHomePage, () => this.hideActivityToast())
      }
    }
    core.UIMgr.pages.set('HelpPage', Busy)
    core.UIMgr.push('HelpPage')
  })
  const scene = () => page.evaluate(() => core.UIMgr.currentScene)
  const busy = page.getByText('Asking')
  await busy.waitFor()
  for (let request = 0; request < 4; request++) {
    const restored = page.evaluate(() => {
      const entry = history.state
      return new Promise<void>((resolve) =>
        addEventListener('popstate', function heard({ state }) {
          if (state !== entry) return
          removeEventListener('popstate', heard)
          resolve()
        }),
      )
    })
    await page.goBack()
    await restored
  }
  expect(await scene()).toBe('HelpPage')
  await page.evaluate(() => core.sendAppEvent(core.APP_EVENT.refreshChainHomePage))
  await busy.waitFor({ state: 'detached' })
  await page.goBack()
  await expect.poll(scene).toBe('tabAssessmentHome')
})

test('a page that is slow to come shuts off the one below, and back turns away from it', async () => {
  const { page } = await openApp({ full: true })
  await page.getByRole('tab', { name: 'More' }).click()
  await page.evaluate(() => (core.UIMgr.loadPage = () => new Promise(() => {})))
  const language = await page.getByRole('button', { name: 'Language' }).elementHandle() // a locator would wait
  await language!.press('Enter')
  await page.waitForFunction(() => document.activeElement?.matches(':has(> .opening)'))
  await page.keyboard.press('Enter')
  await language!.evaluate((button: HTMLElement) => button.click())
  expect(await page.evaluate(() => core.UIMgr.depth)).toBe(1)
  await page.goBack()
  await page.waitForFunction(() => document.activeElement?.textContent.startsWith('Language'))
  expect(await page.evaluate(() => core.UIMgr.currentScene)).toBe('tabUserHome')
})

test('a message shows above an open sheet, which is the only thing to reach', async () => {
  const { page } = await openApp({ full: true })
  await page.evaluate(() => {
    class Sheets extends core.BasePage {
      override componentDidMount() {
        super.componentDidMount()
        this.showPrompt('The sheet')
        this.toastMessage('The message', 60_000)
      }
    }
    core.UIMgr.pages.set('HelpPage', Sheets)
    core.UIMgr.push('HelpPage')
  })
  await page.getByRole('status').getByText('The message').click() // which fails for what is covered
  const isShutOff = (text: string) => page.getByText(text).evaluate((element) => element.closest('[inert]') !== null)
  expect([await isShutOff('The message'), await isShutOff('The sheet'), await isShutOff('Add a wallet')]).toEqual([
    false,
    false,
    true,
  ])
})

test('two quick taps ask one question', async () => {
  const { page } = await openApp({ full: true })
  await page.evaluate(() => {
    for (let tap = 0; tap < 2; tap++) core.Alert('Leave?', 'All is lost.', [{ text: 'Stay' }, { text: 'Leave' }])
  })
  await page.getByRole('dialog', { name: 'Leave?' }).getByRole('button', { name: 'Stay' }).click()
  await page.getByRole('dialog').waitFor({ state: 'detached' })
})

test('another language redraws every open page, and a setting stays as it was chosen', async () => {
  const app = await openApp()
  await app.page.getByRole('tab', { name: 'More' }).click()
  await app.page.getByRole('switch', { name: 'Add tokens automatically' }).click()
  await app.page.getByText('Language').click()
  await app.page.getByText('Chinese, simplified').click()
  await expect.poll(() => app.page.locator('h1').allTextContents()).toEqual(['', '更多', '语言'])
  expect(await app.page.getByText('Add a wallet').count()).toBe(0) // in the wallet tab, two pages below
  expect(await app.page.locator('html').getAttribute('lang')).toBe('zh-Hans')

  await app.restart()
  await app.page.getByRole('tab', { name: '更多' }).click()
  expect(await app.page.getByRole('switch', { name: '自动添加代币' }).isChecked()).toBe(true)
})

test.each([
  ['in a new browser', () => {}],
  ['in an old one', forgetNewerFeatures],
])('the discovery tab shows the explorer of the chain, %s', async (_, script) => {
  const transactions = [{ hash: 'ab'.repeat(32), height: 7, time: 1_700_000_000 }]
  const { page } = await openApp({
    full: true,
    servers: { '/explorer': explorer(() => transactions) },
    prepare: (context) => context.addInitScript(script),
  })
  await page.getByRole('tab', { name: 'Discover' }).click()
  const frame = page.frameLocator('[id^=page-]:not([inert]) iframe')
  const link = frame.getByRole('link', { name: 'ababababab…abababab' })
  // Never in the app's name: what a link leads to may ask for backup words
  const heading = page.locator('[id^=page-]:not([inert]) .web-bar h1')
  await expect.poll(() => heading.textContent()).toBe('Web page')
  await link.click()
  await frame.getByText('Block 7').waitFor()
  expect(await heading.textContent()).toBe('Web page')

  // Links that were followed in a site cost no step back once it is closed
  const defaultUrl = await page.locator('iframe').getAttribute('src')
  await page.evaluate(() => core.UIMgr.push('UserProtocolPage'))
  await page.getByRole('heading', { name: 'User agreement' }).waitFor()
  await page.evaluate((url) => core.UIMgr.push('CommonBrowserPage', { defaultUrl: url! }), defaultUrl)
  await link.click()
  await frame.getByText('Block 7').waitFor()
  await page.getByRole('button', { name: 'Close' }).click()
  await page.waitForFunction(() => history.state === 1)
  await page.goBack()
  await expect.poll(() => page.evaluate(() => core.UIMgr.currentScene)).toBe('tabDiscovery')
})
