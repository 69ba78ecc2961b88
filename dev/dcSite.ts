import type { Hex } from 'viem'
import type { evmServer } from './evmServer/index.ts'
import { codeRow, escape, page } from './page.ts'
import type { Server } from './servers.ts'

interface BoundWallet {
  wallet: string
  type: string
  id: string
  address: { ETH: string; BTC?: string }
}
interface Answer {
  walletList: BoundWallet[]
  tx: { index: number; txHash: string; txRawData: Hex; nonce: number }[]
  sigs: { index: number; sig: { hash: string; r: string; s: string; v: string } }[]
}

export const TILL = '0x7a11000000000000000000000000000000007a11'
export const USDT = '0xdac17f958d2ee523a2206206994597c13d831ec7'
const word = (digits: string) => digits.padStart(64, '0')

/** Not in the order of their indexes: nonces follow the list, the answer the indexes. */
const payments = [
  {
    index: 1,
    chain: 'ETH',
    to: USDT,
    isToken: true,
    token: { tokenTo: TILL, tokenValue: '12500000' },
    inputData: `0xa9059cbb${word(TILL.slice(2))}${word((12_500_000).toString(16))}`,
  },
  { index: 0, chain: 'ETH', to: TILL, val: '250000000000000000', gasPrice: '3000000000', gasLimit: '21000' },
]
const messages = [
  { index: 1, chain: 'ETH', msg: 'Sell 12.5 USDT & 0.25 ETH at the market price' },
  { index: 0, chain: 'ETH', msg: 'I accept the terms of the exchange.\n我接受交易所的条款。' },
]

const code = (act: string, data: object) =>
  JSON.stringify({ from: 'REZo', act, data: { orderID: act, ...data }, timeOut: Date.now() + 3_600_000 })

function check(condition: unknown, reason: string): asserts condition {
  if (!condition) throw new Error(reason)
}

/** An exchange site. Its orders are for the wallet that was bound last; it sends their payments to the chain. */
export function dcSite(evm: ReturnType<typeof evmServer>) {
  let bound: BoundWallet | undefined
  /** What wallets have answered, in words. */
  const heard: string[] = []

  const takes: Record<string, (answer: Answer, body: string) => Promise<void>> = {
    async bindWallet({ walletList }, body) {
      check(!body.includes('{'), 'This answer must be percent-encoded')
      bound = walletList[0]
      for (const { wallet, type, address } of walletList)
        heard.push(`Bound ${wallet} (${type}): ${JSON.stringify(address)}`)
    },
    async tx({ tx }, body) {
      check(body.includes('&data={"v":1,'), 'This answer must be plain JSON')
      const { Transaction } = await import('ethers')
      for (const { index, txHash, txRawData, nonce } of tx) {
        const signed = Transaction.from(txRawData)
        check(signed.from?.toLowerCase() === bound?.address.ETH, 'Another wallet has signed')
        check(signed.hash === txHash && signed.nonce === nonce, 'Hash or nonce are not those of the transaction')
        heard.push(`Payment ${index} with nonce ${nonce}`)
      }
      const client = await evm.client()
      for (const { txRawData } of tx.toSorted((a, b) => a.nonce - b.nonce))
        await client.sendRawTransaction({ serializedTransaction: txRawData })
    },
    async sigMessage({ sigs }, body) {
      check(body.includes('&data={"v":1,'), 'This answer must be plain JSON')
      const { id, recoverAddress } = await import('ethers')
      for (const { index, sig } of sigs) {
        const hash = id(messages.find((message) => message.index === index)!.msg)
        const signer = recoverAddress(hash, { r: sig.r, s: sig.s, v: Number(sig.v) }).toLowerCase()
        check(sig.hash === hash && signer === bound?.address.ETH, 'Another wallet has signed')
        heard.push(`Message ${index} is signed`)
      }
    },
  }

  function front(base: string): Response {
    const rows = [
      codeRow('Bind a wallet', code('bindWallet', { chain: ['BTC', 'ETH'], cbUrl: `${base}/answer` })),
      codeRow('Pay an order', code('tx', { detailUrl: `${base}/order` })),
      codeRow('Sign messages', code('sigMessage', { detailUrl: `${base}/order` })),
      ...heard.map((line) => `<li>${escape(line)}</li>`),
    ]
    return page('An exchange site', `<ul>${rows.join('')}</ul>`)
  }

  function order(base: string, act = '') {
    check(bound, 'Bind a wallet first')
    const entries = act === 'tx' ? { tx: payments } : { messages }
    return {
      act,
      data: {
        orderID: act,
        cbUrl: `${base}/answer`,
        walletID: bound.id,
        description: 'Your order no. 4711',
        ...entries,
      },
    }
  }

  const handle: Server = async (path, { orderID, data = '' }, { host }, body) => {
    const base = `http://${host}/dc`
    if (path.length < 2) return front(base)
    try {
      if (path === '/order') return { status: true, data: order(base, orderID) }
      if (path !== '/answer') return undefined
      const answer: { act: string; data: Answer } = JSON.parse(data)
      check(answer.act === orderID && Object.hasOwn(takes, orderID), 'Unknown order')
      await takes[orderID]!(answer.data, String(body))
      return { status: true }
    } catch (error) {
      return { status: false, message: (error as Error).message }
    }
  }
  return { handle, heard }
}
