import { onTestFinished } from 'vitest'
import { furtherWires } from '../dev/evmServer/furtherWires.ts'
import { evmServer } from '../dev/evmServer/index.ts'
import { exchangeServer } from '../dev/exchange.ts'
import type { Servers } from '../dev/servers.ts'
import { prices } from '../dev/services.ts'
import { tronServer } from '../dev/tronServer/index.ts'
import { utxoServer } from '../dev/utxoServer/index.ts'
import { okuServer } from '../dev/utxoServer/oku.ts'

/** Of `WORDS` with `PASSWORD` as their passphrase, for the default key type. */
const OKU_ADDRESS = 'okusim1hgl938st59m62m7k0jdjnssyp9h00ed3a5aqcu'

/** The exchange service with its chains, which have money for the test wallet and make blocks when asked. */
export function openExchange(onEnd: (close: () => Promise<void>) => void = onTestFinished) {
  const options = { faucet: true }
  const chains = {
    oku: okuServer(), // a faucet would make a block for each key type, whenever the wallet gets round to it
    bitcoin: utxoServer(options),
    ethereum: evmServer(options),
    tron: tronServer(options),
    kep: evmServer({ ...options, wire: furtherWires['/api/kep/v2'] }),
    yChain: evmServer({ ...options, wire: furtherWires['/api/ych/v1'] }),
  }
  chains.oku.pay(OKU_ADDRESS, 500_00000000n)
  chains.oku.mine()
  const service = exchangeServer(chains)
  const servers: Servers = {
    ...chains.bitcoin.servers,
    '/api/oku/v1': chains.oku.handle,
    '/api/eth/v2': chains.ethereum.handle,
    '/api/trx/v2': chains.tron.handle,
    '/api/kep/v2': chains.kep.handle,
    '/api/ych/v1': chains.yChain.handle,
    '/price': prices,
    '/exchange': (...request) => service.handle(...request),
  }
  onEnd(async () => void (await Promise.all(Object.values(chains).map((chain) => chain.close()))))
  return { ...chains, service, servers }
}
