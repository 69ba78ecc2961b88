import { createServer, type IncomingMessage } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { Duplex, EventEmitter } from 'node:stream'
import type { Connect, Plugin, PreviewServer, ViteDevServer } from 'vite'

/**
 * Answers a path below its own ("" for its bare base) with a value for JSON, a `Response`, or undefined for "not found".
 * `fields` are those of the query and of a form or JSON body; `body` is there for plain texts and bytes.
 */
export type Server = ((
  path: string,
  fields: Record<string, string>,
  headers: IncomingMessage['headers'],
  body?: Buffer,
) => unknown) & {
  /** Takes the WebSocket connections to its bare base. */
  upgrade?(request: IncomingMessage, socket: Duplex, head: Buffer): unknown
}
/** Local servers by the path under which the app finds them. */
export type Servers = Record<string, Server>

function fieldsOf(query: URLSearchParams, type = '', body: Buffer): Record<string, string> {
  if (body.length > 0 && type.startsWith('application/json')) {
    const json = JSON.parse(body.toString())
    return query.size > 0 ? { ...Object.fromEntries(query), ...json } : json
  }
  const form = type.startsWith('application/x-www-form-urlencoded') ? new URLSearchParams(body.toString()) : []
  return Object.fromEntries([...query, ...form])
}

async function ask(servers: Servers, request: IncomingMessage): Promise<Response | null> {
  const { url = '/', headers } = request
  const { pathname, searchParams } = new URL(url, 'http://localhost')
  const mount = Object.keys(servers).find((path) => `${pathname}/`.startsWith(`${path}/`))
  if (mount === undefined) return null
  const body = Buffer.concat(await request.toArray())
  const fields = fieldsOf(searchParams, headers['content-type'], body)
  const answer = await servers[mount]!(pathname.slice(mount.length), fields, headers, body)
  if (answer instanceof Response) return answer
  return answer === undefined ? new Response(null, { status: 404 }) : Response.json(answer)
}

/**
 * What a service answers must never run as a page of the wallet's origin, where it would reach the wallet's document and
 * databases. A site that needs its scripts lives on a host of its own, such as `dapp.localhost`.
 */
function guards({ headers }: IncomingMessage): Record<string, string> {
  const isOtherOrigin = /\.localhost(:\d+)?$/.test(headers.host ?? '')
  return { 'x-content-type-options': 'nosniff', ...(!isOtherOrigin && { 'content-security-policy': 'sandbox' }) }
}

const middleware =
  (servers: Servers): Connect.NextHandleFunction =>
  async (request, response, next) => {
    try {
      const answer = await ask(servers, request)
      if (!answer) return next()
      response.writeHead(answer.status, { ...Object.fromEntries(answer.headers), ...guards(request) })
      response.end(Buffer.from(await answer.arrayBuffer()))
    } catch (error) {
      next(error)
    }
  }

/** Any other connection, such as Vite's own, is left to its own listeners. */
function serveSockets(servers: Servers, server: EventEmitter | null): void {
  server?.on('upgrade', (request: IncomingMessage, socket: Duplex, head: Buffer) =>
    servers[request.url ?? '']?.upgrade?.(request, socket, head),
  )
}

/** Puts the servers under the app's own address, in `vite` and `vite preview`. */
export function localServers(servers: Servers): Plugin {
  const mount = ({ middlewares, httpServer }: ViteDevServer | PreviewServer) => {
    middlewares.use(middleware(servers))
    serveSockets(servers, httpServer)
  }
  return { name: 'local-servers', configureServer: mount, configurePreviewServer: mount }
}

/**
 * Serves them alone on a free port.
 *
 * @param allowed the headers that pages of other origins may send. Without it these read no answer
 */
export async function listen(servers: Servers, allowed?: string): Promise<{ url: string; close(): void }> {
  const serve = middleware(servers)
  const server = createServer((request, response) => {
    if (allowed) {
      response.setHeader('access-control-allow-origin', '*')
      response.setHeader('access-control-allow-headers', allowed)
      if (request.method === 'OPTIONS') return void response.end()
    }
    serve(request, response, (error?: unknown) => response.writeHead(error ? 500 : 404).end())
  })
  // Key stretching can stop the process for seconds. The timer would then close a connection that a request has just taken
  server.keepAliveTimeout = 0
  serveSockets(servers, server)
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done))
  return { url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`, close: () => void server.close() }
}
