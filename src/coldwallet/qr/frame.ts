import { AppConfig, AppSetting } from '@core/globals'
import { Tools } from '@core/tools'
import type { WalletType } from '@nk/blockchain/chain/registry'
import { seal, unseal } from './seal'

/** One page of a message: what one QR code of it holds. */
export interface Frame {
  walletType: WalletType | null
  walletID: string
  version: number
  msgID: string
  totalPage: number
  currentPage: number
  data: string
  /** The sender can hand over the whole message by Bluetooth. */
  isSupportBle: boolean
}

/** The wallet id of a message that belongs to no wallet. */
export const COMMON_WALLET_ID = '0000'
export const OBSERVED_WALLET = 'OBW-'
const OBSERVE_VERSION = 501

interface Family {
  version: number
  /** Who writes a JSON frame. Without one, the fields are joined by "|". */
  source?: 'hot' | 'multisig'
  /** Stands before an enciphered frame. Without one, frames are always plain. */
  tag?: string
}

/** How the phone writes each family of messages. */
export const families = {
  cold1: { version: 1 },
  cold2: { version: 2, tag: 'hot2' },
  cold3: { version: 3, tag: 'hot3', source: 'hot' },
  observe: { version: OBSERVE_VERSION, source: 'hot' },
  multisig: { version: 1, tag: 'multisig1', source: 'multisig' },
} satisfies Record<string, Family>

const sealKey = (tag: string) => AppConfig.Settings.codes[tag === 'multisig1' ? 'multisig' : 'device']

/**
 * The QR texts of a message, page 1 first. Each call draws a new message id, and pages of two calls do not join:
 * a screen calls once and keeps the list.
 */
export function writeFrames(family: Family, message: string, { walletID = '', onePage = false } = {}): string[] {
  // Half of an emoji, cut off by the end of a page, would not survive the way through a QR code
  const text = message.replace(/[\ud800-\udfff]/g, (half) => '\\u' + half.charCodeAt(0).toString(16))
  const id = Tools.genUUID(4)
  return splitText(text, onePage ? text.length : AppSetting.setting.QRCodeSizePerPage).map((data, i, { length }) => {
    const { version, source, tag } = family
    const fields = { ver: version, wid: walletID || COMMON_WALLET_ID, id, total: length, index: i + 1, data }
    const { ver, wid, total, index } = fields
    const frame = source ? JSON.stringify({ source, ...fields }) : [ver, id, wid, total, index, data].join('|')
    return tag && AppSetting.setting.EncryptQRCode ? `${tag}:${seal(frame, sealKey(tag))}` : frame
  })
}

/** Pages whose lengths differ by at most one, the longer ones first. */
export function splitText(text: string, size: number): string[] {
  const count = Math.ceil(text.length / size) || 0
  const length = Math.floor(text.length / count)
  const longer = text.length % count
  const start = (page: number) => page * length + Math.min(page, longer)
  return Array.from({ length: count }, (_, page) => text.slice(start(page), start(page + 1)))
}

/** Reads a page of any family, enciphered or plain. Null for every other text. */
export function readFrame(text: string | null | undefined): Frame | null {
  if (!text) return null
  const [, tag, sealed] = /^(cold[23]|hot[23]|multisig1):([A-Za-z0-9+/]+={0,2})$/.exec(text) ?? []
  const plain = tag && sealed ? unseal(sealed, sealKey(tag)) : text
  const frame = plain && (readJsonFrame(plain) ?? readPipeFrame(plain))
  return frame && frame.currentPage <= frame.totalPage ? frame : null
}

const sources = new Map<unknown, WalletType>([
  ['cold', 'Cold'],
  ['hot', 'HD'],
  ['multisig', 'MultisigAccount'],
])

const isText = (value: unknown): value is string => typeof value === 'string' && value !== ''
const isCount = (value: unknown): value is number => Number.isSafeInteger(value) && Number(value) > 0

function readJsonFrame(text: string): Frame | null {
  const frame = text.startsWith('{') && Tools.JSONParse<Record<string, unknown>>(text)
  if (!frame) return null
  const { source, ver, wid, id, total, index, data, ble } = frame
  if (!isText(wid) || !isText(id) || !isText(data) || !isCount(ver) || !isCount(total) || !isCount(index)) return null
  if (typeof source === 'object' && source !== null) return null
  return {
    walletType: ver === OBSERVE_VERSION ? 'OB' : (sources.get(source) ?? null),
    walletID: wid.replace(/^OBW-/, ''),
    version: ver,
    msgID: id,
    totalPage: total,
    currentPage: index,
    data,
    isSupportBle: ble === 1,
  }
}

function readPipeFrame(text: string): Frame | null {
  const fields = /^(\d+)\|(\w{4})\|([\w-]{4,})\|([1-9]\d*)\|([1-9]\d*)\|(.+)$/s.exec(text)
  if (!fields) return null
  const [, version, msgID, walletID, total, page, data] = fields as unknown as string[]
  return {
    walletType: walletID!.includes(OBSERVED_WALLET) ? 'OB' : 'Cold',
    walletID: walletID!.replace(/^OBW-/, ''),
    version: Number(version),
    msgID: msgID!,
    totalPage: Number(total),
    currentPage: Number(page),
    data: data!,
    isSupportBle: false,
  }
}
