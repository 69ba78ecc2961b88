import type { Address, TestClient, WalletActions } from 'viem'
import { contract } from './index.ts'

export type Node = TestClient & WalletActions

/**
 * Puts a contract's code at an address, and gives a function that calls it. The calls wait for the next block.
 * They come from the node's second account, so that their nonces never meet those of a faucet.
 */
export async function place(node: Node, name: string, address: Address, gasPrice?: bigint) {
  const [{ abi, code }, [, account]] = await Promise.all([contract(name), node.getAddresses()])
  await node.setCode({ address, bytecode: code })
  return (functionName: string, ...args: unknown[]) =>
    node.writeContract({ account: account!, chain: null, abi, address, functionName, args, gas: 1_000_000n, gasPrice })
}
