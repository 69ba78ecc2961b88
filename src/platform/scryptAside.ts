import type { scrypt } from '@noble/hashes/scrypt.js'

/** How long its code may take to come. The work itself takes half a minute where the browser doesn't compile scripts. */
const LIMIT = 10_000 // ms

/** Scrypt in a thread of its own, which ends with it. Null where there is no thread, or none that starts. */
export async function scryptAside(...work: Parameters<typeof scrypt>): Promise<Uint8Array | null> {
  if (!('Worker' in globalThis)) return null
  const worker = new Worker(new URL('./scrypt.worker.ts', import.meta.url), { type: 'module' })
  const answer = new Promise<Uint8Array | null>((resolve) => {
    const timer = setTimeout(resolve, LIMIT, null)
    worker.addEventListener('message', ({ data }: MessageEvent<'started' | Uint8Array>) => {
      if (data === 'started') clearTimeout(timer)
      else resolve(data)
    })
    worker.addEventListener('error', () => resolve(null))
  })
  worker.postMessage(work, [])
  return answer.finally(() => worker.terminate())
}
