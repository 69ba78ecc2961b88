import axe from 'axe-core'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { RouteName } from '../src/app/base/routes'
import { packs } from '../src/app/base/texts'
import { openApp } from './app'
import { topPage } from './e2e/locators'
import { forgetNewerFeatures } from './olderBrowser'
import { PASSWORD, WORDS } from './wallet'

declare global {
  var axe: typeof import('axe-core')
}

type Options = Omit<NonNullable<Parameters<typeof openApp>[0]>, 'full'>
export type Guide = ReturnType<typeof guideOf>

/** To look at the screens: `TOUR_PICTURES=/some/folder TOUR_LOCALE=ja TOUR_TEXT=200 npm test -- tours`. */
const { TOUR_PICTURES: folder, TOUR_LOCALE: locale, TOUR_TEXT: textSize } = process.env

export const reportViolations = () =>
  addEventListener('securitypolicyviolation', ({ violatedDirective, blockedURI }) =>
    console.error(`policy violated: ${violatedDirective} ${blockedURI}`),
  )

/** Steps that work in every language. */
function guideOf(page: Page) {
  const top = topPage(page)
  const sheet = page.locator('.sheet-body')

  /**
   * Pages take live models, which only the app itself can hand over: each gets the current `wallet`, and as `token` the
   * coin with that symbol. For other models push the route in `page.evaluate` and wait with `shows`.
   */
  async function open(name: RouteName, params: object = {}, symbol = '') {
    await page.evaluate(
      ([route, given, coin]) => {
        const wallet = core.RedEvave.CurrentWallet
        const token = wallet?.HoldingChainCoin.find(({ Symbol }) => Symbol === coin)
        Reflect.apply(core.UIMgr.push, core.UIMgr, [route, { wallet, token, ...given }])
      },
      [name, params, symbol] as const,
    )
    await shows(name)
  }
  async function shows(name: RouteName) {
    await page.waitForFunction((route) => core.UIMgr.snapshot().scenes.at(-1)?.name === route, name)
  }
  async function back() {
    const left = await page.evaluate(() => {
      const { length } = core.UIMgr.snapshot().scenes
      core.UIMgr.pop()
      return length - 1
    })
    await page.waitForFunction((count) => core.UIMgr.snapshot().scenes.length <= count, left)
  }

  return {
    page,
    /** The page that the user sees, the buttons of its bar and of its foot, and an open sheet. */
    top,
    bar: top.locator('.bar button'),
    foot: top.locator('.foot button'),
    sheet,
    open,
    shows,
    back,
    /** Opens each route, yields its name and goes back. */
    async *each(...routes: [RouteName, params?: object, symbol?: string][]) {
      for (const [name, params, symbol] of routes) {
        await open(name, params, symbol)
        yield name
        await back()
      }
    },
    /** From the last look. Where the fee is out of view, the button would only show it. */
    async send() {
      await top.locator('.cost').scrollIntoViewIfNeeded()
      await top.locator('.foot button').click()
    },
    async closeSheet() {
      await page.locator('.sheet-head button').click()
      await sheet.waitFor({ state: 'hidden' })
    },
    /** An HD wallet of `WORDS` and `PASSWORD`, on the wallet tab. */
    async makeWallet() {
      await page.evaluate(
        async ([str, Password]) => {
          await core.RedEvave.WalletMgr.createHDWallet({
            Name: 'My OKUWallet',
            Mnemonic: { str, language: 'en' },
            Password,
            PasswordType: 'Passphrase',
            isImported: true,
          })
        },
        [WORDS, PASSWORD] as const,
      )
      await top.locator('.asset-list .row').first().waitFor()
    },
  }
}

/** Runs in the page. axe finds the controls without a name, but not those that no key reaches. */
function unreachableControls(): string[] {
  const roles = ['button', 'link', 'slider', 'switch', 'checkbox', 'radio', 'menuitem', 'option', 'tab']
  const controls = document.querySelectorAll(`label:has(input), ${roles.map((role) => `[role=${role}]`).join()}`)
  return Array.from(controls)
    .filter((control) => control.checkVisibility({ visibilityProperty: true }))
    .filter((control) => !control.closest('[inert], [aria-hidden=true]'))
    .filter((control) =>
      control.matches('label')
        ? !control.querySelector('input')?.checkVisibility()
        : !control.matches('button, a[href], input, select, [tabindex="0"]'),
    )
    .map(({ outerHTML }) => outerHTML.slice(0, 120))
}

/** Runs in the page. Whoever hears a field must hear with it what is wrong. */
function looseErrors(): string[] {
  const notes = Array.from(document.querySelectorAll('[aria-invalid=true]'), (field) =>
    document.getElementById(field.getAttribute('aria-describedby') ?? ''),
  )
  return Array.from(document.querySelectorAll('.card:has(input, textarea) [role=alert]'))
    .filter((error) => !notes.some((note) => note?.contains(error)))
    .map(({ textContent }) => textContent)
}

/** What is wrong with the screen that shows. */
async function faultsOf(page: Page): Promise<string[]> {
  if (await page.evaluate(() => !globalThis.axe)) await page.evaluate(axe.source)
  const { violations, failed, text } = await page.evaluate(async () => {
    const fading = document.getAnimations().filter(({ effect }) => effect?.getComputedTiming().endTime !== Infinity)
    await Promise.allSettled(fading.map(({ finished }) => finished)) // half-drawn colours have no contrast
    const results = await globalThis.axe.run(document, {
      runOnly: ['wcag2a', 'wcag2aa', 'wcag21a', 'wcag21aa', 'best-practice'],
      rules: { region: { enabled: false } }, // the kit's dialogs count as outside of all landmarks
      resultTypes: ['violations'],
      iframes: false, // foreign pages
    })
    return {
      violations: results.violations,
      failed: document.querySelector('[data-failed]') !== null,
      text: document.body.innerText,
    }
  })
  return [
    ...(failed ? ['the page has failed'] : []),
    ...(text.match(/\w+\.\w+/g) ?? []).filter((word) => word in packs.en).map((key) => `shows the key ${key}`),
    ...(text.match(/\[object Object]|\bundefined\b|\bNaN\b/g) ?? []).map((word) => `shows "${word}"`),
    ...(await page.evaluate(unreachableControls)).map((control) => `no key reaches ${control}`),
    ...(await page.evaluate(looseErrors)).map((error) => `belongs to no field: ${error}`),
    ...violations.flatMap(({ id, nodes }) =>
      nodes.map(({ target, failureSummary }) => `${id}: ${target.join(' ')}: ${failureSummary}`),
    ),
  ]
}

/**
 * Walks through the screens of one feature on a small and old phone with the full build. Each screen whose name the walk yields
 * must be drawn, be accessible and keep to the content security policy.
 *
 *     tour('settings', () => ({}), async function* ({ open }) {
 *       await open('SettingLanguagePage')
 *       yield 'language'
 *     })
 */
export function tour(feature: string, options: () => Options, walk: (guide: Guide) => AsyncGenerator<string>): void {
  test(`everybody can read and use the screens: ${feature}`, async () => {
    const { prepare, browser, servers } = options()
    const heard: string[] = []
    const { page } = await openApp({
      full: true,
      servers,
      browser: {
        viewport: { width: 360, height: 740 },
        deviceScaleFactor: 1,
        reducedMotion: 'reduce',
        locale,
        ...browser,
      },
      async prepare(context) {
        await context.addInitScript(reportViolations)
        await context.addInitScript(forgetNewerFeatures)
        context.on('console', (message) => message.text().startsWith('policy violated') && heard.push(message.text()))
        context.on('weberror', (error) => heard.push(`uncaught: ${error.error().message}`))
        await prepare?.(context)
      },
    })
    if (textSize) {
      const enlarge = () => page.evaluate((size) => (document.documentElement.style.fontSize = `${size}%`), textSize)
      await enlarge()
      page.on('load', enlarge)
    }

    const faults: string[] = []
    let count = 0
    for await (const screen of walk(guideOf(page))) {
      for (const fault of [...(await faultsOf(page)), ...heard.splice(0)]) faults.push(`${screen}: ${fault}`)
      const file = `${feature} ${String(++count).padStart(2, '0')} ${screen}`.replaceAll(/\W+/g, '-')
      if (folder) await page.screenshot({ path: `${folder}/${file}.png` })
    }
    expect([...faults, ...heard]).toEqual([])
    expect(count).toBeGreaterThan(0)
  })
}

/** A coin's screens, from the wallet tab and back to it: its home, its address, a payment from the form to its details. */
export async function* paymentScreens(guide: Guide, symbol: string, to: string, amount: string) {
  const { page, top, bar, foot, sheet } = guide
  await guide.open('coinTradingReceipt', {}, symbol)
  yield `${symbol}, receive`
  await guide.back()
  await top.locator('.asset-list .row b').getByText(symbol, { exact: true }).first().click()
  await top.locator('.tx').first().waitFor()
  yield `${symbol}, home`
  // Where the information page would be a menu's only row, it opens at once
  await bar.last().click()
  await sheet.or(top.locator('.coin-title')).waitFor()
  if (await sheet.isVisible()) {
    yield `${symbol}, menu`
    await sheet.getByRole('button').first().click()
  }
  await guide.shows('TokenInformationPage')
  yield `${symbol}, information`
  await guide.back()
  await top.locator('.actions .send').click()
  await top.locator('input').first().fill('99999999')
  await top.locator('textarea').first().fill('nowhere')
  await top.locator('textarea').first().blur()
  yield `${symbol}, payment, wrong`
  await top.locator('input').first().fill(amount)
  await top.locator('textarea').first().fill(to)
  yield `${symbol}, payment`
  await foot.click()
  await page.locator('.adm-dialog input').fill(PASSWORD)
  yield `${symbol}, password`
  await page.locator('.adm-dialog-button').last().click()
  await top.locator('.parties').waitFor()
  yield `${symbol}, check`
  await guide.send()
  await top.locator('.tx').nth(1).waitFor()
  yield `${symbol}, sent`
  await top.locator('.tx').first().click()
  await top.locator('.address').first().waitFor()
  yield `${symbol}, details`
  await page.evaluate(() => core.UIMgr.jump('tabAssessmentHome'))
  await top.locator('.asset-list').waitFor()
}
