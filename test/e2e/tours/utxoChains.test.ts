import { altChainServers } from '../../../dev/utxoServer/altChains.ts'
import { altChains } from '../../altChains'
import { paymentScreens, tour } from '../../tour'

/** Their screens differ from Bitcoin's: two forms of an address, an expiry height. */
const shown = altChains.filter(({ key }) => key === 'BCH' || key === 'ZEC')

tour(
  'relatives of Bitcoin',
  () => ({ servers: altChainServers({ faucet: true, blockTime: 2000 }) }),
  async function* (guide) {
    await guide.makeWallet()
    for (const { key, to } of shown) yield* paymentScreens(guide, key, to, '1.5')
  },
)
