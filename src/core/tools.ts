import { bytesToHex, hexToBytes, randomBytes } from '@noble/hashes/utils.js'
import { BigNumber } from './bigNumber'
import * as cipher from './cipher'
import { _t } from './globals'

/**
 * The reason with which an operation fails when its time runs out. Callers compare by identity.
 * It has no stack, which would only point here: to take one, the engine may have to read the whole script again.
 */
export const PROMISE_TIMEOUT: Error = Object.create(Error.prototype, {
  message: { value: 'The operation took too long' },
})

/** What went wrong, in words: not all that is thrown is an error. */
export function reasonOf(error: unknown): string {
  if (!(error instanceof Error)) return String(error)
  // What a server sent is no number. The library's words for that are no text for users
  return error.message.startsWith('[BigNumber Error]') ? _t('common.unclearAnswer') : error.message
}

/** Characters of others that a sentence of the app takes. With an address there, a server could ask for money in the app's name. */
export const ROOM = 30
/** What a server says, or what somebody calls a wallet, for such a sentence. No line break, and no end of the parentheses around it. */
export const fewWords = (words: unknown): string =>
  String(words)
    .replace(/[\s()\p{C}]+/gu, ' ')
    .slice(0, ROOM)

/** A time in the future was noted before the clock went back: nobody knows how long ago. */
export function isRecent(time: number, limit: number): boolean {
  const age = Date.now() - time
  return age >= 0 && age < limit
}

/** A table of names that stand for themselves: `tags('Idle', 'Busy')` is `{ Idle: 'Idle', Busy: 'Busy' }`. */
export const tags = <T extends string>(...names: T[]) =>
  Object.fromEntries(names.map((name) => [name, name])) as { readonly [K in T]: K }

export const pause = (milliseconds = 0) => new Promise<void>((resolve) => setTimeout(resolve, milliseconds))

const removeHexHeader = (text: string) => text.replace(/^0x/i, '')
const lower = (text: string) => removeHexHeader(text).toLowerCase()
/** Mostly enough to tell two texts apart, without making new ones: histories are searched for each row of an answer. */
const endsAlike = (a: string, b: string) => a.at(-1)!.toLowerCase() === b.at(-1)!.toLowerCase()

function JSONParse<T = unknown>(text: string | null | undefined): T | null {
  try {
    return JSON.parse(text!) as T
  } catch {
    return null
  }
}

function isJsonString(text: string): boolean {
  try {
    JSON.parse(text)
    return true
  } catch {
    return false
  }
}

function randomText(length: number): string {
  const alphabet = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789'
  let text = ''
  while (text.length < length) {
    // Bytes above the last whole multiple of 62 would make some letters likelier
    for (const byte of randomBytes(length)) if (byte < 248 && text.length < length) text += alphabet[byte % 62]
  }
  return text
}

/** A random whole number from 0 up to, but without, the limit. */
function randomBelow(limit: number): number {
  const highest = 2 ** 32 - (2 ** 32 % limit)
  for (;;) {
    const value = new DataView(randomBytes(4).buffer).getUint32(0)
    if (value < highest) return value % limit
  }
}

function shuffle<T>(list: readonly T[]): T[] {
  const mixed = [...list]
  for (let i = mixed.length - 1; i > 0; i--) {
    const j = randomBelow(i + 1)
    ;[mixed[i], mixed[j]] = [mixed[j]!, mixed[i]!]
  }
  return mixed
}

function timeoutPromise<T>(
  executor: (resolve: (value: T | PromiseLike<T>) => void, reject: (reason?: unknown) => void) => void,
  milliseconds: number,
): Promise<T> {
  return new Promise<T>((resolve, reject) => {
    const timer = setTimeout(() => reject(PROMISE_TIMEOUT), milliseconds)
    new Promise(executor).then(resolve, reject).finally(() => clearTimeout(timer))
  })
}

const two = (value: number) => String(value).padStart(2, '0')

/** Patterns of yyyy, MM, dd, HH, mm and ss, in local time. */
function SimpleDateFormat(pattern: string) {
  const fields = /yyyy|MM|dd|HH|mm|ss/g
  return {
    format(date: Date): string {
      const values: Record<string, string> = {
        yyyy: String(date.getFullYear()).padStart(4, '0'),
        MM: two(date.getMonth() + 1),
        dd: two(date.getDate()),
        HH: two(date.getHours()),
        mm: two(date.getMinutes()),
        ss: two(date.getSeconds()),
      }
      return pattern.replace(fields, (field) => values[field]!)
    },
    parse(text: string): Date {
      const value = (field: string, otherwise: number) => {
        const at = pattern.indexOf(field)
        return at < 0 ? otherwise : Number(text.slice(at, at + field.length))
      }
      return new Date(
        value('yyyy', 1970),
        value('MM', 1) - 1,
        value('dd', 1),
        value('HH', 0),
        value('mm', 0),
        value('ss', 0),
      )
    },
  }
}

function splitVersion(version: string | null | undefined) {
  const [bigNum = 0, smallNum = 0, debugNum = 0] = (version ?? '').split('.').map((part) => Number.parseInt(part) || 0)
  return { bigNum, smallNum, debugNum }
}

/** Helpers that every module shares. The parsing ones never throw. */
export const Tools = {
  ...cipher,
  bytesToHex,

  /** Shown on the about screen. */
  AppDebugLog: '',

  isSameAddress: (a: string | null | undefined, b: string | null | undefined): boolean =>
    !!a && !!b && endsAlike(a, b) && lower(a) === lower(b),
  compareIgnoreCase: (a: string, b: string): boolean => a.toLowerCase() === b.toLowerCase(),
  addHexHeader: (text: string): string => (text.startsWith('0x') ? text : '0x' + text),
  removeHexHeader,
  buf2hex: bytesToHex,
  hexToBytes: (hex: string): Uint8Array => hexToBytes(removeHexHeader(hex)),
  numberToHexStr: (value: number | string | bigint): string => BigInt(value).toString(16),
  isSameNumber(a: string, b: string): boolean {
    try {
      return BigInt(a) === BigInt(b)
    } catch {
      return false
    }
  },
  isNotANumber: (value: unknown): boolean => typeof value !== 'number' || Number.isNaN(value),

  miniToDefaultDecimal: (amount: BigNumber.Value, decimals: number): string =>
    BigNumber(amount).shiftedBy(-decimals).toFixed(),
  /** At most `most` decimals, of which zeros at the end go until `least` are left. Never rounds up. */
  toFixWithoutZero(value: BigNumber.Value, most: number, least: number): string {
    const rounded = BigNumber(value).decimalPlaces(most, BigNumber.ROUND_DOWN)
    return rounded.toFixed(Math.max(least, rounded.decimalPlaces() ?? 0))
  },

  isJsonString,
  JSONParse,
  JSONStringify: (value: unknown): string => JSON.stringify(value),
  printJSONStringify: (value: unknown): string => JSON.stringify(value, null, 2),
  logJson: (label: string, value: unknown): void => console.log(label, JSON.stringify(value)),

  runDelay: (work: () => void, milliseconds: number) => setTimeout(work, milliseconds),
  runInterval: (work: () => void, milliseconds: number) => setInterval(work, milliseconds),
  timeoutPromise,
  timeoutForPromise: <T>(promise: PromiseLike<T>, milliseconds: number): Promise<T> =>
    timeoutPromise((resolve) => resolve(promise), milliseconds),

  genUUID: randomText,
  genPassword: randomText,
  shuffle,
  randomHexAddress: (digits: number): string => bytesToHex(randomBytes(Math.ceil(digits / 2))).slice(0, digits),

  formatTimeStamp: (time: number): string => SimpleDateFormat('yyyy-MM-dd HH:mm').format(new Date(time)),
  formatTimeStampS: (time = Date.now()): string => SimpleDateFormat('yyyy-MM-dd HH:mm:ss').format(new Date(time)),
  SimpleDateFormat,
  ISO8601StrToTimestamp: (text: string): number => Date.parse(text),
  second2String: (seconds: number): string => `${two(Math.floor(seconds / 60))}:${two(Math.floor(seconds % 60))}`,
  splitVersion,
  compareVersion(a: string | null | undefined, b: string | null | undefined): number {
    const [x, y] = [splitVersion(a), splitVersion(b)]
    return x.bigNum - y.bigNum || x.smallNum - y.smallNum || x.debugNum - y.debugNum
  },

  ellipsizeStrMiddle: (text: string, head: number, tail: number, filler = '...'): string =>
    text.length <= head + tail ? text : text.slice(0, head) + filler + (tail > 0 ? text.slice(-tail) : ''),
  stringTrim: (text: string): string => text.trim(),
  fileNameOfUrl: (url: string): string => (url.includes('/') ? url.slice(url.lastIndexOf('/') + 1) : ''),
  /** Addresses come from servers: anything but a web page would run in the app's place. */
  openInBrowser(address: string): void {
    if (/^https?:\/\//i.test(address)) window.open(address, '_blank', 'noopener,noreferrer')
  },

  /** 0 on main networks. The ids of multisig accounts carry no network marker. */
  WalletTestingID: (walletId: string | null | undefined): number => (/^(0|msa:)/.test(walletId ?? '') ? 0 : 1),
}
