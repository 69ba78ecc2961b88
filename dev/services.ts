import type { Server } from './servers.ts'

/** Where the device seems to be. */
export const geoIp: Server = (path) =>
  path === '/location'
    ? { ip: '203.0.113.7', country_name: 'Singapore', country_code: 'SG', city: 'Singapore' }
    : undefined

/** The service that may replace the lines to Bitcoin and Ethereum: here it never has others. */
export const networkList: Server = (path) => (path === '/list' ? { UpdateTime: 1 } : undefined)

const dollars: Record<string, number> = { BTC: 64000, ETH: 3200, TRX: 0.12, USDT: 1, OKU: 0.08, 'ZUL-OKU': 0.08 }
// Further UTXO chains
Object.assign(dollars, { BCH: 380, BCHA: 30, BSV: 50, LTC: 80, NMC: 1.2, DOGE: 0.13, ZEC: 28 })
// Further EVM chains
Object.assign(dollars, { 'BNB(BEP20)': 580, HT: 0.6, TAV: 0.3, ETHW: 3.5, ETF: 0.1, MATIC: 0.7 })
Object.assign(dollars, { KEP: 0.05, RUDA: 0.05, ZAZA: 1, JXC: 0.02, JXDT: 1, YCoin: 0.2 })
// Further account chains
Object.assign(dollars, { DOT: 7, 'BNB(BEP2)': 580, SOL: 150, XRP: 0.6, APT: 9, XMR: 160 })
const inAll = (usd: number) => ({ USD: usd, CNY: usd * 7.2, JPY: usd * 150 })
/** Market prices: always the same, so that a screen can be compared with the last one. */
export const prices: Server = (path, { method, fsyms = '' }) => {
  if (path !== '/api' || method !== 'getCoinRateBySymbols') return undefined
  const known = fsyms.split(',').filter((symbol) => symbol in dollars)
  return { code: 200, data: Object.fromEntries(known.map((symbol) => [symbol, inAll(dollars[symbol]!)])) }
}

/** A fixed address for the JSON-RPC interface of a node that takes whatever port is free. */
export const relayTo =
  (node: () => Promise<string>): Server =>
  async (_path, request) => {
    const options = { method: 'POST', headers: { 'Content-Type': 'application/json' }, body: JSON.stringify(request) }
    return (await fetch(await node(), options)).json()
  }
