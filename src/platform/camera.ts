import { keepAwake } from './keepAwake'
import type { Answer, Question } from './qrReader'

export interface Point {
  x: number
  y: number
}
export interface Size {
  width: number
  height: number
}

/** A code that the camera sees, with its corners clockwise from the top left, in units of the frame. */
export interface ScannedCode {
  text: string
  corners: Point[]
  frame: Size
}

export interface CameraView {
  /** 1 shows the whole picture. Cameras that cannot zoom stay as they are. */
  zoom(factor: number): void
  stop(): void
}

export interface Camera {
  /**
   * Shows the back camera in the element and reports every code that it sees, until it is stopped.
   *
   * @param onTaken the user takes the permission back, or another app the camera
   */
  open(video: HTMLVideoElement, onCode: (code: ScannedCode) => void, onTaken: () => void): Promise<CameraView>
  /** A picture of the user's choice; null when the user turns back. */
  pickPicture(): Promise<Blob | null>
  /** The text of the QR code in a picture. Rejects when there is none. */
  readPicture(picture: Blob): Promise<string>
}

let reader: Worker | null = null

/** In a thread of its own, so that no touch waits for it. */
function startReader(): Worker {
  const worker = new Worker(new URL('./qrReader.ts', import.meta.url), { type: 'module' })
  worker.addEventListener('error', () => (reader = null)) // the next picture tries again
  return worker
}

async function read(source: VideoFrame | ImageBitmap, thorough = false): Promise<Answer> {
  const worker = (reader ??= startReader())
  const { port1, port2 } = new MessageChannel()
  const answer = new Promise<Answer>((resolve, reject) => {
    const fail = () => reject(new Error('The QR code reader did not start'))
    const take = ({ data }: MessageEvent<Answer>) => {
      worker.removeEventListener('error', fail) // it outlives thousands of frames
      resolve(data)
    }
    worker.addEventListener('error', fail)
    port1.addEventListener('message', take, { once: true })
    port1.start()
  })
  const question: Question = { source, thorough }
  worker.postMessage(question, [source, port2])
  return answer.finally(() => port1.close())
}

/** Null while the element has no picture, which happens between two frames too. */
async function readVideo(video: HTMLVideoElement): Promise<Answer> {
  try {
    return await read('VideoFrame' in globalThis ? new VideoFrame(video) : await createImageBitmap(video))
  } catch {
    return null
  }
}

/** Firefox tells of a new frame since 132; before that, each drawing of the page may have one. */
const onNextFrame = (video: HTMLVideoElement, run: () => void): number =>
  'requestVideoFrameCallback' in video ? video.requestVideoFrameCallback(run) : requestAnimationFrame(run)

/** Some phones deliver frames that lie on their side, while the picture on the screen stands upright. */
function upright(code: ScannedCode, { videoWidth, videoHeight }: HTMLVideoElement): ScannedCode {
  const { width, height } = code.frame
  if (width === height || width !== videoHeight || height !== videoWidth) return code
  const corners = code.corners.map(({ x, y }) => ({ x: height - y, y: x }))
  return { ...code, corners, frame: { width: height, height: width } }
}

const startCamera = () =>
  navigator.mediaDevices.getUserMedia({
    video: { facingMode: 'environment', width: { ideal: 1280 }, height: { ideal: 720 } },
  })
let started: MediaStream | null = null

/** Makes the browser ask. The camera then runs on for the view that opens next: some browsers would ask again. */
export async function requestCamera(): Promise<void> {
  const stream = (started = await startCamera())
  setTimeout(() => {
    if (started !== stream) return
    started = null
    for (const track of stream.getTracks()) track.stop()
  }, 2000)
}

export const camera: Camera = {
  async open(video, onCode, onTaken) {
    const stream = started ?? (await startCamera())
    started = null
    const [track] = stream.getVideoTracks()
    track?.addEventListener('ended', onTaken) // not after `stop()`
    const letSleep = keepAwake()
    let open = true
    const readFrame = async () => {
      if (!open) return
      const code = await readVideo(video)
      onNextFrame(video, readFrame)
      if (code && open) onCode(upright(code, video))
    }
    onNextFrame(video, readFrame)
    video.srcObject = stream
    video.play().catch(() => {}) // closed before it began
    return {
      zoom(factor) {
        const range = (track?.getCapabilities?.() as { zoom?: { min: number; max: number } } | undefined)?.zoom
        if (!range) return
        const zoom = Math.min(Math.max(factor, range.min), range.max)
        track!.applyConstraints({ advanced: [{ zoom } as MediaTrackConstraintSet] }).catch(() => {})
      },
      stop() {
        open = false
        track?.stop()
        video.srcObject = null
        letSleep()
      },
    }
  },

  pickPicture: () =>
    new Promise((resolve) => {
      const input = Object.assign(document.createElement('input'), { type: 'file', accept: 'image/*', hidden: true })
      const answer = () => {
        input.remove()
        resolve(input.files?.[0] ?? null)
      }
      input.addEventListener('change', answer)
      input.addEventListener('cancel', answer)
      document.body.append(input) // an iPhone may drop one outside the page while the user still chooses
      input.click()
    }),

  async readPicture(picture) {
    const code = await read(await createImageBitmap(picture), true)
    if (!code) throw new Error('There is no QR code in the picture')
    return code.text
  },
}
