import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { onTestFinished, vi } from 'vitest'
import { findOnPath } from '../dev/browser.mjs'
import { endTogether } from '../dev/endTogether.ts'
import { freePort } from '../dev/freePort.ts'

const driver = findOnPath('WebKitWebDriver')
const display = findOnPath('Xvfb')
export const hasWebKit = driver !== undefined && display !== undefined

const WAIT = { timeout: 60_000, interval: 50 }

/** Runs in the page: the last control of that name that a finger would reach, once no page is on its way. */
function findControl(selector: string, name: string): Element | null {
  if (document.querySelector('html:active-view-transition, .opening')) return null
  const controls = Array.from(document.querySelectorAll<HTMLInputElement>(selector))
  const found = controls.findLast((control) => {
    const ownName = control.ariaLabel ?? control.labels?.[0]?.innerText ?? control.innerText
    if (!new RegExp(name).test(ownName.trim())) return false
    control.scrollIntoView({ block: 'nearest' })
    const { x, y, width, height } = control.getBoundingClientRect()
    return control.contains(document.elementFromPoint(x + width / 2, y + height / 2))
  })
  return found ?? null
}

/** A program that ends with the test. */
function start(...[name, args, options]: Parameters<typeof spawn>) {
  const program = spawn(name, args, options)
  endTogether(program)
  onTestFinished(async () => {
    if (program.exitCode === null && program.kill()) await once(program, 'exit')
  })
  return program
}

/** The app in Debian's WebKit, led by the W3C's WebDriver protocol. */
export async function openWebKit(url: string) {
  const screen = start(display!, ['-displayfd', '3', '-screen', '0', '500x1000x24'], {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
  })
  const [number] = (await once(screen.stdio[3]!, 'data')) as [Buffer]
  const port = await freePort()
  start(driver!, [`--port=${port}`], {
    stdio: 'ignore',
    env: { ...process.env, DISPLAY: `:${String(number).trim()}`, LC_ALL: 'C' },
  })

  const ask = async <T>(method: 'POST' | 'DELETE', path: string, fields?: object): Promise<T> => {
    const answer = await fetch(`http://127.0.0.1:${port}/session${path}`, { method, body: JSON.stringify(fields) })
    const { value } = (await answer.json()) as { value: T & { error: string; message: string } }
    if (!answer.ok) throw new Error(`${value.error}: ${value.message}`)
    return value
  }
  const { sessionId } = await vi.waitFor(() => ask<{ sessionId: string }>('POST', '', { capabilities: {} }), WAIT)
  onTestFinished(() => ask('DELETE', `/${sessionId}`))
  const call = <T>(path: string, fields: object = {}) => ask<T>('POST', `/${sessionId}${path}`, fields)
  await call('/window/rect', { width: 430, height: 900 })
  await call('/url', { url })

  const run = <A extends unknown[], T>(code: (...args: A) => T, ...args: A) =>
    call<T>('/execute/sync', { script: `return (${code})(...arguments)`, args })
  const read = (selector: string) =>
    run((all) => Array.from(document.querySelectorAll<HTMLElement>(all), ({ innerText }) => innerText), selector)
  /** A text is the whole name. */
  const act = (selector: string, name: string | RegExp, action: string, fields?: object) =>
    vi.waitFor(async () => {
      const control = await run(findControl, selector, typeof name === 'string' ? `^${name}$` : name.source)
      if (!control) throw new Error(`No ${name} in:\n${await read('body')}`)
      await call(`/element/${Object.values(control)[0]}/${action}`, fields)
    }, WAIT)
  return {
    run,
    read,
    reload: () => call('/refresh'),
    press: (name: string | RegExp) => act(':is(button, [role=button]):not(:disabled)', name, 'click'),
    type: (name: string, value: string) => act('input, textarea', name, 'value', { text: value }),
  }
}
