import { escape, page } from './page.ts'
import type { Server } from './servers.ts'

interface Entry {
  hash: string
  /** 0 while it waits for a block. */
  height: number
  /** Seconds. */
  time: number
}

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
