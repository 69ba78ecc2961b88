import { erc20Abi } from 'viem'
import { aptosServer } from '../../dev/accountServers/aptos.ts'
import { polygonServer } from '../../dev/evmServer/explorers.ts'
import { evmServer } from '../../dev/evmServer/index.ts'
import { wires } from '../../dev/evmServer/wires.ts'
import { moneroServer } from '../../dev/moneroServer/index.ts'
import type { Server, Servers } from '../../dev/servers.ts'
import { tronServer } from '../../dev/tronServer/index.ts'
import { utxoServer } from '../../dev/utxoServer/index.ts'
import { type Node, startNode } from '../../dev/utxoServer/node.ts'
import { okuServer } from '../../dev/utxoServer/oku.ts'
import { apartDecoys } from '../apartDecoys'
import { type Chain, furtherLedgers, inMemory, onEvm } from './furtherLedgers'

const COIN = 100_000_000n
const TETHER = 31

async function balanceAt(server: Server, fields: Record<string, string>): Promise<bigint> {
  const reply = (await server('/balance', fields, { token: 'judge' })) as { data: string }
  return BigInt(reply.data)
}

/** The local servers of all chains, by the coin or token that is paid there. Each starts with its first request. */
export function everyLedger() {
  const further = furtherLedgers()
  let starting: Promise<Node> | undefined
  let opening: Promise<ReturnType<typeof utxoServer>> | undefined
  const bitcoin = () => (opening ??= (starting = startNode()).then((node) => utxoServer({ node })))
  const onBitcoin =
    (path: string): Server =>
    async (...request) =>
      (await bitcoin()).servers[path]!(...request)
  const [eth, polygon, tron, oku, apt] = [evmServer(), polygonServer(), tronServer(), okuServer(), aptosServer()]
  const xmr = moneroServer()
  const servers: Servers = {
    ...further.servers,
    '/api/btc/v2': onBitcoin('/api/btc/v2'),
    '/api/omni/v2': onBitcoin('/api/omni/v2'),
    '/api/eth/v2': eth.handle,
    '/polygon/api': polygon.handle,
    '/api/trx/v2': tron.handle,
    '/api/oku/v1': oku.handle,
    '/apt/v1': apt.handle,
    '/api/xmr/v1': apartDecoys(xmr.handle),
  }
  const usdt = wires.ethereum.tokens[0]!.address

  const ledgers: Record<string, Chain> = {
    ...further.ledgers,
    BTC: {
      async fund(address) {
        await (await bitcoin()).pay(address, COIN)
        await (await bitcoin()).mine()
      },
      mine: async () => (await bitcoin()).mine(),
      balanceOf: (btcAddress) => balanceAt(servers['/api/btc/v2']!, { btcAddress }),
    },
    'USDT (OMNI)': {
      async fund(address) {
        await (await bitcoin()).pay(address, COIN)
        await (await bitcoin()).pay(address, COIN, TETHER)
        await (await bitcoin()).mine()
      },
      mine: async () => (await bitcoin()).mine(),
      balanceOf: (usdtAddress) => balanceAt(servers['/api/omni/v2']!, { usdtAddress, propertyid: String(TETHER) }),
    },
    OKU: {
      fund(address) {
        oku.pay(address, COIN)
        oku.mine()
      },
      mine: () => oku.mine(),
      balanceOf: (okuAddress) => balanceAt(oku.handle, { okuAddress }),
    },
    ETH: onEvm(eth),
    'USDT (ERC20)': {
      ...onEvm(eth),
      fund: (address) => eth.pay(address),
      balanceOf: async (address) =>
        (await eth.client()).readContract({
          abi: erc20Abi,
          address: usdt,
          functionName: 'balanceOf',
          args: [address as `0x${string}`],
        }),
    },
    MATIC: onEvm(polygon),
    TRX: {
      fund: (address) => tron.pay(address, { token: '0' }),
      mine: () => tron.mine(),
      balanceOf: async (address) => BigInt((await (await tron.chain()).account(address)).balance),
    },
    'USDT (TRC20)': {
      fund: (address) => tron.pay(address),
      mine: () => tron.mine(),
      balanceOf: async (address) => (await tron.chain()).tokenBalance(address, 'TR7NHqjeKQxGTCi8q8ZY4pL8otSzgjLj6t'),
    },
    APT: inMemory(apt.ledger),
    XMR: { fund: (address) => xmr.pay(address, 10n ** 11n), mine: () => xmr.mine(8), balanceOf: xmr.balance },
  }
  const close = async () => {
    await Promise.all([
      further.close(),
      starting?.then((node) => node.close()),
      eth.close(),
      polygon.close(),
      tron.close(),
    ])
  }
  return { servers, ledgers, commands: further.commands, close }
}
