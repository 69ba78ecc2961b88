// Runs before `npm start` and, with the word "tests", before `npm test`. Plain Node: no package is there yet.
import { execFileSync } from 'node:child_process'
import { existsSync, statSync } from 'node:fs'
import { findBrowser, findOnPath } from './browser.mjs'

const run = (command, ...args) => execFileSync(command, args, { stdio: 'inherit', shell: process.platform === 'win32' })
const changed = (file) => (existsSync(file) ? statSync(file).mtimeMs : 0)

if (changed('node_modules/.package-lock.json') < changed('package-lock.json')) {
  console.log('Installing packages: this takes a minute or two, and only once.')
  run('npm', 'ci', '--no-audit', '--no-fund')
}

if (process.argv.includes('tests')) {
  // Debian package → where its program was found
  const programs = {
    'chromium-headless-shell': findBrowser(),
    litecoind: findOnPath('litecoind'),
    monero: findOnPath('monerod'),
  }
  const missing = Object.keys(programs).filter((name) => !programs[name])
  if (missing.length > 0) {
    if (process.getuid?.() !== 0 || !existsSync('/etc/debian_version')) {
      console.error(`The tests need ${missing.join(' and ')}. For Chromium or Chrome, CHROMIUM may hold the full path.`)
      process.exit(1)
    }
    run('apt-get', 'update', '-q')
    run('apt-get', 'install', '-qy', '--no-install-recommends', ...missing)
  }
}
