// Runs before `npm start` and, with the word "tests", before `npm test`. Plain Node: no package is there yet.
import { execFileSync } from 'node:child_process'
import { existsSync, statSync } from 'node:fs'
import { findBrowser, findOnPath } from './browser.mjs'

const run = (command, ...args) => execFileSync(command, args, { stdio: 'inherit', shell: process.platform === 'win32' })
const missing = (programs) => Object.keys(programs).filter((name) => !programs[name]())
const changed = (file) => (existsSync(file) ? statSync(file).mtimeMs : 0)

if (changed('node_modules/.package-lock.json') < changed('package-lock.json')) {
  console.log('Installing packages: this takes a minute or two, and only once.')
  run('npm', 'ci', '--no-audit', '--no-fund')
}

if (process.argv.includes('tests')) {
  // Debian package → how its program is found
  const needed = {
    'chromium-headless-shell': findBrowser,
    litecoind: () => findOnPath('litecoind'),
    monero: () => findOnPath('monerod'),
  }
  const optional = {
    'firefox-esr': () => findOnPath('firefox-esr', 'firefox'),
    'webkit2gtk-driver': () => findOnPath('WebKitWebDriver'),
    xvfb: () => findOnPath('Xvfb'),
  }
  const packages = missing({ ...needed, ...optional })
  if (packages.length > 0 && process.getuid?.() === 0 && existsSync('/etc/debian_version')) {
    try {
      run('apt-get', 'update', '-q')
      run('apt-get', 'install', '-qy', '--no-install-recommends', ...packages)
    } catch {} // what is there may do
  }
  if (missing(needed).length > 0) {
    const names = missing(needed).join(' and ')
    console.error(`The tests need ${names}. For Chromium or Chrome, CHROMIUM may hold the full path.`)
    process.exit(1)
  }
  if (missing(optional).length > 0)
    console.log(`Some browser tests are skipped: they need ${missing(optional).join(' and ')}.`)
}
