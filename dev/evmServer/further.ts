import type { Servers } from '../servers.ts'
import { furtherWires } from './furtherWires.ts'
import { evmServer, type Options } from './index.ts'
import { jxServer } from './jx.ts'

export type EvmPath = keyof typeof furtherWires

/** The data servers of the further EVM chains. Each starts a node of its own at its first request. */
export function furtherEvmServers(options: Omit<Options, 'wire'> = {}) {
  const made = Object.entries(furtherWires).map(
    ([path, wire]) => [path, (path === '/api/jxc/v1' ? jxServer : evmServer)({ ...options, wire })] as const,
  )
  return {
    chains: Object.fromEntries(made) as Record<EvmPath, ReturnType<typeof evmServer>>,
    servers: Object.fromEntries(made.map(([path, { handle }]) => [path, handle])) as Servers,
    async close(): Promise<void> {
      await Promise.all(made.map(([, chain]) => chain.close()))
    },
  }
}
