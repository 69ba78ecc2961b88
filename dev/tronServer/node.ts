import { utils } from 'tronweb'
import { createTestClient, http, parseUnits, publicActions, walletActions } from 'viem'
import type { Address, Hex } from 'viem'
import { contract } from '../contracts/index.ts'
import { placeMultisigContracts } from '../contracts/multisig.ts'
import { startNode } from '../evmServer/node.ts'

export const toEvm = (address: string) => `0x${utils.address.toHex(address).slice(2).toLowerCase()}` as Address
const spelled = new Map<string, string>()
/** Each history names them all again, and their checksums take long. */
export function toTron(address: string): string {
  const inBase58 = spelled.get(address) ?? utils.address.fromHex(address.toLowerCase())
  spelled.set(address, inBase58)
  return inBase58
}
export const hashOf = ({ number, hash }: { number: bigint; hash: Hex }) =>
  number.toString(16).padStart(16, '0') + hash.slice(18)

/** The contract that the wallet's own table names. */
export const USDT = 'TR7NHqjeKQxGTCi8q8ZY4pL8otSzgjLj6t'
/** One that it doesn't, for the search to find. */
const UNLISTED = 'TTZhLCNXoCgudjmUbwsRwNUqhvFCjGjjrK'

/** An EVM node that counts in sun and takes no gas, with TRON's tokens and contracts. */
export async function openNode(blockTime: number) {
  const node = await startNode({ chainId: 728126428, blockTime })
  const client = createTestClient({ mode: 'anvil', transport: http(node.url), pollingInterval: 20 })
    .extend(publicActions)
    .extend(walletActions)
  const [bank] = (await client.getAddresses()) as [Address]
  const { abi, code } = await contract('Token')
  const free = { chain: null, gas: 1_000_000n, gasPrice: 0n }
  const send = (from: Address, to: Address, value: bigint, data?: Hex, gas = free.gas) =>
    client.sendTransaction({ ...free, account: from, to, value, data, gas })
  const write = (token: string, functionName: string, ...args: unknown[]) =>
    client.writeContract({ ...free, account: bank, abi, address: toEvm(token), functionName, args })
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
  return { node, client, bank, send, write }
}
export type TronNode = Awaited<ReturnType<typeof openNode>>
