import { decodeFunctionData, erc20Abi } from 'viem'
import type { Address, Hex } from 'viem'
import { DAY } from '../../src/core/spans.ts'
import type { MinedTransaction, Transfer } from '../evmServer/ledger.ts'
import { readBroadcast, type Broadcast, type Permission } from './broadcast.ts'
import { hashOf, toEvm, toTron, type TronNode } from './node.ts'

const SUN_PER_BYTE = 1000n
const PERMISSION_UPDATE_FEE = 100_000_000n
const MULTISIG_FEE = 1_000_000n
/** Of the payment that opens an account. It takes no bandwidth. */
const OPENING_FEE = 1_100_000n
/** Gas that each transaction of the node takes beside its energy. */
export const BASE_GAS = 21_000n
export const FREE_BYTES = 600

const today = (address: string) => `${address} ${Math.floor(Date.now() / DAY)}`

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
/** What the node has taken, and what it costs beyond the bytes. */
type Taken = Pick<Sent, 'transfer'> & { hash: Hex; energy?: bigint; fee?: bigint }

function transferIn(from: Address, contractAddress: Address, data: Hex): Transfer | undefined {
  if (!data.startsWith('0xa9059cbb')) return undefined
  const { args } = decodeFunctionData({ abi: erc20Abi, data })
  return { contractAddress, from, to: args![0] as Address, value: args![1] as bigint, index: 0 }
}

/** TRON's rules for what is sent: signatures and permissions, expiry, reference block, bandwidth and energy. */
export class Rules {
  readonly sent = new Map<Hex, Sent>()
  sunPerEnergy = 100n
  private readonly permissions = new Map<string, { owner: Permission; actives: Permission[] }>()
  private readonly usedBytes = new Map<string, number>()

  constructor(private readonly node: TronNode) {}

  usedToday(address: string): number {
    return this.usedBytes.get(today(address)) ?? 0
  }
  /** An address that has only got tokens is none yet. */
  async isOpen(account: string): Promise<boolean> {
    const { client } = this.node
    const address = toEvm(account)
    return (await client.getBalance({ address })) > 0n || (await client.getTransactionCount({ address })) > 0
  }
  permissionsOf(address: string) {
    const own = { threshold: 1, keys: [{ address, weight: 1 }] }
    const owner = { ...own, permission_name: 'owner' }
    return this.permissions.get(address) ?? { owner, actives: [{ ...own, id: 2, permission_name: 'active' }] }
  }
  feeOf({ hash, gasUsed }: MinedTransaction) {
    const netfee = this.sent.get(hash)?.netFee ?? 0n
    const energy = this.sent.get(hash)?.type === 'TriggerSmartContract' ? gasUsed - BASE_GAS : 0n
    return { netfee, energy, fee: netfee + energy * this.sunPerEnergy }
  }

  /** Takes a signed transaction and answers its id. */
  async broadcast(hex: string): Promise<string> {
    const transaction = readBroadcast(hex)
    await this.checkTime(transaction)
    this.checkSignatures(transaction)
    const { id, type, value, size, signers } = transaction
    const owner = toTron(value.owner_address)
    const from = toEvm(owner)
    const opens = type === 'TransferContract' && !(await this.isOpen(toTron(value.to_address!)))
    const isFree = !opens && this.usedToday(owner) + size <= FREE_BYTES
    const forBytes = isFree ? 0n : opens ? OPENING_FEE : BigInt(size) * SUN_PER_BYTE
    const bytesFee = signers.length > 1 ? forBytes + MULTISIG_FEE : forBytes

    const held = (await this.heldBy(from)) - bytesFee // the bytes are paid first
    const { hash, transfer, energy = 0n, fee = 0n } = await this.carryOut(transaction, held)
    const netFee = bytesFee + fee
    if (isFree) this.usedBytes.set(today(owner), this.usedToday(owner) + size)
    this.sent.set(hash, { id, type, netFee, transfer, from, owed: netFee + energy * this.sunPerEnergy })
    return id
  }

  private async checkTime({ id, raw }: Broadcast): Promise<void> {
    const { client } = this.node
    const latest = await client.getBlock()
    const now = Number(latest.timestamp) * 1000
    if (raw.expiration <= now || raw.expiration > now + DAY) throw new Error('TRANSACTION_EXPIRATION_ERROR')

    const distance = (latest.number - BigInt(`0x${raw.ref_block_bytes || 0}`)) & 0xffffn
    const reference = distance <= latest.number && (await client.getBlock({ blockNumber: latest.number - distance }))
    if (!reference || hashOf(reference).slice(16, 32) !== raw.ref_block_hash.toLowerCase())
      throw new Error('TAPOS_ERROR')
    if ([...this.sent.values()].some((other) => other.id === id)) throw new Error('DUP_TRANSACTION_ERROR')
  }
  private checkSignatures({ value, permissionId, signers }: Broadcast): void {
    const { owner, actives } = this.permissionsOf(toTron(value.owner_address))
    const permission = permissionId === 0 ? owner : actives.find((each) => each.id === permissionId)
    const weights = new Map(permission?.keys.map(({ address, weight }) => [address, weight]))
    const weight = signers.reduce((sum, signer) => sum + (weights.get(signer) ?? NaN), 0)
    if (!permission || new Set(signers).size < signers.length || !(weight >= permission.threshold)) {
      throw new Error('SIGERROR')
    }
  }
  /** Behind what waits for a block, and its fees. */
  private async heldBy(address: Address): Promise<bigint> {
    const owed = [...this.sent.values()].reduce((sum, { from, owed: fee }) => (from === address ? sum + fee : sum), 0n)
    return (await this.node.client.getBalance({ address, blockTag: 'pending' })) - owed
  }

  private carryOut(transaction: Broadcast, held: bigint): Promise<Taken> {
    if (transaction.type === 'TransferContract') return this.transfer(transaction, held)
    if (transaction.type === 'TriggerSmartContract') return this.call(transaction, held)
    return this.updatePermissions(transaction, held)
  }
  private async transfer({ value }: Broadcast, held: bigint): Promise<Taken> {
    const amount = enough(BigInt(value.amount ?? 0), held)
    if (amount === 0n || value.to_address === value.owner_address) throw new Error('CONTRACT_VALIDATE_ERROR')
    const [from, to] = [toEvm(value.owner_address), toEvm(value.to_address!)]
    return { hash: await this.node.send(from, to, amount, undefined, BASE_GAS) }
  }
  private async call({ value, raw }: Broadcast, held: bigint): Promise<Taken> {
    const { client, send } = this.node
    const [from, to] = [toEvm(value.owner_address), toEvm(value.contract_address!)]
    const data: Hex = `0x${value.data ?? ''}`
    const payable = enough(BigInt(value.call_value ?? 0), held)
    const [limit, left] = [BigInt(raw.fee_limit), held - payable]
    const most = (limit < left ? limit : left) / this.sunPerEnergy
    const question = { account: from, to, value: payable, data, gasPrice: 0n, blockTag: 'pending' } as const
    const energy = await client.estimateGas(question).then(
      (gas) => (gas - BASE_GAS < most ? gas - BASE_GAS : most),
      () => most,
    )
    return { hash: await send(from, to, payable, data, BASE_GAS + most), transfer: transferIn(from, to, data), energy }
  }
  private async updatePermissions({ value }: Broadcast, held: bigint): Promise<Taken> {
    if (value.actives!.some((active) => active.type !== 'Active')) throw new Error('active permission type is error')
    enough(PERMISSION_UPDATE_FEE, held)
    const owner = toTron(value.owner_address)
    this.permissions.set(owner, { owner: inBase58(value.owner!), actives: value.actives!.map(inBase58) })
    return { hash: await this.node.send(toEvm(owner), toEvm(owner), 0n), fee: PERMISSION_UPDATE_FEE }
  }
}

const inBase58 = (permission: Permission) => ({
  ...permission,
  keys: permission.keys.map((key) => ({ ...key, address: toTron(key.address) })),
})

function enough(amount: bigint, held: bigint): bigint {
  if (amount > held) throw new Error('balance is not sufficient')
  return amount
}
