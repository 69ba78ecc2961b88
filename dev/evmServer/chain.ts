import {
  createTestClient,
  erc20Abi,
  http,
  parseUnits,
  publicActions,
  walletActions,
  type Address,
  type Hex,
} from 'viem'
import { placeStakePool } from '../contracts/apeStake.ts'
import { contract } from '../contracts/index.ts'
import { placeMultisigContracts } from '../contracts/multisig.ts'
import { Ledger } from './ledger.ts'
import { sendAndMine, startNode } from './node.ts'
import type { Wire } from './wires.ts'

type Amounts = { coin?: string; token?: string }

/** A real node with the tokens and contracts that the chain is to have. */
export async function openChain(wire: Wire, blockTime: number) {
  const node = await startNode({ chainId: wire.chainId, blockTime })
  const client = createTestClient({ mode: 'anvil', transport: http(node.url), pollingInterval: 20 })
    .extend(publicActions)
    .extend(walletActions)
  const [bank] = (await client.getAddresses()) as [Address]
  await client.setBalance({ address: bank, value: parseUnits('1000000000', 18) })
  const { abi } = await contract('Token')
  const write = (address: Address, functionName: string, ...args: unknown[]) =>
    client.writeContract({ account: bank, chain: null, abi, address, functionName, args, gas: 1_000_000n })
  for (const { address, name, symbol, decimals, kind = 'Token' } of [...wire.tokens, ...(wire.unlistedTokens ?? [])]) {
    await client.setCode({ address, bytecode: (await contract(kind)).code })
    await write(address, 'setUp', name, symbol, decimals)
    await write(address, 'mint', bank, parseUnits('1000000000', decimals))
  }
  await placeMultisigContracts(client)
  if (wire.stakePool) await placeStakePool(client, wire.stakePool)
  await client.mine({ blocks: 1 })

  let paying: Promise<unknown> = Promise.resolve() // one by one: two payments at once would get the same nonce
  return {
    node,
    client,
    ledger: new Ledger(client),

    /** Pays by real transactions and mines them: whole coins, and units of the tokens. */
    pay(to: string, { coin = '10', token = '1000' }: Amounts = {}, tokens = wire.tokens.slice(0, 1)) {
      const address = to as Address
      const value = parseUnits(coin, 18)
      const sends: (() => Promise<Hex>)[] = []
      if (value > 0n) sends.push(() => client.sendTransaction({ account: bank, chain: null, to: address, value }))
      for (const { address: contractAddress, decimals } of tokens) {
        const units = parseUnits(token, decimals)
        if (units > 0n) sends.push(() => write(contractAddress, 'transfer', address, units))
      }
      const paid = paying.then(() => sendAndMine(client, sends))
      paying = paid.catch(() => {})
      return paid
    },

    balanceOf: (token: Address, owner: Address): Promise<bigint> =>
      client.readContract({ abi: erc20Abi, address: token, functionName: 'balanceOf', args: [owner] }),

    async describe(address: Address) {
      const read = (functionName: 'name' | 'symbol' | 'decimals') =>
        client.readContract({ abi: erc20Abi, address, functionName })
      const [tokenName, symbol, decimals] = await Promise.all([read('name'), read('symbol'), read('decimals')])
      return { tokenName: String(tokenName), symbol: String(symbol), decimals: Number(decimals), address }
    },
  }
}
export type EvmChain = Awaited<ReturnType<typeof openChain>>
