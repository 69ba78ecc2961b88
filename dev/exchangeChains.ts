import { erc20Abi, parseAbi, parseEventLogs, type Address, type Hex } from 'viem'
import { layersOf } from './contracts/stableToken.ts'
import type { evmServer } from './evmServer/index.ts'
import type { Server } from './servers.ts'
import type { tronServer } from './tronServer/index.ts'
import type { utxoServer } from './utxoServer/index.ts'
import type { okuServer } from './utxoServer/oku.ts'

export type EvmServer = ReturnType<typeof evmServer>

/** The local chains on which the exchange service has money. It offers the pairs whose two sides are there. */
export interface Chains {
  oku?: ReturnType<typeof okuServer>
  bitcoin?: ReturnType<typeof utxoServer>
  ethereum?: EvmServer
  tron?: ReturnType<typeof tronServer>
  kep?: EvmServer
  yChain?: EvmServer
}

export interface Transfer {
  from: string
  to: string
  amount: bigint
}
export interface Seen {
  /** 0 while it waits for a block. */
  confirmations: number
  hasFailed: boolean
  /** Of the desk's asset, in their order. */
  transfers: Transfer[]
}

/** Where the service takes one asset and pays it out. */
export interface Desk {
  decimals: number
  /** In USD. */
  price: string
  lock: string
  /** Payouts come from here. */
  payer?: string
  /** Null while the chain doesn't know the transaction. */
  look(hash: string): Promise<Seen | null>
  /** Answers the hash of a real transaction. */
  pay?(to: string, amount: bigint): Promise<string>
}

export const ZERO_ADDRESS = `0x${'0'.repeat(40)}`
export const WRAPPED_OKU = '0x4f4b55546f6b656e000000000000000000000000'
/** The first account of every local EVM node. */
export const BANK = '0xf39fd6e51aad88f6f4ce6ab8827279cfffb92266'
const fromBank = { account: BANK, chain: null, gas: 1_000_000n } as const
const ZAZA = '0x5a415a4100000000000000000000000000000000'
const EVM_LOCK = `0x${'10c4'.repeat(10)}`
const TETHER = 31

/** The service reads the chains as the wallet does: through their data servers. */
async function details<Row>(server: Server, transactionHash: string): Promise<Row | null> {
  const reply = await server('/transactioninfo', { transactionHash }, { token: 'exchange' })
  return (reply as { data: Row | null }).data
}
const seen = (confirmed: number | string, transfers: Transfer[], hasFailed = false): Seen => ({
  confirmations: Math.max(0, Number(confirmed)),
  hasFailed,
  transfers,
})

function okuDesk(oku: NonNullable<Chains['oku']>): Desk {
  type Side = { address: string; value: number }
  return {
    decimals: 8,
    price: '0.08',
    lock: 'okusim1zrzpp3qscsgvgyxyzrzpp3qscsgvgyxyln60yh',
    payer: oku.treasury,
    async look(hash) {
      const row = await details<{ confirmed: number; inputs: Side[]; outputs: Side[] }>(oku.handle, hash)
      const from = row?.inputs[0]?.address ?? ''
      const outputs = row?.outputs.map(({ address, value }) => ({ from, to: address, amount: BigInt(value) }))
      return row && seen(row.confirmed, outputs!)
    },
    pay: async (to, amount) => oku.pay(to, amount),
  }
}

function omniDesk(bitcoin: NonNullable<Chains['bitcoin']>): Desk {
  type Row = { confirmed: number; sendingAddress: string; referenceAddress: string; propertyId: number; amount: string }
  return {
    decimals: 8,
    price: '1',
    lock: '1CounterpartyXXXXXXXXXXXXXXXUWLpVr',
    payer: '1BitcoinEaterAddressDontSendf59kuE',
    async look(hash) {
      const row = await details<Row>(bitcoin.servers['/api/omni/v2']!, hash)
      if (!row) return null
      const transfer = { from: row.sendingAddress, to: row.referenceAddress, amount: BigInt(row.amount) }
      return seen(row.confirmed, row.propertyId === TETHER ? [transfer] : [])
    },
    pay: (to, amount) => bitcoin.pay(to, amount, TETHER),
  }
}

function tronDesk(tron: NonNullable<Chains['tron']>): Desk {
  type Row = Record<'confirmed' | 'status' | 'from' | 'to' | 'value' | 'contractAddress', string>
  return {
    decimals: 6,
    price: '1',
    lock: 'TBVrgzomBFaju7Cgw64ixuup69xUXU2nVd',
    async look(hash) {
      const row = await details<Row>(tron.handle, hash)
      if (!row) return null
      const isUsdt = row.contractAddress === 'TR7NHqjeKQxGTCi8q8ZY4pL8otSzgjLj6t'
      const transfers = isUsdt ? [{ from: row.from, to: row.to, amount: BigInt(row.value) }] : []
      return seen(row.confirmed, transfers, row.status !== '1')
    },
  }
}

/** Of a token, or without one of the chain's coin. */
function evmDesk(evm: EvmServer, decimals: number, price: string, token?: Address): Desk {
  return {
    decimals,
    price,
    lock: EVM_LOCK,
    payer: BANK,
    async look(hash) {
      const client = await evm.client()
      const receipt = await client.getTransactionReceipt({ hash: hash as Hex }).catch(() => null)
      if (!receipt) return null
      const transfers = parseEventLogs({ abi: erc20Abi, eventName: 'Transfer', logs: receipt.logs })
        .filter(({ address }) => address === token)
        .map(({ args }) => ({ from: args.from, to: args.to, amount: args.value }))
      const height = await client.getBlockNumber({ cacheTime: 0 })
      return seen(Number(height - receipt.blockNumber) + 1, transfers, receipt.status !== 'success')
    },
    async pay(receiver, amount) {
      const client = await evm.client()
      const to = `0x${receiver.slice(-40)}` as const // YChain's addresses have a prefix
      if (!token) return client.sendTransaction({ ...fromBank, to, value: amount })
      const transfer = { abi: erc20Abi, address: token, functionName: 'transfer', args: [to, amount] } as const
      return client.writeContract({ ...fromBank, ...transfer })
    },
  }
}

/** The service has no stock of the stable token: it mints what it pays out. */
function zazaDesk(kep: EvmServer): Desk {
  const desk = evmDesk(kep, 18, '1', ZAZA)
  return {
    ...desk,
    async pay(to, amount) {
      const client = await kep.client()
      const { implementation } = layersOf({ address: ZAZA })
      const mint = { abi: parseAbi(['function mint(address, uint256)']), address: implementation } as const
      await client.writeContract({ ...mint, ...fromBank, functionName: 'mint', args: [BANK, amount] })
      return desk.pay!(to, amount)
    },
  }
}

export function desksOf({ oku, bitcoin, ethereum, tron, kep, yChain }: Chains) {
  return {
    oku: oku && okuDesk(oku),
    usdtOmni: bitcoin && omniDesk(bitcoin),
    usdtErc20: ethereum && evmDesk(ethereum, 6, '1', '0xdac17f958d2ee523a2206206994597c13d831ec7'),
    usdtTrc20: tron && tronDesk(tron),
    wrapped: ethereum && { ...evmDesk(ethereum, 18, '0.08', WRAPPED_OKU), lock: ZERO_ADDRESS },
    kep: ethereum && evmDesk(ethereum, 18, '0.05', '0x4b45500000000000000000000000000000000000'),
    ruda: kep && evmDesk(kep, 18, '0.05'),
    zaza: kep && zazaDesk(kep),
    ycoin: yChain && evmDesk(yChain, 18, '0.2'),
  }
}
export type AssetName = keyof ReturnType<typeof desksOf>
