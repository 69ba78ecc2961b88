import { challengeOf } from './deviceService.ts'
import { codeRow, page } from './page.ts'
import type { Server } from './servers.ts'

const ID = '0demo-device'
const [BTC, ETH, TRX] = [
  '1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA',
  '0x9858effd232b4033e47d90003d41ec34ecaeda94',
  'TUEZSdKsoDHQMeZwihtdoBiN46zxhGWYdH',
]
const usdt = (contract: string) => [{ name: 'Tether USD', symbol: 'USDT', decimal: 6, contract }]
const wallet = {
  id: ID,
  name: 'Demo device',
  sn: 'DEMO-0001',
  model: 'Demo',
  coins: [
    { type: 0, address: BTC },
    { type: 1, address: ETH, tokens: usdt('0xdac17f958d2ee523a2206206994597c13d831ec7') },
    { type: 18, address: TRX, tokens: usdt('TR7NHqjeKQxGTCi8q8ZY4pL8otSzgjLj6t') },
  ],
}

/** A message of one plain page, in version 3. */
function code(name: string, payload: unknown): string {
  const data = JSON.stringify({ function: name, data: payload })
  return JSON.stringify({ source: 'cold', ver: 3, wid: ID, id: 'demo', total: 1, index: 1, data })
}

const firmware = { sn: wallet.sn, model: wallet.model, flavor: 'official', versionCode: 120, versionName: '1.2.0' }
const rows = [
  codeRow('Its wallet', code('wallet', wallet)),
  codeRow('Its firmware', code('otaCheck', { ...firmware, ap: 'Demo-update' })),
  codeRow('Its verify code', code('genuineVerifyRequest', challengeOf(wallet.sn))),
  codeRow('The verify code of a counterfeit', code('genuineVerifyRequest', `${wallet.sn}.${'5eed'.repeat(16)}`)),
  codeRow('Its request for Monero decoys', code('requestXmrMixinUtxo', { mixinNum: 15 })),
]

/** The codes of a made-up offline device. It signs nothing. */
export const devicePage: Server = (path) =>
  path.length > 1 ? undefined : page('An offline device', `<ul>${rows.join('')}</ul>`)
