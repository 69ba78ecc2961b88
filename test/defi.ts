import { deFiBusinessUtil } from '@app/okuwallet/deFiBusinessUtil'
import { AppConfig, install } from '@core/globals'
import { IDBFactory } from 'fake-indexeddb'
import { onTestFinished } from 'vitest'
import { defiServers } from '../dev/defi.ts'
import { listen, type Server } from '../dev/servers.ts'
import { everyChain, openWorld } from './world'

const serveAt = (api: string) => {
  Object.assign(AppConfig.Settings.defi, { productsUrl: api, registerUrl: api })
  AppConfig.Settings.services.PushNotify = api
}

/** A model test's world on an empty disk, with the local DeFi service behind every address of it. */
export async function openDeFiWorld() {
  const service = defiServers()
  /** What the service answers in place of its own. */
  const replies: object[] = []
  const handle: Server = (...request) => replies.shift() ?? service.servers['/defi'](...request)
  const { url, close } = await listen({ '/defi': handle })
  indexedDB = new IDBFactory()
  const world = await openWorld({ config: everyChain() })
  install({ DeFiBusinessUtil: new deFiBusinessUtil() })
  serveAt(`${url}/defi/api`)
  AppConfig.PowerBusinessItemsUrl = `${url}/defi/power?list=all`
  onTestFinished(close)
  return { ...world, ...service, replies, switchOff: () => serveAt('') }
}
