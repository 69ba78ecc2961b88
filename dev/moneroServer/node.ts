import { spawn } from 'node:child_process'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { endTogether } from '../endTogether.ts'
import { freePort } from '../freePort.ts'

/** A real Monero node with a chain of its own. Ends with this process. */
export async function startMoneroNode() {
  const folder = await mkdtemp(join(tmpdir(), 'monero-node-'))
  const port = await freePort()
  const chain = ['--regtest', '--offline', '--fixed-difficulty=1', `--data-dir=${folder}`, '--db-sync-mode=fastest']
  const quiet = ['--non-interactive', '--no-zmq', '--no-igd', '--check-updates=disabled', '--disable-dns-checkpoints']
  const program = spawn('monerod', [...chain, ...quiet, `--rpc-bind-port=${port}`], { stdio: 'ignore' })
  endTogether(program)
  let failure: string | undefined
  const ended = new Promise<void>((done) => {
    program.once('exit', (code) => done(void (failure = `monerod ended with ${code}`)))
    program.once('error', (error) => done(void (failure = error.message)))
  })

  async function post<T>(path: string, body: object): Promise<T> {
    const response = await fetch(`http://127.0.0.1:${port}/${path}`, { method: 'POST', body: JSON.stringify(body) })
    return response.json()
  }
  async function call<T>(method: string, params: object = {}): Promise<T> {
    const { result, error } = await post<{ result: T; error?: Error }>('json_rpc', { jsonrpc: '2.0', method, params })
    if (error) throw new Error(error.message)
    return result
  }
  async function close(): Promise<void> {
    program.kill('SIGKILL')
    await ended
    await rm(folder, { recursive: true, force: true })
  }

  while (!(await call('get_block_count').catch(() => null))) {
    if (failure) throw (await close(), new Error(failure))
    await setTimeout(100)
  }
  return { post, call, close }
}
