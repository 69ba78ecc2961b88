import { utf8ToBytes } from '@noble/hashes/utils.js'
import { base64 } from '@scure/base'
import { fetchForeign } from '@core/httpRequest'
import { SECOND } from '@core/spans'
import { RefusedError } from '../../model'

const LONGEST = 100 * SECOND

/** How a line names its node. */
export interface NodeConfig {
  readonly protocol?: string
  readonly user?: string
  readonly pass?: string
  readonly host?: string
  readonly port?: string | number
}

/** Calls a node of the Bitcoin family through its JSON-RPC interface. */
export class NodeRpcClient {
  constructor(private readonly config: NodeConfig) {}

  async call<T>(method: string, ...params: readonly unknown[]): Promise<T> {
    const { protocol = 'http', host, port, user = '', pass = '' } = this.config
    if (!host) throw new RefusedError('No node is set for this network.')
    const response = await fetchForeign(`${protocol}://${host}${port ? `:${port}` : ''}/`, {
      method: 'POST',
      headers: {
        Authorization: `Basic ${base64.encode(utf8ToBytes(`${user}:${pass}`))}`,
        'Content-Type': 'application/json',
      },
      body: JSON.stringify({ jsonrpc: '1.0', id: method, method, params }),
      signal: AbortSignal.timeout(LONGEST),
    })
    // A refused call has a status of its own, and the reason in its body
    const reply = (await response.json().catch(() => null)) as {
      result?: T
      error?: { message?: string } | null
    } | null
    if (reply?.error?.message) throw new RefusedError(reply.error.message)
    // A gateway in front of the node answers in JSON of its own
    if (reply?.result === undefined || reply.error) throw new Error(`request fail(${response.status})`)
    return reply.result
  }
}
