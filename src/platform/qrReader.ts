// Runs in a worker: pixels in, the text of a QR code out
import { decodeQR, type DecodeFormat, type FinderPoints, type Image } from 'qr/decode.js'
import type { ScannedCode } from './camera'

export interface Question {
  source: VideoFrame | ImageBitmap
  /** A picture from the album has one chance, a camera has another frame at once. */
  thorough: boolean
}
export type Answer = ScannedCode | null

const LARGEST = 2048 // pixels; the photos of today's phones are four times as large

let pixels = new Uint8Array()
let frames = 0

/** Straight from the camera's memory: a canvas takes ten times as long. */
async function pixelsOfFrame(frame: VideoFrame): Promise<Image & { format: DecodeFormat }> {
  const size = frame.allocationSize()
  if (pixels.length < size) pixels = new Uint8Array(size)
  await frame.copyTo(pixels)
  const { width, height } = frame.visibleRect!
  return { width, height, data: pixels.subarray(0, size), format: frame.format as DecodeFormat }
}

function pixelsOfPicture(source: VideoFrame | ImageBitmap): Image {
  const size = 'displayWidth' in source ? [source.displayWidth, source.displayHeight] : [source.width, source.height]
  const scale = Math.min(1, LARGEST / Math.max(...size))
  const [width, height] = size.map((length) => Math.round(length * scale)) as [number, number]
  const context = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })!
  context.drawImage(source, 0, 0, width, height)
  return context.getImageData(0, 0, width, height)
}

async function read({ source, thorough }: Question): Promise<Answer> {
  const native = 'copyTo' in source && (await pixelsOfFrame(source).catch(() => null))
  const image = native || pixelsOfPicture(source)
  let points: FinderPoints | undefined
  const text = decodeQR(image, {
    format: native ? native.format : 'RGBA',
    // Three frames of four look for codes in a smaller picture; the fourth one finds small codes too
    nativeLimit: thorough || ++frames % 4 === 0 ? Infinity : 600,
    ...(thorough && { effort: Infinity, timeLimit: 2000 }),
    pointsOnDetect: (found) => (points = found),
  })
  return { text, corners: points?.bounds ?? [], frame: { width: image.width, height: image.height } }
}

addEventListener('message', async ({ data, ports: [port] }: MessageEvent<Question>) => {
  const answer = await read(data).catch(() => null) // no code in this picture
  data.source.close()
  port?.postMessage(answer)
})
