import { Buffer } from 'buffer'
import type { UREncoder as Encoder } from './offlineWallet'

// The library takes Node's class for granted, from the moment it loads
Object.assign(globalThis, { Buffer })
const { UR, URDecoder, UREncoder } = await import('@ngraveio/bc-ur')

const PART_SIZE = 200 // bytes
/** The library makes room for as many parts as the first one announces. */
const MOST_PARTS = 1000

export function encodeParts(type: string, cbor: Uint8Array): Encoder {
  const encoder = new UREncoder(new UR(Buffer.from(cbor), type), PART_SIZE)
  return { nextPart: () => encoder.nextPart().toUpperCase() } // capitals make a smaller QR code
}

/** Joins the parts of a UR code, in whatever order they come. */
export class PartCollector {
  private decoder = new URDecoder()

  /** The whole message, or null while parts are missing. Throws on a damaged code. */
  take(part: string): { type: string; cbor: Uint8Array } | null {
    const count = /^[^/]+\/[^/]*-([^/]*)\//.exec(part)?.[1] ?? 1
    if (!(Number(count) <= MOST_PARTS)) throw new Error('The code has too many parts')
    if (!this.decoder.receivePart(part)) {
      this.decoder = new URDecoder() // another message begins
      this.decoder.receivePart(part)
    }
    const { decoder } = this
    if (!decoder.isComplete() && !decoder.isError()) return null
    this.decoder = new URDecoder()
    if (decoder.isError()) throw new Error('The parts do not fit together')
    const { type, cbor } = decoder.resultUR()
    return { type, cbor: Uint8Array.from(cbor) }
  }
}
