import { type Address, parseUnits, toHex } from 'viem'
import { type Node, place } from './place.ts'

/** In version 1 the store stands one address after the proxy, the implementation two. Version 2 is one contract. */
export interface StableToken {
  address: Address
  name: string
  symbol: string
  decimals: number
  version?: 2
}

const after = (address: Address, distance: bigint): Address => toHex(BigInt(address) + distance, { size: 20 })
export const layersOf = ({ address }: Pick<StableToken, 'address'>) => ({
  proxy: address,
  store: after(address, 1n),
  implementation: after(address, 2n),
})

/** Hands out a stable token. Its contracts appear with the first holder, who gets all its roles. */
export function stableTokenFaucet(token: StableToken, gasPrice?: bigint) {
  const { proxy, store, implementation } = layersOf(token)
  const served = new Map<string, Promise<void>>()
  let installed: ReturnType<typeof install> | undefined

  async function install(node: Node, admin: Address) {
    if (token.version === 2) {
      const call = await place(node, 'StableTokenV2', proxy, gasPrice)
      await call('setUp', token.name, token.symbol, token.decimals)
      await call('appoint', admin)
      return call
    }
    const callProxy = await place(node, 'StableProxy', proxy, gasPrice)
    const callStore = await place(node, 'StableStore', store, gasPrice)
    const call = await place(node, 'StableImplementation', implementation, gasPrice)
    await callProxy('describe', token.name, token.symbol, token.decimals)
    await callProxy('setUp', admin, implementation)
    await callStore('setUp', admin, implementation)
    await call('setUp', admin, proxy, store)
    return call
  }
  async function mint(node: Node, holder: Address) {
    const call = await (installed ??= install(node, holder))
    await call(token.version === 2 ? 'give' : 'mint', holder, parseUnits('1000', token.decimals))
    await node.mine({ blocks: 1 })
  }

  return {
    token,
    /** 1000 tokens, once for each address. */
    give(node: Node, address: string): Promise<void> {
      const holder = address.toLowerCase() as Address
      if (!served.has(holder)) served.set(holder, mint(node, holder))
      return served.get(holder)!
    },
  }
}
