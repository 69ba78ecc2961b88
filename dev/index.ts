import { chainExplorers, polygonServer } from './evmServer/explorers.ts'
import { furtherEvmServers } from './evmServer/further.ts'
import { aptosServer } from './accountServers/aptos.ts'
import { binanceServer } from './accountServers/binance.ts'
import { polkadotServer } from './accountServers/polkadot.ts'
import { rippleServer } from './accountServers/ripple.ts'
import { solanaServer } from './accountServers/solana.ts'
import { cardServer } from './cardServer.ts'
import { dcSite } from './dcSite.ts'
import { defiServers } from './defi.ts'
import { devicePage } from './devicePage.ts'
import { deviceService } from './deviceService.ts'
import { chatServer } from './chat.ts'
import { evmServer } from './evmServer/index.ts'
import { exchangeServer } from './exchange.ts'
import { explorer } from './explorer.ts'
import { gallery } from './gallery.ts'
import { orderServer } from './orderServer.ts'
import { moneroServer } from './moneroServer/index.ts'
import type { Servers } from './servers.ts'
import { geoIp, networkList, prices, relayTo } from './services.ts'
import { tronServer } from './tronServer/index.ts'
import { urWallet } from './urWallet.ts'
import { altChainServers } from './utxoServer/altChains.ts'
import { utxoServer } from './utxoServer/index.ts'
import { okuServer } from './utxoServer/oku.ts'

/** A chain that hands out test money and makes blocks by itself. */
const live = { faucet: true, blockTime: 2000 }
const oku = okuServer(live)
const bitcoin = utxoServer(live)
const ethereum = evmServer(live)
const furtherEvm = furtherEvmServers(live)
const tron = tronServer(live)

/** Everything that the app talks to, for `npm start` and `npm run preview`. */
export const allServers: Servers = {
  // Services of every build
  '/explorer': explorer(oku.newest),
  '/geoip': geoIp,
  '/networks': networkList,
  '/price': prices,

  // Bitcoin and the OKU chain
  ...bitcoin.servers,
  '/api/oku/v1': oku.handle,

  // Further UTXO chains
  ...altChainServers(live),

  // Ethereum
  '/api/eth/v2': ethereum.handle,
  '/second/api/eth/v2': ethereum.handle,
  '/node': relayTo(ethereum.nodeUrl),
  '/gallery': gallery,

  // Further EVM chains
  ...furtherEvm.servers,

  // Polygon, explorers and nodes
  '/polygon/api': polygonServer(live).handle,
  ...chainExplorers(furtherEvm.servers),

  // TRON
  '/api/trx/v2': tron.handle,

  // Further account chains
  '/api/dot/v1': polkadotServer(live).handle,
  '/bnb/api/v1': binanceServer(live).handle,
  '/sol': solanaServer(live).handle,
  '/xrp': rippleServer(live).handle,
  '/apt/v1': aptosServer(live).handle,

  // Monero
  '/api/xmr/v1': moneroServer(live).handle,

  // Cold-storage devices
  '/device': devicePage,
  '/device-service': deviceService().handle,

  // Key cards, external wallets
  '/card': cardServer().handle,
  '/ur': urWallet,

  // Orders of payment servers
  '/orders': orderServer(ethereum).handle,

  // DApps and DeFi
  ...defiServers().servers,

  // Exchange
  '/exchange': exchangeServer(
    { oku, bitcoin, ethereum, tron, kep: furtherEvm.chains['/api/kep/v2'], yChain: furtherEvm.chains['/api/ych/v1'] },
    live,
  ).handle,

  // Exchange sites
  '/dc': dcSite(ethereum).handle,

  // Chat
  ...chatServer().servers,
}
