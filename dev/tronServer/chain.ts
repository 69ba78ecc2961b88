import { utils } from 'tronweb'
import {
  createTestClient,
  decodeFunctionData,
  erc20Abi,
  http,
  parseUnits,
  publicActions,
  toFunctionSelector,
  walletActions,
} from 'viem'
import type { Address, Hex } from 'viem'
import { DAY } from '../../src/core/spans.ts'
import { contract } from '../contracts/index.ts'
import { stableTokenFaucet } from '../contracts/stableToken.ts'
import { placeMultisigContracts, placeTronAccount } from '../contracts/multisig.ts'
import { Ledger, type MinedTransaction, type Transfer } from '../evmServer/ledger.ts'
import { sendAndMine, startNode } from '../evmServer/node.ts'
import { stableToken } from './stableToken.ts'
import { readBroadcast, type Broadcast, type Permission } from './broadcast.ts'

const SUN_PER_BYTE = 1000n
const PERMISSION_UPDATE_FEE = 100_000_000n
const MULTISIG_FEE = 1_000_000n
/** Of the payment that opens an account. It takes no bandwidth. */
const OPENING_FEE = 1_100_000n
/** Gas that each transaction of the node takes beside its energy. */
const BASE_GAS = 21_000n
/** The contract that the wallet's own table names. */
const USDT = 'TR7NHqjeKQxGTCi8q8ZY4pL8otSzgjLj6t'
/** One that it doesn't, for the search to find. */
const UNLISTED = 'TTZhLCNXoCgudjmUbwsRwNUqhvFCjGjjrK'

const FREE_BYTES = 600
const toEvm = (address: string) => `0x${utils.address.toHex(address).slice(2).toLowerCase()}` as Address
const toTron = (address: string) => utils.address.fromHex(address.toLowerCase())
const hashOf = ({ number, hash }: { number: bigint; hash: Hex }) =>
  number.toString(16).padStart(16, '0') + hash.slice(18)

const today = (address: string) => `${address} ${Math.floor(Date.now() / DAY)}`

/** The part of a history's line that requests go by. */
interface Row {
  type: string
  hash: string
  from: string
  to: string
  status: string
  /** In sun. */
  fee: number
  contractAddress?: string
}
/** What a broadcast says beyond the node's own transaction. */
interface Sent {
  id: string
  type: Broadcast['type']
  netFee: bigint
  /** The transfer that a call asks for, also when it then fails. */
  transfer?: Transfer
  from: Address
  /** The fee, until its block takes it. */
  owed: bigint
}

function transferIn(from: Address, contractAddress: Address, data: Hex): Transfer | undefined {
  if (!data.startsWith('0xa9059cbb')) return undefined
  const { args } = decodeFunctionData({ abi: erc20Abi, data })
  return { contractAddress, from, to: args![0] as Address, value: args![1] as bigint, index: 0 }
}

/**
 * TRON's rules over an EVM node that counts in sun: signatures and permissions, expiry, reference block,
 * bandwidth and energy.
 */
export async function startChain(blockTime: number) {
  const node = await startNode({ chainId: 728126428, blockTime })
  const client = createTestClient({ mode: 'anvil', transport: http(node.url), pollingInterval: 20 })
    .extend(publicActions)
    .extend(walletActions)
  const ledger = new Ledger(client)
  const [bank] = (await client.getAddresses()) as [Address]
  const sent = new Map<Hex, Sent>()
  const permissions = new Map<string, { owner: Permission; actives: Permission[] }>()
  const usedBytes = new Map<string, number>()
  const tokens = new Map<Address, Promise<{ tokenName: string; symbol: string; decimals: number }>>()
  const { ContractAddress, Name: name, Symbol: symbol, Decimal: decimals } = stableToken
  const stable = stableTokenFaucet({ address: toEvm(ContractAddress), name, symbol, decimals }, 0n)
  let charged = 0
  let sunPerEnergy = 100n

  const { abi, code } = await contract('Token')
  const send = (from: Address, to: Address, value: bigint, data?: Hex, gas = 1_000_000n) =>
    client.sendTransaction({ account: from, chain: null, to, value, data, gas, gasPrice: 0n })
  const write = (token: string, functionName: string, ...args: unknown[]) =>
    client.writeContract({
      account: bank,
      chain: null,
      abi,
      address: toEvm(token),
      functionName,
      args,
      gas: 1_000_000n,
      gasPrice: 0n,
    })
  await client.setNextBlockBaseFeePerGas({ baseFeePerGas: 0n })
  await client.setAutoImpersonate(true)
  await placeMultisigContracts(client, 'TronMultisigFactory')
  for (const [token, title, ticker, places] of [
    [USDT, 'Tether USD', 'USDT', 6],
    [UNLISTED, 'Coffee Token', 'COFFEE', 9],
  ] as const) {
    await client.setCode({ address: toEvm(token), bytecode: code })
    await write(token, 'setUp', title, ticker, places)
    await write(token, 'mint', bank, parseUnits('1000000000', places))
  }
  await client.mine({ blocks: 1 })

  const balance = (address: string) => client.getBalance({ address: toEvm(address) })
  /** An address that has only got tokens is none yet. */
  const isOpen = async (address: string) =>
    (await balance(address)) > 0n || (await client.getTransactionCount({ address: toEvm(address) })) > 0

  function permissionsOf(address: string) {
    const own = { threshold: 1, keys: [{ address, weight: 1 }] }
    const owner = { ...own, permission_name: 'owner' }
    return permissions.get(address) ?? { owner, actives: [{ ...own, id: 2, permission_name: 'active' }] }
  }

  async function check({ id, raw, value, permissionId, signers }: Broadcast) {
    const latest = await client.getBlock()
    const now = Number(latest.timestamp) * 1000
    if (raw.expiration <= now || raw.expiration > now + DAY) throw new Error('TRANSACTION_EXPIRATION_ERROR')

    const distance = (latest.number - BigInt(`0x${raw.ref_block_bytes || 0}`)) & 0xffffn
    const reference = distance <= latest.number && (await client.getBlock({ blockNumber: latest.number - distance }))
    if (!reference || hashOf(reference).slice(16, 32) !== raw.ref_block_hash.toLowerCase())
      throw new Error('TAPOS_ERROR')
    if ([...sent.values()].some((other) => other.id === id)) throw new Error('DUP_TRANSACTION_ERROR')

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
    const { id, type, value, raw, size, signers } = transaction
    const owner = toTron(value.owner_address)
    const from = toEvm(owner)
    // Behind what waits for a block, and its fees
    const owed = [...sent.values()].reduce((sum, other) => (other.from === from ? sum + other.owed : sum), 0n)
    const held = (await client.getBalance({ address: from, blockTag: 'pending' })) - owed
    const used = usedBytes.get(today(owner)) ?? 0
    const opens = type === 'TransferContract' && !(await isOpen(toTron(value.to_address!)))
    const isFree = !opens && used + size <= FREE_BYTES
    let netFee = isFree ? 0n : opens ? OPENING_FEE : BigInt(size) * SUN_PER_BYTE
    if (signers.length > 1) netFee += MULTISIG_FEE
    const enough = (amount: bigint) => {
      if (amount + netFee > held) throw new Error('balance is not sufficient')
      return amount
    }

    let hash: Hex
    let transfer: Transfer | undefined
    let energy = 0n
    if (type === 'TransferContract') {
      const amount = enough(BigInt(value.amount ?? 0))
      if (amount === 0n || value.to_address === value.owner_address) throw new Error('CONTRACT_VALIDATE_ERROR')
      hash = await send(from, toEvm(value.to_address!), amount, undefined, BASE_GAS)
    } else if (type === 'TriggerSmartContract') {
      const data: Hex = `0x${value.data ?? ''}`
      const payable = enough(BigInt(value.call_value ?? 0))
      // The bytes are paid first
      const sun = [BigInt(raw.fee_limit), held - payable - netFee].reduce((a, b) => (a < b ? a : b))
      transfer = transferIn(from, toEvm(value.contract_address!), data)
      const [to, most] = [toEvm(value.contract_address!), sun / sunPerEnergy]
      const needed = client.estimateGas({ account: from, to, value: payable, data, gasPrice: 0n, blockTag: 'pending' })
      energy = await needed.then(
        (gas) => (gas - BASE_GAS < most ? gas - BASE_GAS : most),
        () => most,
      )
      hash = await send(from, to, payable, data, BASE_GAS + most)
    } else {
      if (value.actives!.some((active) => active.type !== 'Active')) throw new Error('active permission type is error')
      netFee += PERMISSION_UPDATE_FEE
      enough(0n)
      const inBase58 = (permission: Permission) => ({
        ...permission,
        keys: permission.keys.map((key) => ({ ...key, address: toTron(key.address) })),
      })
      permissions.set(owner, { owner: inBase58(value.owner!), actives: value.actives!.map(inBase58) })
      hash = await send(from, from, 0n)
    }
    if (isFree) usedBytes.set(today(owner), used + size)
    sent.set(hash, { id, type, netFee, transfer, from, owed: netFee + energy * sunPerEnergy })
    return id
  }

  const feeOf = ({ hash, gasUsed }: MinedTransaction) => {
    const netfee = sent.get(hash)?.netFee ?? 0n
    const energy = sent.get(hash)?.type === 'TriggerSmartContract' ? gasUsed - BASE_GAS : 0n
    return { netfee, energy, fee: netfee + energy * sunPerEnergy }
  }

  /** Charges the fees of what has been mined since the last time. */
  async function settle() {
    await ledger.update()
    for (; charged < ledger.transactions.length; charged++) {
      const transaction = ledger.transactions[charged]!
      const { fee } = feeOf(transaction)
      const known = sent.get(transaction.hash)
      if (known) known.owed = 0n
      const left = (await client.getBalance({ address: transaction.from })) - fee
      if (fee > 0n) await client.setBalance({ address: transaction.from, value: left > 0n ? left : 0n })
    }
  }

  function describe(address: Address) {
    const read = (functionName: 'name' | 'symbol' | 'decimals') =>
      client.readContract({ abi: erc20Abi, address, functionName })
    const known = tokens.get(address)
    if (known) return known
    const description = Promise.all([read('name'), read('symbol'), read('decimals')]).then((texts) => ({
      tokenName: String(texts[0]),
      symbol: String(texts[1]),
      decimals: Number(texts[2]),
    }))
    tokens.set(address, description)
    return description
  }

  /** The lines of the histories that a transaction belongs to, as the data server words them. */
  async function rowsOf(transaction: MinedTransaction): Promise<Row[]> {
    const { hash, from, to, value, blockNumber, time, succeeded } = transaction
    const { id = hash.slice(2), type, transfer } = sent.get(hash) ?? {}
    const { netfee, energy, fee } = feeOf(transaction)
    const transfers = transaction.transfers.length === 0 && transfer ? [transfer] : transaction.transfers
    const row = {
      type: type === 'TriggerSmartContract' ? 'call' : '0',
      hash: id,
      time: String(time),
      from: toTron(from),
      to: toTron(to!),
      value: String(value),
      blockNumber: String(blockNumber),
      blockHash: hashOf({ number: blockNumber, hash: transaction.blockHash }),
      confirmed: String(ledger.height - blockNumber + 1n),
      status: succeeded ? '1' : '0',
      netfee: Number(netfee),
      energyusagetotal: Number(energy),
      fee: Number(fee),
      logs: transaction.logs,
    }
    if (transfers.length === 0) return [row]
    return Promise.all(
      transfers.map(async (each) => ({
        ...row,
        type: '2',
        from: toTron(each.from),
        to: toTron(each.to),
        value: String(each.value),
        contractAddress: toTron(each.contractAddress),
        txIndex: each.index,
        ...(await describe(each.contractAddress)),
      })),
    )
  }

  return {
    node,
    permissionsOf,
    broadcast,
    settle,
    /** Newest first. */
    rows: async () => (await Promise.all(ledger.transactions.map(rowsOf))).flat().toReversed(),
    isOpen,
    account: async (address: string) => ({
      balance: String(await balance(address)),
      freeNetLimit: FREE_BYTES,
      freeNetUsed: usedBytes.get(today(address)) ?? 0,
    }),
    tokenBalance: (address: string, token: string) =>
      client.readContract({ abi: erc20Abi, address: toEvm(token), functionName: 'balanceOf', args: [toEvm(address)] }),
    energyOf: async (from: string, contractAddress: string, method: string, args: string) =>
      Number(
        (await client.estimateGas({
          account: toEvm(from),
          to: toEvm(contractAddress),
          data: `${toFunctionSelector(method)}${args}`,
          gasPrice: 0n,
        })) - BASE_GAS,
      ),
    async rpc(method: string, params: unknown[]) {
      if (method === 'eth_getTransactionByHash') {
        const [hash] = [...sent].find(([, { id }]) => `0x${id}` === params[0]) ?? []
        return hash ? node.call(method, hash) : null
      }
      if (method === 'eth_gasPrice') return `0x${sunPerEnergy.toString(16)}`
      if (method === 'eth_estimateGas') await placeTronAccount(client, params[0] as { to: Address; data: Hex })
      return node.call(method, ...params)
    },
    async latestBlock() {
      const block = await client.getBlock()
      return { timestamp: Number(block.timestamp) * 1000, blockNum: Number(block.number), hash: hashOf(block) }
    },
    /** Pays by real transactions and mines them: whole TRX and USDT. */
    async pay(address: string, { coin = '1000', token = '1000' }: { coin?: string; token?: string } = {}) {
      const [sun, units] = [parseUnits(coin, 6), parseUnits(token, 6)]
      const sends: (() => Promise<Hex>)[] = []
      if (sun > 0n) sends.push(() => send(bank, toEvm(address), sun))
      if (units > 0n) sends.push(() => write(USDT, 'transfer', toEvm(address), units))
      await sendAndMine(client, sends)
    },
    giveStableToken: (address: string) => stable.give(client, toEvm(address)),
    mine: (blocks: number) => client.mine({ blocks }),
    /** The delegates have voted. */
    setEnergyPrice: (sun: bigint) => void (sunPerEnergy = sun),
  }
}
