import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { encodeQR } from 'qr'
import { onTestFinished } from 'vitest'

export const [WIDTH, HEIGHT] = [1280, 720]
const CODE = 440 // pixels
const SECOND = 5 // frames

/** One grey picture with the code in its middle, as YUV 4:2:0. */
export function picture(text: string | null): Buffer {
  const pixels = Buffer.alloc((WIDTH * HEIGHT * 3) / 2, 128).fill(90, 0, WIDTH * HEIGHT)
  if (text === null) return pixels
  const modules = encodeQR(text, 'raw', { ecc: 'low', border: 2 })
  const size = Math.floor(CODE / modules.length)
  const side = size * modules.length
  const start = ((HEIGHT - side) >> 1) * WIDTH + ((WIDTH - side) >> 1)
  for (let y = 0; y < side; y++)
    for (let x = 0; x < side; x++)
      pixels[start + y * WIDTH + x] = modules[Math.floor(y / size)]![Math.floor(x / size)] ? 30 : 220
  return pixels
}

/** A phone whose camera sees these texts as QR codes, each for a second, over and over. */
export function fakeCamera() {
  const folder = mkdtempSync(join(tmpdir(), 'camera-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const file = join(folder, 'camera.y4m')
  const camera = {
    /** What it sees from the next opening on. `null` is a picture without a code. */
    see(...texts: (string | null)[]) {
      const frames = texts.flatMap((text) => Array<Buffer>(SECOND).fill(picture(text)))
      const header = `YUV4MPEG2 W${WIDTH} H${HEIGHT} F${SECOND}:1 Ip A1:1 C420jpeg\n`
      writeFileSync(file, Buffer.concat([Buffer.from(header), ...frames.flatMap((f) => [Buffer.from('FRAME\n'), f])]))
    },
    /** Options for `openApp`. */
    browser: {
      permissions: ['camera'],
      args: [
        '--use-fake-device-for-media-stream',
        '--use-fake-ui-for-media-stream',
        `--use-file-for-fake-video-capture=${file}`,
      ],
    },
  }
  camera.see(null)
  return camera
}
