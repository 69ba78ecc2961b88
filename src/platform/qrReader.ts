// Runs in a worker: pixels in, the text of a QR code out
import { _QRScanner as Scanner, decodeQR, type DecodeFormat, type FinderPoints, type Image } from 'qr/decode.js'
import type { ScannedCode } from './camera'

export interface Question {
  source: VideoFrame | ImageBitmap
  /** A picture from the album has one chance, a camera has another frame at once. */
  thorough: boolean
}
export type Answer = ScannedCode | null

const LARGEST = 2048 // pixels; the photos of today's phones are larger, their codes too

type Pixels = Image & { format: DecodeFormat }
let memory = new Uint8Array()

/** Straight from the camera's memory: a canvas takes ten times as long. */
async function pixelsOfFrame(frame: VideoFrame): Promise<Pixels> {
  const size = frame.allocationSize()
  if (memory.length < size) memory = new Uint8Array(size)
  await frame.copyTo(memory)
  const { width, height } = frame.visibleRect!
  return { width, height, data: memory.subarray(0, size), format: frame.format as DecodeFormat }
}

function pixelsOfPicture(source: VideoFrame | ImageBitmap): Pixels {
  const size = 'displayWidth' in source ? [source.displayWidth, source.displayHeight] : [source.width, source.height]
  const scale = Math.min(1, LARGEST / Math.max(...size))
  const [width, height] = size.map((length) => Math.round(length * scale)) as [number, number]
  const context = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })!
  context.drawImage(source, 0, 0, width, height)
  return { width, height, data: context.getImageData(0, 0, width, height).data, format: 'RGBA' }
}

let points: FinderPoints | undefined
const pointsOnDetect = (found: FinderPoints) => (points = found)
let scanner: Scanner | undefined
let frames = 0

/** Keeps its memory from frame to frame: making it anew takes four times as long as the reading. */
function readFrame(image: Pixels): string | null {
  const { width, height, format } = image
  const { maxSize } = scanner?.opts ?? {}
  if (!scanner || maxSize?.width !== width || maxSize.height !== height)
    scanner = new Scanner({ maxSize: { width, height }, pointsOnDetect })
  // Three frames of four look for codes in a smaller picture; the fourth one finds small codes too
  scanner.nativeLimit = ++frames % 4 === 0 ? Infinity : 600
  scanner.addImage(image, format)
  const [text] = scanner.decode()
  return typeof text === 'string' ? text : null
}

async function read({ source, thorough }: Question): Promise<Answer> {
  const native = 'copyTo' in source && (await pixelsOfFrame(source).catch(() => null))
  const image = native || pixelsOfPicture(source)
  const { width, height, format } = image
  const text = thorough
    ? decodeQR(image, { format, effort: Infinity, timeLimit: 2000, pointsOnDetect })
    : readFrame(image)
  return text ? { text, corners: points?.bounds ?? [], frame: { width, height } } : null
}

addEventListener('message', async ({ data, ports: [port] }: MessageEvent<Question>) => {
  const answer = await read(data).catch(() => null) // no code in this picture
  data.source.close()
  port?.postMessage(answer)
})
