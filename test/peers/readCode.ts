import { readFile } from 'node:fs/promises'
import { createRequire } from 'node:module'
import { prepareZXingModule, readBarcodes } from 'zxing-wasm/reader'

const program = createRequire(import.meta.url).resolve('zxing-wasm/reader/zxing_reader.wasm')
let isReady = false

/** The text of the QR code on a screenshot, or undefined: another reader than the app's own. */
export async function readCode(screenshot: Uint8Array): Promise<string | undefined> {
  if (!isReady) prepareZXingModule({ overrides: { wasmBinary: (await readFile(program)).buffer as ArrayBuffer } })
  isReady = true
  const [code] = await readBarcodes(screenshot, { formats: ['QRCode'] })
  return code?.text
}
