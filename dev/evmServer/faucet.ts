import type { Address } from 'viem'
import type { EvmChain } from './chain.ts'
import type { Wire } from './wires.ts'

/** Pays each address when its balance is first asked for, and a token that no list has when that is asked for. */
export function faucetOf(started: () => Promise<EvmChain>, wire: Wire, blockTime: number) {
  const welcomes = new Map<string, Promise<void>>()
  const once = (key: string, pay: () => Promise<void>) => {
    const known = welcomes.get(key) ?? pay()
    welcomes.set(key, known)
    return known
  }

  async function greet(address: string) {
    const { client, pay } = await started()
    await pay(address, {}, wire.tokens)
    // A wallet in a browser outlives this chain, and knows which nonces it has used
    const nonce = Math.floor(Date.now() / 10_000)
    if (blockTime) await client.setNonce({ address: address as Address, nonce })
  }
  return {
    welcome: (address: string) => once(address.toLowerCase(), () => greet(address)),
    async welcomeTo(token: string, address: string) {
      const unlisted = wire.unlistedTokens?.find((one) => one.address === token.toLowerCase())
      const give = async () => (await started()).pay(address, { coin: '0' }, [unlisted!])
      if (unlisted) await once(`${token} ${address}`.toLowerCase(), give)
    },
  }
}
