import type { scrypt } from '@noble/hashes/scrypt.js'

const LIMIT = 10_000 // ms

/** Scrypt in a thread of its own, which ends with it. Null where there is no thread, or none that answers. */
export async function scryptAside(...work: Parameters<typeof scrypt>): Promise<Uint8Array | null> {
  if (!('Worker' in globalThis)) return null
  const worker = new Worker(new URL('./scrypt.worker.ts', import.meta.url), { type: 'module' })
  const answer = new Promise<Uint8Array | null>((resolve) => {
    worker.addEventListener('message', ({ data }: MessageEvent<Uint8Array>) => resolve(data))
    worker.addEventListener('error', () => resolve(null))
    setTimeout(resolve, LIMIT, null)
  })
  worker.postMessage(work, [])
  return answer.finally(() => worker.terminate())
}
