import { randomBytes } from 'node:crypto'
import { dataServer, pageOf } from '../accountServers/dataServer.ts'
import { blockClock, type Options } from '../accountServers/ledger.ts'
import { newOutput, type Output, randomPoint, readTransaction, type Viewer, viewerOf } from './outputs.ts'

interface Transaction {
  readonly hash: string
  readonly fee: bigint
  readonly keyImages: readonly string[]
  /** 0 while it waits. */
  height: number
  timestamp: number
  outputsFor(viewer: Viewer): Output[]
}
interface Owned extends Output {
  readonly transaction: Transaction
  readonly global_index: number
}
interface Account {
  readonly viewer: Viewer
  status: 'updating-step1' | 'updating-step2' | 'finsh'
  readonly outputs: Map<Transaction, Owned[]>
  /** By the key of the output. The view key alone can't tell them, so the wallet hands them in. */
  readonly keyImages: Map<string, string>
}

const XMR = 10n ** 12n
const FEE = { fee: 20_000, mask: 10_000 }
/** Decoys have the indexes below it. */
const FIRST_INDEX = 1_000_000

const seconds = () => Math.floor(Date.now() / 1000)
const sumOf = (outputs: readonly Output[]) => outputs.reduce((sum, { amount }) => sum + amount, 0n)

function learnKeyImages({ keyImages }: Account, jsonStr = '[]'): void {
  for (const { voutkey, keyimage } of JSON.parse(jsonStr)) keyImages.set(voutkey, keyimage)
}

/**
 * Monero's data server over a ledger in memory. A scan ends with the next block. It checks key images but no ring
 * signatures. With a faucet each newly registered account finds 10 XMR, in four outputs.
 */
export function moneroServer({ faucet = false, blockTime }: Options = {}) {
  const accounts = new Map<string, Account>()
  /** Oldest first. */
  const transactions: Transaction[] = []
  let [height, lastIndex] = [100, FIRST_INDEX]
  const mined = () => transactions.filter((transaction) => transaction.height)

  function mine(blocks = 1): void {
    for (const transaction of transactions)
      if (!transaction.height) Object.assign(transaction, { height: height + 1, timestamp: seconds() })
    height += blocks
    for (const account of accounts.values()) account.status = 'finsh'
  }

  function accountAt(address = ''): Account {
    const account = accounts.get(address)
    if (!account) throw new Error('the address is not registered')
    return account
  }
  function receivedIn(account: Account, transaction: Transaction): Owned[] {
    const found = () =>
      transaction.outputsFor(account.viewer).map((output) => ({ ...output, transaction, global_index: ++lastIndex }))
    if (!account.outputs.has(transaction)) account.outputs.set(transaction, found())
    return account.outputs.get(transaction)!
  }
  const received = (account: Account) => mined().flatMap((transaction) => receivedIn(account, transaction))
  const spentIn = (account: Account, { keyImages }: Transaction) =>
    received(account).filter(({ public_key }) => keyImages.includes(account.keyImages.get(public_key) ?? ''))
  function unspent(address = ''): Owned[] {
    const account = accounts.get(address)
    const spent = account ? mined().flatMap((transaction) => spentIn(account, transaction)) : []
    return account ? received(account).filter((output) => !spent.includes(output)) : []
  }

  function rowOf(account: Account, transaction: Transaction) {
    const [spent, got] = [spentIn(account, transaction), receivedIn(account, transaction)]
    if (spent.length + got.length === 0) return undefined
    const { hash, timestamp, fee } = transaction
    return {
      hash,
      timestamp,
      height: transaction.height,
      fee: String(fee),
      amount: String(sumOf(got) - sumOf(spent)),
      spent_utxos: spent.map(({ tx_pub_key, index, amount }) => ({
        tx_pub_key,
        out_index: index,
        amount: String(amount),
      })),
      receive_utxos: got.map(({ index, amount }) => ({ txno: index, amount: String(amount) })),
    }
  }

  /** One transaction for a registered account, long confirmed. */
  function pay(address: string, ...amounts: bigint[]): void {
    const { viewer } = accountAt(address)
    const outputs = amounts.map((amount) => newOutput(viewer, amount))
    const outputsFor = (other: Viewer) => (other === viewer ? outputs : [])
    const place = { height: ++height, timestamp: seconds() }
    transactions.push({ hash: randomBytes(32).toString('hex'), fee: 0n, keyImages: [], ...place, outputsFor })
    height += 10
  }

  function broadcast(txHex: string): string {
    const transaction = readTransaction(txHex)
    const seen = transactions.flatMap(({ keyImages }) => keyImages)
    if (transaction.keyImages.some((image) => seen.includes(image))) return 'reason=double spend, status=Failed'
    transactions.push({ ...transaction, height: 0, timestamp: seconds() })
    return 'OK'
  }

  const operations: Parameters<typeof dataServer>[0] = {
    '/registere': ({ address = '', viewKey = '' }) => {
      const viewer = viewerOf(address, viewKey)
      if (accounts.has(address)) return height
      accounts.set(address, { viewer, status: 'finsh', outputs: new Map(), keyImages: new Map() })
      if (faucet) pay(address, XMR, 2n * XMR, 3n * XMR, 4n * XMR)
      return height
    },
    '/accountinfo': ({ address = '' }) => {
      const status = accounts.get(address)?.status
      return status && { status, blocknumber: height, blocktimestamp: seconds() }
    },
    '/synchronize': ({ address = '', viewKey = '' }) => {
      viewerOf(address, viewKey)
      accountAt(address).status = 'updating-step1'
      return null
    },
    '/Keyimandutxo': ({ address, jsonStr }) => {
      learnKeyImages(accountAt(address), jsonStr)
      accountAt(address).status = 'updating-step2'
      return null
    },
    '/lastblock': () => height,
    '/balance': ({ moneroAddress }) => String(sumOf(unspent(moneroAddress))),
    '/remainutxo': ({ moneroAddress }) => ({
      ...FEE,
      utxoData: unspent(moneroAddress).map(({ transaction, amount, ...output }) =>
        Object.assign(output, { amount: String(amount), tx_hash: transaction.hash }),
      ),
    }),
    '/fakeutxo': ({ num, startindex }) =>
      Array.from({ length: Math.min(Number(num), 5000) }, (_, i) => ({
        global_index: String(Number(startindex) + i + 1),
        public_key: randomPoint(),
        rct: randomPoint(),
      })),
    '/txList': (fields) => {
      const account = accounts.get(fields.moneroAddress ?? '')
      const rows = account ? mined().flatMap((transaction) => rowOf(account, transaction) ?? []) : []
      return pageOf(rows.toReversed(), fields)
    },
    '/txinfo': ({ address, txhash }) => {
      const transaction = transactions.find(({ hash }) => hash === txhash)
      return transaction && rowOf(accountAt(address), transaction)
    },
    '/sendrawtransaction2': ({ txHex = '', address, jsonStr }) => {
      learnKeyImages(accountAt(address), jsonStr)
      return broadcast(txHex)
    },
  }
  const balance = (address: string) => sumOf(unspent(address))
  return {
    handle: dataServer(
      operations,
      blockClock(() => mine(), blockTime),
    ),
    mine,
    pay,
    balance,
  }
}
