import { onTestFinished } from 'vitest'
import { evmServer } from '../../../dev/evmServer/index.ts'
import { tronServer } from '../../../dev/tronServer/index.ts'
import { utxoServer } from '../../../dev/utxoServer/index.ts'
import { okuServer } from '../../../dev/utxoServer/oku.ts'
import { paymentScreens, tour } from '../../tour'

const BITCOIN = '1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA'
const ETHEREUM = '0x4e5b2e1dc63f6b91cb6cd759936495434c7e972f'
const TRON = 'TUEZSdKsoDHQMeZwihtdoBiN46zxhGWYdH'
const OKU = 'okusim1hgl938st59m62m7k0jdjnssyp9h00ed3a5aqcu'

/** The coins of this build, each with a payment that fits it. */
const payments: [symbol: string, to: string, amount: string][] = [
  ['BTC', BITCOIN, '0.25'],
  ['ETH', ETHEREUM, '1'],
  ['TRX', TRON, '25'],
  ['ZUL-OKU', OKU, '20.5'],
  // The first payments of their chains are in a block by now
  ['USDT (OMNI)', BITCOIN, '12.5'],
  ['USDT (ERC20)', ETHEREUM, '12.5'],
  ['USDT (TRC20)', TRON, '12.5'],
]

function phone() {
  const options = { faucet: true, blockTime: 2000 }
  const [evm, tron] = [evmServer(options), tronServer(options)]
  onTestFinished(async () => void (await Promise.all([evm.close(), tron.close()])))
  return {
    servers: {
      ...utxoServer(options).servers,
      '/api/oku/v1': okuServer(options).handle,
      '/api/eth/v2': evm.handle,
      '/api/trx/v2': tron.handle,
    },
  }
}

tour('payments', phone, async function* (guide) {
  await guide.makeWallet()
  for (const payment of payments) yield* paymentScreens(guide, ...payment)
})
