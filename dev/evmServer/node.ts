import { spawn } from 'node:child_process'
import { createRequire } from 'node:module'
import { createInterface } from 'node:readline'
import type { Hash, TransactionReceipt } from 'viem'
import { endTogether } from '../endTogether.ts'

const require = createRequire(import.meta.url)
const processors: Partial<Record<string, string>> = { x64: 'amd64' }

export interface EvmNode {
  /** Where the node answers JSON-RPC, on loopback. */
  url: string
  /** One JSON-RPC call; rejects with the node's own message. */
  call<T = string>(method: string, ...params: unknown[]): Promise<T>
  close(): void
}

/**
 * A real EVM node with a chain of its own, up in a quarter of a second. It ends with this process.
 * Without a block time (milliseconds) it mines only when asked by `anvil_mine`.
 * `options` are further ones of the program, such as `--base-fee 0`.
 */
export async function startNode({ chainId = 1, blockTime = 0, options = [] as string[] } = {}): Promise<EvmNode> {
  // The program itself, not the package's launcher: ending the launcher could leave the node behind.
  const folder = `@foundry-rs/anvil-${process.platform}-${processors[process.arch] ?? process.arch}`
  const program = require.resolve(`${folder}/bin/anvil${process.platform === 'win32' ? '.exe' : ''}`)
  const mining = blockTime > 0 ? ['--block-time', String(blockTime / 1000)] : ['--no-mining']
  // It would write the state of each old block to the disk, and leave it there
  const inMemory = ['--prune-history', '100']
  const node = spawn(program, ['--port', '0', '--chain-id', String(chainId), ...mining, ...inMemory, ...options], {
    stdio: ['ignore', 'pipe', 'inherit'],
  })

  endTogether(node)

  const url = await new Promise<string>((resolve, reject) => {
    node.once('error', reject)
    node.once('exit', (code) => reject(new Error(`The EVM node ended with code ${code}`)))
    createInterface(node.stdout).on('line', (line) => {
      const address = /^Listening on (.+)$/.exec(line)?.[1]
      if (address) resolve(`http://${address}`)
    })
  })

  const call = async <T>(method: string, ...params: unknown[]): Promise<T> => {
    const body = JSON.stringify({ jsonrpc: '2.0', id: 1, method, params })
    const reply = await fetch(url, { method: 'POST', headers: { 'Content-Type': 'application/json' }, body })
    const { result, error } = (await reply.json()) as { result: T; error?: { message: string } }
    if (error) throw new Error(error.message)
    return result
  }
  return { url, call, close: () => void node.kill() }
}

interface Miner {
  mine(blocks: { blocks: number }): Promise<unknown>
  getTransactionReceipt(of: { hash: Hash }): Promise<TransactionReceipt>
}
/** Sends them and mines a block. Now and then the node takes one and neither mines nor keeps it: that one is sent again. */
export async function sendAndMine(node: Miner, sends: readonly (() => Promise<Hash>)[]): Promise<void> {
  for (let left = sends; left.length > 0;) {
    const hashes: Hash[] = []
    for (const send of left) hashes.push(await send())
    await node.mine({ blocks: 1 })
    const receipts = await Promise.all(hashes.map((hash) => node.getTransactionReceipt({ hash }).catch(() => null)))
    left = left.filter((_, index) => !receipts[index])
  }
}
