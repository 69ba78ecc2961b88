import { utils } from 'tronweb'
import { createPublicClient, decodeFunctionData, encodeFunctionData, erc20Abi, http, parseEventLogs, toHex } from 'viem'
import type { Address, Hex, Log } from 'viem'
import { contract } from '../contracts/index.ts'
import { startNode } from '../evmServer/node.ts'
import { readBroadcast, type Broadcast, type Permission } from './broadcast.ts'

const SUN_PER_ENERGY = 100
const SUN_PER_BYTE = 1000
const PERMISSION_UPDATE_FEE = 100_000_000
const FREE_BYTES = 600
const DAY = 86_400_000
/** Gas that every transaction of the node takes and TRON doesn't know. */
const BASE_GAS = 21_000
export const USDT = 'TR7NHqjeKQxGTCi8q8ZY4pL8otSzgjLj6t'

/** A line of a history as the data server words it. */
export interface Row {
  type: string
  hash: string
  time: string
  from: string
  to?: string
  value: string
  blockNum: string
  blockHash: string
  status: string
  netfee: number
  energyusagetotal: number
  fee: number
  contractAddress?: string
  txIndex?: number
  tokenName?: string
  symbol?: string
  decimals?: number
}
interface Receipt {
  status: Hex
  gasUsed: Hex
  blockNumber: Hex
  logs: Log[]
}
interface Block {
  number: Hex
  hash: Hex
  timestamp: Hex
}
interface Sent {
  hash: Hex
  id: string
  type: Broadcast['type']
  from: Address
  to: Address
  value: bigint
  data?: Hex
  netFee: number
}

export const toEvm = (address: string) => `0x${utils.address.toHex(address).slice(2).toLowerCase()}` as Address
export const toTron = (address: string) => utils.address.fromHex(address.toLowerCase())
const hashOf = ({ number, hash }: Block) => number.slice(2).padStart(16, '0') + hash.slice(18)

/**
 * TRON's rules over an EVM node that counts in sun: signatures and permissions, expiry, reference block,
 * bandwidth and energy.
 */
export async function startChain(blockTime: number) {
  const node = await startNode({ chainId: 728126428, blockTime })
  const { call } = node
  const client = createPublicClient({ transport: http(node.url) })
  const { code, abi } = await contract('Token')
  const [treasury] = await call<Address[]>('eth_accounts')

  const permissions = new Map<string, { owner: Permission; actives: Permission[] }>()
  const usedBytes = new Map<string, number>()
  const rows: Row[] = []
  let height = 0
  let pending: Sent[] = []

  const send = (fields: { from?: Address; to: Address; value?: bigint; data?: Hex; gas?: number }) =>
    call<Hex>('eth_sendTransaction', {
      from: treasury,
      ...fields,
      value: toHex(fields.value ?? 0n),
      gas: toHex(fields.gas ?? 1_000_000),
      gasPrice: '0x0',
    })
  const blockAt = (number: Hex | 'latest') => call<Block>('eth_getBlockByNumber', number, false)
  const balance = (address: string) => client.getBalance({ address: toEvm(address) })
  const today = (address: string) => `${address} ${Math.floor(Date.now() / DAY)}`

  await call('anvil_setNextBlockBaseFeePerGas', '0x0')
  await call('anvil_autoImpersonateAccount', true)
  await call('anvil_setCode', toEvm(USDT), code)
  await send({
    to: toEvm(USDT),
    data: encodeFunctionData({ abi, functionName: 'setUp', args: ['Tether USD', 'USDT', 6] }),
  })
  await call('anvil_mine')

  function permissionsOf(address: string) {
    const own = { threshold: 1, keys: [{ address, weight: 1 }] }
    return (
      permissions.get(address) ?? {
        owner: { ...own, permission_name: 'owner' },
        actives: [{ ...own, id: 2, permission_name: 'active' }],
      }
    )
  }

  async function check({ id, raw, value, permissionId, signers }: Broadcast) {
    const latest = await blockAt('latest')
    const now = Number(latest.timestamp) * 1000
    if (raw.expiration <= now || raw.expiration > now + DAY) throw new Error('TRANSACTION_EXPIRATION_ERROR')

    const height = Number(latest.number)
    const distance = (height - parseInt(raw.ref_block_bytes, 16)) & 0xffff
    const reference = distance <= height && hashOf(await blockAt(toHex(height - distance))).slice(16, 32)
    if (reference !== raw.ref_block_hash.toLowerCase()) throw new Error('TAPOS_ERROR')
    if (rows.some(({ hash }) => hash === id) || pending.some((sent) => sent.id === id)) {
      throw new Error('DUP_TRANSACTION_ERROR')
    }

    const { owner, actives } = permissionsOf(toTron(value.owner_address))
    const permission = permissionId === 0 ? owner : actives.find((each) => each.id === permissionId)
    const weights = new Map(permission?.keys.map(({ address, weight }) => [address, weight]))
    const weight = signers.reduce((sum, signer) => sum + (weights.get(signer) ?? NaN), 0)
    if (!permission || new Set(signers).size < signers.length || !(weight >= permission.threshold)) {
      throw new Error('SIGERROR')
    }
  }

  /** Takes a signed transaction and answers its id. */
  async function broadcast(hex: string): Promise<string> {
    const transaction = readBroadcast(hex)
    await check(transaction)
    const { id, type, value, raw, size } = transaction
    const owner = toTron(value.owner_address)
    const from = toEvm(owner)
    const used = usedBytes.get(today(owner)) ?? 0
    const isFree = used + size <= FREE_BYTES
    let netFee = isFree ? 0 : size * SUN_PER_BYTE
    let target = { to: from, value: 0n, gas: BASE_GAS } as { to: Address; value: bigint; gas: number; data?: Hex }

    if (type === 'TransferContract') {
      target = { ...target, to: toEvm(value.to_address!), value: BigInt(value.amount ?? 0) }
      if (target.value === 0n || target.to === from) throw new Error('CONTRACT_VALIDATE_ERROR')
    } else if (type === 'TriggerSmartContract') {
      const sun = Math.min(raw.fee_limit, Number(await balance(owner)))
      const gas = BASE_GAS + Math.floor(sun / SUN_PER_ENERGY)
      const to = toEvm(value.contract_address!)
      target = { to, value: BigInt(value.call_value ?? 0), gas, data: `0x${value.data ?? ''}` }
    } else {
      const inBase58 = (permission: Permission) => ({
        ...permission,
        keys: permission.keys.map((key) => ({ ...key, address: toTron(key.address) })),
      })
      permissions.set(owner, { owner: inBase58(value.owner!), actives: value.actives!.map(inBase58) })
      netFee += PERMISSION_UPDATE_FEE
    }
    if ((await balance(owner)) < target.value + BigInt(netFee)) throw new Error('balance is not sufficient')
    const hash = await send({ from, ...target })
    if (isFree) usedBytes.set(today(owner), used + size)
    pending.push({ hash, id, type, from, ...target, netFee })
    return id
  }

  async function transfersOf({ to, data, from }: Sent, { logs, status }: Receipt) {
    const transfers = parseEventLogs({ abi: erc20Abi, eventName: 'Transfer', logs }).map(({ address, args }) => ({
      token: address,
      ...args,
    }))
    if (status === '0x0' && data?.startsWith('0xa9059cbb')) {
      const { args } = decodeFunctionData({ abi: erc20Abi, data })
      transfers.push({ token: to, from, to: args![0] as Address, value: args![1] as bigint })
    }
    return transfers
  }

  /** Charges what has been mined since and enters it into the histories. */
  async function settle() {
    height = Number(await call('eth_blockNumber'))
    const open = pending
    pending = []
    for (const sent of open) {
      const receipt = await call<Receipt | null>('eth_getTransactionReceipt', sent.hash)
      if (!receipt) {
        pending.push(sent)
        continue
      }
      const energy = Number(receipt.gasUsed) - BASE_GAS
      const fee = sent.netFee + energy * SUN_PER_ENERGY
      const left = (await client.getBalance({ address: sent.from })) - BigInt(fee)
      await call('anvil_setBalance', sent.from, toHex(left > 0n ? left : 0n))

      const block = await blockAt(receipt.blockNumber)
      const row: Row = {
        type: sent.type === 'TransferContract' ? '0' : sent.type,
        hash: sent.id,
        time: String(Number(block.timestamp)),
        from: toTron(sent.from),
        to: toTron(sent.to),
        value: String(sent.value),
        blockNum: String(Number(block.number)),
        blockHash: hashOf(block),
        status: String(Number(receipt.status)),
        netfee: sent.netFee,
        energyusagetotal: energy,
        fee,
      }
      const transfers = await transfersOf(sent, receipt)
      if (transfers.length === 0) rows.unshift(row)
      for (const [txIndex, { token, from, to, value }] of transfers.entries()) {
        const read = <Name extends 'name' | 'symbol' | 'decimals'>(functionName: Name) =>
          client.readContract({ abi: erc20Abi, address: token, functionName })
        rows.unshift({
          ...row,
          type: '2',
          from: toTron(from),
          to: toTron(to),
          value: String(value),
          contractAddress: toTron(token),
          txIndex,
          tokenName: String(await read('name')),
          symbol: String(await read('symbol')),
          decimals: Number(await read('decimals')),
        })
      }
    }
  }

  return {
    /** Newest first. */
    rows: () => rows.map((row) => ({ ...row, confirmed: String(height - Number(row.blockNum) + 1) })),
    call,
    balance,
    permissionsOf,
    broadcast,
    settle,
    usedBytes: (address: string) => usedBytes.get(today(address)) ?? 0,
    tokenBalance: (address: string, token: string) =>
      client.readContract({ abi: erc20Abi, address: toEvm(token), functionName: 'balanceOf', args: [toEvm(address)] }),
    async latestBlock() {
      const block = await blockAt('latest')
      return { timestamp: Number(block.timestamp) * 1000, blockNum: Number(block.number), hash: hashOf(block) }
    },
    /** Gives sun, or units of the test token, in a block of its own. */
    async pay(address: string, amount: bigint, token?: string) {
      const to = toEvm(address)
      const target = token
        ? { to: toEvm(token), value: 0n, data: encodeFunctionData({ abi, functionName: 'mint', args: [to, amount] }) }
        : { to, value: amount }
      const hash = await send(target)
      const type = token ? 'TriggerSmartContract' : 'TransferContract'
      pending.push({ hash, id: hash.slice(2), type, from: treasury!, ...target, netFee: 0 })
      await call('anvil_mine')
    },
    close: node.close,
  }
}
