import { createDecipheriv } from 'node:crypto'
import { forwardingScript, getJavascript } from '../src/app/base/pages/webPages/provider/scripts.ts'
import { settings } from '../src/app/okuwallet/settings.ts'
import { HOUR } from '../src/core/spans.ts'
import { bundle, providerCode } from './bundle.ts'
import { page } from './page.ts'
import { failure, found } from './replies.ts'
import type { Server, Servers } from './servers.ts'
import { related_coins } from './sites/receivers.ts'

type Request = Partial<Record<'method' | 'sid' | 'wallet_address' | 'device_id' | 'id' | 'direction', string>> & {
  type?: number
  pageSize?: number
}

const script = (code: string) => new Response(code, { headers: { 'content-type': 'text/javascript' } })

function decipher(text = ''): Request | null {
  const { parameterKey, accessId } = settings.defi
  try {
    const cipher = createDecipheriv('aes-256-ecb', parameterKey, null)
    const request: Request = JSON.parse(cipher.update(text, 'base64', 'utf8') + cipher.final('utf8'))
    return request.sid === accessId ? request : null
  } catch {
    return null
  }
}

const news = [
  'The collateral of vault 17 is worth less than 150 % of its loan. Add some, or pay part of the loan back.',
  'The auction of vault 12 has begun. It ends in six hours.',
  'Vault 12 was sold for 1 480 YUSD. What is left after the loan is on its way to your address.',
  'Vault 9 is yours again.',
]

/**
 * A site of buttons and a log, for a host of its own. A browser injects nothing, so the site brings what a native shell
 * would put into it.
 */
function site(title: string, entry: string, injected: () => Promise<string>, fields = ''): Server {
  let code: Promise<string> | undefined
  const body = `<style>nav { display: flex; flex-wrap: wrap; gap: 8px; margin-bottom: 16px } label { display: block; margin-bottom: 12px }
button { padding: 10px 14px; border: 0; border-radius: 12px; font: inherit; color: #fff; background: #0b7285 }</style>
${fields}<nav></nav><ul></ul><script src="injected.js"></script><script src="site.js"></script>`
  return async (path) => {
    if (path === '/injected.js') return script(await injected())
    if (path === '/site.js') return script(await (code ??= bundle(entry)))
    return path === '/' ? page(title, body) : undefined
  }
}

const product = (order: number, product_name: string, product_introduce: string, host = '') => {
  return { order, product_name, product_introduce, link_url: `http://defi.localhost:${host.split(':')[1]}/vault/` }
}

const provider = async () => `if (!window.ethereum) { ${getJavascript('/node', 1, '', await providerCode(), 'IOS')} }`
const choices = `<label><input type="checkbox" id="confirm" checked> Confirm payments before they leave</label>
<label><input type="checkbox" id="refuse"> Refuse them</label>`

/** The DeFi service with its lists, its register and its messages; a DeFi site; a DApp, which reads from `/node`. */
export function defiServers() {
  /** Every request to the service, deciphered. */
  const heard: Request[] = []
  /** Newest first. */
  const messages = news.map((push_content, type) => {
    return { id: news.length - type, update_time: Date.now() - (type * 9 + 1) * HOUR, type, push_content }
  })

  const methods: Record<string, (request: Request, host?: string) => unknown> = {
    get_financials: (_, host) =>
      found([
        { ...product(1, 'Gold vault', 'Pledge BTC, USDT or YGOLD', host), related_coins },
        { ...product(2, 'Savings', 'Open to every wallet', host), chain_coins: ['BTC'] },
      ]),
    register_wallet: ({ wallet_address, device_id }) =>
      wallet_address && device_id ? found(null) : failure('wallet or device missing'),
    get_messages({ id, direction, pageSize }) {
      const isNewer = direction === 'asc'
      const rest = messages.filter((one) => !id || (isNewer ? one.id > Number(id) : one.id < Number(id)))
      const rows = isNewer ? rest.slice(-Number(pageSize)) : rest.slice(0, pageSize)
      return rows.length > 0 ? found(rows) : failure('no messages', 1000)
    },
    get_message({ id }) {
      const message = messages.find((one) => String(one.id) === id)
      return message ? found(message) : failure('no such message', 1000)
    },
  }

  const service: Server = (path, fields, { host }) => {
    if (path === '/power') {
      const owner = fields.wallet_address ? `Pays to ${fields.wallet_address}` : 'Needs a Bitcoin address'
      return found([product(1, 'Mining power', owner, host)])
    }
    if (path !== '/api') return undefined
    const request = decipher(fields.parameter_data)
    if (request) heard.push(request)
    return request && Object.hasOwn(methods, request.method ?? '')
      ? methods[request.method!]!(request, host)
      : failure('unknown request')
  }

  const servers = {
    '/defi': service,
    '/vault': site('Gold vault', 'dev/sites/defi.ts', async () => forwardingScript, choices),
    '/dapp': site('Sample DApp', 'dev/sites/dapp.ts', provider),
  } satisfies Servers
  return { servers, heard, messages }
}
