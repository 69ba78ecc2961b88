import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'

// The headless shell is the same engine without the browser's own windows: a start costs half as much
const names = ['chromium-headless-shell', 'chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable']
const places = [
  '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
  '/Applications/Chromium.app/Contents/MacOS/Chromium',
  'C:\\Program Files\\Google\\Chrome\\Application\\chrome.exe',
]

/** The full path of the first of these programs that is installed, or undefined. */
export function findOnPath(...programs) {
  const folders = (process.env.PATH ?? '').split(delimiter)
  return folders.flatMap((folder) => programs.map((name) => join(folder, name))).find(existsSync)
}

/** The full path of a Chromium or Chrome, or undefined. */
export function findBrowser() {
  return process.env.CHROMIUM || findOnPath(...names) || places.find(existsSync)
}
