import { NorvikQRCoder, type ParsedMessage } from '@coldwallet/qr/coder'
import '@coldwallet/qr/readers'

/** What the scanner and the waiting screen make of these pages. */
export function scan(pages: readonly string[]): ParsedMessage | null {
  const coder = new NorvikQRCoder()
  const last = pages.map((page) => coder.decodeQRCodeString(page)).at(-1)
  if (last?.message !== 'FINISH_RECEIVE_MESSAGE') throw new Error(`The pages don't join: ${last?.message}`)
  return NorvikQRCoder.parseData(last.data)
}
