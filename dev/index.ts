import { evmServer } from './evmServer/index.ts'
import { explorer } from './explorer.ts'
import type { Servers } from './servers.ts'
import { geoIp, networkList, prices } from './services.ts'
import { tronServer } from './tronServer/index.ts'
import { utxoServer } from './utxoServer/index.ts'
import { okuServer } from './utxoServer/oku.ts'

const oku = okuServer({ faucet: true, blockTime: 2000 })

/** Everything that the app talks to, for `npm start` and `npm run preview`. */
export const allServers: Servers = {
  '/explorer': explorer(oku.newest),
  ...utxoServer({ faucet: true, blockTime: 2000 }).servers,
  '/api/oku/v1': oku.handle,
  '/api/eth/v2': evmServer({ faucet: true, blockTime: 2000 }).handle,
  '/geoip': geoIp,
  '/networks': networkList,
  '/price': prices,
  '/api/trx/v2': tronServer({ faucet: true, blockTime: 2000 }).handle,
}
