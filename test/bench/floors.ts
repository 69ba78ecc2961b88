// Runs in the page: the same work without our code around it
import { scrypt } from '@noble/hashes/scrypt.js'
import { mnemonicToSeedSync } from '@scure/bip39'
import { _QRScanner as Scanner } from 'qr/decode.js'

declare global {
  var floors: {
    timeOf(work: () => unknown): Promise<number>
    stretch(words: string, password: string): void
    readCode(frame: VideoFrame): Promise<void>
  }
}

let scanner: Scanner | undefined
/**
 * This buffer and the scanner below are made for the first frame and then reused, so later frames
 * must not be larger than it.
 */
let memory: Uint8Array<ArrayBuffer> | undefined
globalThis.floors = {
  async timeOf(work) {
    const start = performance.now()
    // The await takes a plain value too, so synchronous work can be timed the same way.
    await work()
    return performance.now() - start
  },
  stretch(words, password) {
    // With N = 32768 and r = 8 this fills 128 * 8 * 32768 bytes, which is 32 MiB.
    scrypt(password, 'a salt', { N: 2 ** 15, r: 8, p: 1, dkLen: 32 })
    mnemonicToSeedSync(words, password)
  },
  async readCode(frame) {
    const { width, height } = frame.visibleRect!
    const data = (memory ??= new Uint8Array(frame.allocationSize()))
    await frame.copyTo(data)
    frame.close()
    scanner ??= new Scanner({ maxSize: { width, height } })
    scanner.nativeLimit = 600
    scanner.addImage({ data, width, height }, 'I420')
    // An unread code must throw, or a failed scan would count as a time.
    if (!scanner.decode()[0]) throw new Error('the code was not read')
  },
}
