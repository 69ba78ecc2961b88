import { concatBytes, utf8ToBytes } from '@noble/hashes/utils.js'
import { base64 } from '@scure/base'
import { textOf } from '@core/fields'
import { decoded } from '@nk/blockchain/chain/account/bytes'
import type { Message } from '../qr/coder'
import { writerV2 } from '../qr/coldV2'
import { readEnvelope } from '../qr/payload'

// A frame: A5 7E, page and total (16 bits each, big-endian, from 1), the length, up to 100 bytes of a JSON text, and the
// CRC-16/MODBUS of all that, low byte first. The device's firmware writes the same

export const NorvikBLECodeAction = {
  VerifyWalletResult: 'VerifyWallet',
  ResponseMessageData: 'ResponseMessageData',
} as const
const ACTION = NorvikBLECodeAction

/** A message as the scanner would have joined it from its pages, but for the id of its wallet. */
export interface MessageReply extends Omit<Message, 'walletID'> {
  readonly action: typeof ACTION.ResponseMessageData
  readonly MessageID: string
  /** The device doesn't have it. */
  readonly error: boolean
}
export type Reply =
  | MessageReply
  | { readonly action: typeof ACTION.VerifyWalletResult; readonly isVerified: boolean }
  | { readonly action: undefined }

export const CSWalletBLECodecV3 = {
  CODEC_VERSION: 3,
  FIXED_HEAD: [0xa5, 0x7e],
  PAGE_SIZE: 100,
  ENCODE_TYPE: 'utf-8',
  FUNCTION_NAME_BLEWALLET_VERIFY_DEVICE_Req: 'verify_req',
  FUNCTION_NAME_BLEWALLET_VERIFY_DEVICE_Res: 'verify_res',
  FUNCTION_NAME_MESSAGE_REQUEST: 'data_req',
  FUNCTION_NAME_MESSAGE_RETURN: 'data_res',

  decodeBleCode(text: string): Reply | null {
    const reply = readEnvelope(text)
    if (!reply) return null
    if (reply.function === V3.FUNCTION_NAME_BLEWALLET_VERIFY_DEVICE_Res)
      return { action: ACTION.VerifyWalletResult, isVerified: reply.verified === true }
    if (reply.function !== V3.FUNCTION_NAME_MESSAGE_RETURN) return { action: undefined }
    const rawStr = textOf(reply.data)
    const message = { version: V3.CODEC_VERSION, walletType: 'Cold', rawStr } as const
    return {
      action: ACTION.ResponseMessageData,
      MessageID: textOf(reply.id),
      error: !!reply.error || !rawStr,
      ...message,
    }
  },

  encodeMessageSignRequest(walletID: string, chain: string, hash: string, contract?: string): string | null {
    const request = writerV2.hashRequest(chain, hash, contract)
    return request && JSON.stringify({ ...request, version: V3.CODEC_VERSION, walletID })
  },
} as const
const V3 = CSWalletBLECodecV3

const HEADER = 7
const CHECKSUM = 2

export function crc16(bytes: Uint8Array): number {
  let crc = 0xffff
  for (const byte of bytes) {
    crc ^= byte
    for (let bit = 0; bit < 8; bit++) crc = crc & 1 ? (crc >>> 1) ^ 0xa001 : crc >>> 1
  }
  return crc
}

function writeFrame(page: number, total: number, payload: Uint8Array): string {
  const frame = Uint8Array.of(...V3.FIXED_HEAD, page >> 8, page, total >> 8, total, payload.length, ...payload)
  const crc = crc16(frame)
  return base64.encode(Uint8Array.of(...frame, crc, crc >> 8))
}

/** Null unless head, length and checksum are right. */
function readFrame(value: string) {
  const bytes = decoded(() => base64.decode(value))
  if (!bytes || bytes.length < HEADER + CHECKSUM) return null
  const view = new DataView(bytes.buffer, bytes.byteOffset)
  const frame = { page: view.getUint16(2), total: view.getUint16(4), payload: bytes.subarray(HEADER, -CHECKSUM) }
  return writeFrame(frame.page, frame.total, frame.payload) === value ? frame : null
}

const BleCodePagingInfo = {
  SUCCESS_RECEIVE_AND_NEED_NEXT_PAGE: 'SUCCESS_RECEIVE_AND_NEED_NEXT_PAGE',
  FINISH_RECEIVE_MESSAGE: 'FINISH_RECEIVE_MESSAGE',
  ERR_INVALID_FRAME: 'invalid ble frame!',
  ERR_INCORRECT_ORDER: 'ble frame out of order!',
} as const
const INFO = BleCodePagingInfo

export type Outcome =
  | { readonly error: false; readonly message: typeof INFO.SUCCESS_RECEIVE_AND_NEED_NEXT_PAGE }
  | { readonly error: false; readonly message: typeof INFO.FINISH_RECEIVE_MESSAGE; readonly data: string }
  | { readonly error: true; readonly message: typeof INFO.ERR_INVALID_FRAME | typeof INFO.ERR_INCORRECT_ORDER }

/** Writes requests as frames. An instance joins the frames of one reply. */
export class CSWalletBLECoder {
  static readonly BleCodePagingInfo = BleCodePagingInfo

  static encodeDeviceVerifyCode(version: number, token: string): string {
    return JSON.stringify({ function: V3.FUNCTION_NAME_BLEWALLET_VERIFY_DEVICE_Req, version, token })
  }
  static encodeQueryMessageCode(version: number, id: string): string {
    return JSON.stringify({ function: V3.FUNCTION_NAME_MESSAGE_REQUEST, version, id })
  }

  /** As Base64 values. Null for another version, and where the frames can't be counted in 16 bits. */
  static framingBleData(version: number, code: string, frameSize: number): string[] | null {
    const bytes = utf8ToBytes(code)
    const size = Math.min(V3.PAGE_SIZE, frameSize - HEADER - CHECKSUM)
    const total = Math.ceil(bytes.length / size)
    if (version !== V3.CODEC_VERSION || !(total > 0 && total <= 0xffff)) return null
    return Array.from({ length: total }, (_, n) => writeFrame(n + 1, total, bytes.subarray(n * size, (n + 1) * size)))
  }
  static decodeBleCode = (text: string): Reply | null => V3.decodeBleCode(text)

  private readonly pages: Uint8Array[] = []
  decodeTotalPage = 0

  get decodeCurrentPage(): number {
    return this.pages.length
  }

  onGetNKBlePagingCode(value: string): Outcome {
    const frame = readFrame(value)
    if (!frame || frame.page > frame.total) return { error: true, message: INFO.ERR_INVALID_FRAME }
    this.decodeTotalPage ||= frame.total
    if (frame.page !== this.pages.length + 1 || frame.total !== this.decodeTotalPage)
      return { error: true, message: INFO.ERR_INCORRECT_ORDER }
    this.pages.push(frame.payload)
    if (frame.page < frame.total) return { error: false, message: INFO.SUCCESS_RECEIVE_AND_NEED_NEXT_PAGE }
    // Only now: a frame may end inside a character
    const data = new TextDecoder(V3.ENCODE_TYPE).decode(concatBytes(...this.pages))
    return { error: false, message: INFO.FINISH_RECEIVE_MESSAGE, data }
  }
}
