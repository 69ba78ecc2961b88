import { isFields } from '../../core/fields.ts'
import { defaults, noContracts } from './settings.ts'

/** What a value must be to stand for the default. */
function formOf(base: unknown): [name: string, fits: (value: unknown) => boolean] {
  if (isFields(base)) return ['a group', isFields]
  const isEntry = base === noContracts ? isFields : (entry: unknown) => typeof entry === 'string'
  if (Array.isArray(base)) return ['a list', (value) => Array.isArray(value) && value.every(isEntry)]
  return [`a ${typeof base}`, (value) => typeof value === typeof base]
}

function check(base: unknown, over: unknown, path: readonly string[]): void {
  const [form, fits] = formOf(base)
  if (!fits(over)) throw new Error(`VITE_SETTINGS: "${path.join('.')}" must be ${form}`)
  if (!isFields(base) || !isFields(over)) return
  for (const [key, value] of Object.entries(over)) {
    const place = [...path, key]
    if (!(key in base)) throw new Error(`VITE_SETTINGS: there is no setting "${place.join('.')}"`)
    check(base[key], value, place)
  }
}

/** Throws where the text of `VITE_SETTINGS` is wrong. For the build: in the app nobody could do anything about it. */
export const checkSettings = (text: string | undefined): void => check(defaults, JSON.parse(text || '{}'), [])
