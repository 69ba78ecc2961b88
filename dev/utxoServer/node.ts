import { spawn } from 'node:child_process'
import { mkdtemp, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { endTogether } from '../endTogether.ts'
import { freePort } from '../freePort.ts'

/** A real node of the Bitcoin family with a chain of its own, and some coins to give away. Ends with this process. */
export const startNode = () => start().catch(start) // another program may have taken the port meanwhile

async function start() {
  const folder = await mkdtemp(join(tmpdir(), 'utxo-node-'))
  const port = await freePort()
  const program = spawn(
    'litecoind',
    // With this dust fee the node passes outputs of 546, as Bitcoin does.
    ['-regtest', '-dustrelayfee=0.00003', '-fallbackfee=0.0001', '-txindex', '-listen=0', '-printtoconsole=0'].concat(
      `-datadir=${folder}`,
      `-rpcport=${port}`,
      '-addresstype=legacy', // Dogecoin has no address for a payer with a witness
      '-changetype=legacy',
      '-rpcbind=127.0.0.1',
      '-rpcallowip=127.0.0.1',
    ),
    { stdio: 'ignore' },
  )
  endTogether(program)
  const ended = new Promise<string>((done) => {
    program.once('exit', (code) => done(`litecoind ended with ${code}`))
    program.once('error', (error) => done(error.message))
  })

  async function call<T = string>(method: string, ...params: unknown[]): Promise<T> {
    const cookie = await readFile(join(folder, 'regtest/.cookie'))
    const response = await fetch(`http://127.0.0.1:${port}/`, {
      method: 'POST',
      headers: { authorization: `Basic ${cookie.toString('base64')}` },
      body: JSON.stringify({ method, params }),
    })
    const { result, error } = await response.json()
    if (error) throw new Error(error.message)
    return result
  }

  async function ready() {
    for (;;) {
      try {
        return await call('getblockcount')
      } catch {
        await setTimeout(50) // until it listens and has loaded its chain
      }
    }
  }
  const failure = await Promise.race([ready().then(() => null), ended])
  if (failure) {
    await rm(folder, { recursive: true, force: true })
    throw new Error(failure)
  }
  await call('createwallet', 'treasury')
  const home = await call('getnewaddress')
  await call('generatetoaddress', 101, home)

  return {
    call,
    /** The hashes of the new block's transactions. */
    async mine(): Promise<string[]> {
      const [block] = await call<[string]>('generatetoaddress', 1, home)
      return (await call<{ tx: string[] }>('getblock', block)).tx
    },
    async close() {
      program.kill()
      await ended
      await rm(folder, { recursive: true, force: true })
    },
  }
}

export type Node = Awaited<ReturnType<typeof startNode>>
