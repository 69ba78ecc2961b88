import type { Server } from './servers.ts'

interface Entry {
  hash: string
  /** 0 while it waits for a block. */
  height: number
  /** Seconds. */
  time: number
}

const escape = (text: string) => text.replace(/[&<>"']/g, (sign) => `&#${sign.charCodeAt(0)};`)

const page = (title: string, body: string) =>
  new Response(
    `<!doctype html><html lang="en"><meta charset="utf-8"><meta name="viewport" content="width=device-width">
<title>${title}</title>
<style>
  body { margin: 0; padding: 16px; font: 16px/1.4 system-ui; color: #10212b; background: #f2f4f6 }
  h1 { font-size: 17px } a { color: #0b7285 } small { color: #566670 }
  li { padding: 12px 16px; background: #fff; overflow-wrap: anywhere; list-style: none; border-bottom: 1px solid #e4e9ec }
  ul { margin: 0; padding: 0; border-radius: 16px; overflow: hidden }
</style>
<h1>${title}</h1>${body}</html>`,
    { headers: { 'content-type': 'text/html; charset=utf-8' } },
  )

const clock = new Intl.DateTimeFormat('en-GB', { dateStyle: 'medium', timeStyle: 'short' })
const describe = ({ height, time }: Entry) =>
  `<small>${height ? `Block ${height}` : 'Waiting for a block'} · ${clock.format(time * 1000)}</small>`
const shortened = (hash: string) => `${hash.slice(0, 10)}…${hash.slice(-8)}`

/** The OKU chain's explorer: its newest transactions, and one of them. */
export const explorer =
  (transactions: () => Entry[] = () => []): Server =>
  (path, { data = '' }) => {
    if (path === '/') {
      const rows = transactions()
        .slice(0, 50)
        .map(
          (entry) =>
            `<li><a href="Transactionpage?data=${entry.hash}">${shortened(entry.hash)}</a><br>${describe(entry)}</li>`,
        )
      return page('OKU explorer', rows.length > 0 ? `<ul>${rows.join('')}</ul>` : '<p>No transactions yet.</p>')
    }
    if (path !== '/Transactionpage') return undefined
    const entry = transactions().find(({ hash }) => hash === data)
    return page('Transaction', `<ul><li>${escape(data)}<br>${entry ? describe(entry) : 'Unknown'}</li></ul>`)
  }
