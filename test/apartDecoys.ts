import type { Server } from '../dev/servers.ts'

/** A Monero server whose sets of decoys never overlap. From random places they would now and then, and fill no ring. */
export function apartDecoys(server: Server): Server {
  let sets = 0
  return (path, fields, ...rest) =>
    server(path, path === '/fakeutxo' ? { ...fields, startindex: String(100 * ++sets) } : fields, ...rest)
}
