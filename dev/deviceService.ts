import { createHash, createHmac } from 'node:crypto'
import type { Server } from './servers.ts'

/** What the made-up maker has put into each of its devices. */
const MAKERS_KEY = 'a key for local tests'
const proof = (purpose: string, text: string) =>
  createHmac('sha256', MAKERS_KEY)
    .update(purpose + text)
    .digest('hex')

/** The verify code that a genuine device shows, and the answer that it expects. */
export const challengeOf = (serial: string): string => `${serial}.${proof('device', serial)}`
export const responseTo = (challenge: string): string => proof('server', challenge)

const KILOBYTES = 1536
export const firmware = (): Buffer<ArrayBuffer> => Buffer.alloc(KILOBYTES * 1024, 'Demo firmware 1.4.0\n')

/** The firmware server with one release, and the verification server. Tests change `release` as they need it. */
export function deviceService() {
  const release: Record<string, unknown> = {
    model: 'Demo',
    flavor: 'official',
    versionCode: '140',
    versionName: '1.4.0',
    publishTime: 1_790_000_000_000,
    updateInfo: 'Signs payments on Solana.\nShows long addresses in groups of four.',
    path: 'Demo/140/update.zip',
    md5: createHash('md5').update(firmware()).digest('hex'),
    size: KILOBYTES,
  }

  const handle: Server = (path, fields) => {
    switch (path) {
      case '/otab/ota/check':
        return fields.sn ? { code: 200, data: release } : { code: 400, msg: 'no serial number' }
      case '/otab/ota/download': {
        const headers = { 'content-type': 'application/zip', 'content-length': String(KILOBYTES * 1024) }
        return fields.path === release.path ? new Response(firmware(), { headers }) : undefined
      }
      case '/verify/verify/data/verify': {
        const { data: challenge = '' } = fields
        const isGenuine = challenge === challengeOf(challenge.split('.')[0]!)
        return isGenuine ? { code: 200, data: responseTo(challenge) } : { code: 403, msg: 'unknown device' }
      }
    }
  }
  return { handle, release }
}
