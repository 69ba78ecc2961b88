#!/usr/bin/env node
// Firefox for Playwright, with one command between them that Debian's Firefox doesn't know yet
import { spawn } from 'node:child_process'
import { createInterface } from 'node:readline'
import { WebSocket, WebSocketServer } from 'ws'
import { findOnPath } from '../dev/browser.mjs'

const UNKNOWN = 'emulation.setMediaFeaturesOverride'

const firefox = spawn(findOnPath('firefox-esr', 'firefox'), process.argv.slice(2), {
  stdio: ['ignore', 'ignore', 'pipe'],
})
firefox.on('exit', (code) => process.exit(code ?? 1))

createInterface({ input: firefox.stderr }).on('line', (line) => {
  const [greeting, address] = /WebDriver BiDi listening on (ws:\S+)/.exec(line) ?? []
  if (!greeting) return
  const server = new WebSocketServer({ host: '127.0.0.1', port: 0 })
  server.on('listening', () => console.error(greeting.replace(address, `ws://127.0.0.1:${server.address().port}`)))
  server.on('connection', (playwright, { url }) => {
    const browser = new WebSocket(address + url)
    playwright.pause()
    browser.on('open', () => playwright.resume())
    browser.on('message', (data) => playwright.send(String(data)))
    browser.on('close', () => playwright.close())
    playwright.on('message', (data) => {
      const { id, method } = JSON.parse(data)
      if (method === UNKNOWN) playwright.send(JSON.stringify({ type: 'success', id, result: {} }))
      else browser.send(String(data))
    })
  })
})
