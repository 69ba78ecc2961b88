import { beforeAll } from 'vitest'
import { evmServer } from '../../dev/evmServer/index.ts'
import { listen, type Servers } from '../../dev/servers.ts'
import { openWorld } from '../world'

/** Opens a world for all tests of a file, with its Ethereum data server in front of a real node. */
export function openEthereum(options?: Parameters<typeof evmServer>[0], beside: Servers = {}) {
  const evm = evmServer(options)
  beforeAll(async () => {
    const { url, close } = await listen({ '/api/eth/v2': evm.handle, ...beside })
    await openWorld({ url })
    return async () => {
      close()
      await evm.close()
    }
  })
  return evm
}
