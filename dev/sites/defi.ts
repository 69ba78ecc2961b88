import { button, log } from './controls.ts'
import { related_coins, SHOP, VAULT } from './receivers.ts'

// A DeFi site that asks for everything that the wallet offers

interface Answer {
  action: string
  actionID: number
  error: boolean
  message: string
  data: unknown
}

const open = new Map<number, (answer: Answer) => void>()
let lastID = 0
const post = (message: object) => window.postMessage(JSON.stringify(message), location.origin)
const isTicked = (id: string) => document.querySelector<HTMLInputElement>(id)!.checked

addEventListener('message', ({ source, data }) => {
  if (source !== parent) return
  const answer: Answer = JSON.parse(data)
  const { action, actionID } = answer
  if (!action.startsWith('confirm')) return open.get(actionID)?.(answer)
  log(`Asked to ${action}: ${JSON.stringify(answer.data)}`)
  post({
    action,
    actionID,
    data: isTicked('#refuse') ? { result: 'no', message: 'Sold out' } : { result: 'txConfirmed' },
  })
})

function offer(label: string, request: () => object) {
  button(label, async () => {
    const actionID = ++lastID
    const { error, message, data } = await new Promise<Answer>((resolve) => {
      open.set(actionID, resolve)
      post({ actionID, ...request() })
    })
    if (error) throw new Error(message)
    return data
  })
}

offer('Addresses', () => ({ action: 'getAddress', related_coins }))
offer('Another wallet', () => ({ action: 'reSelectWallet', related_coins }))
offer('Sign hashes', () => ({
  action: 'signEthHash',
  data: {
    belongToChain: 'YChain',
    rawHash: [`0x${'a1'.repeat(32)}`, `0x${'b2'.repeat(32)}`],
    Descript: 'Open a vault and pledge 1 YGOLD',
    needGas: '1000000',
  },
}))

const onYChain = SHOP.replace('0x', '0xych')
for (const [label, action, to, value] of [
  ['Pay BTC', 'sendBtcTx', VAULT.BTC, '1000000'],
  ['Pay USDT on Omni', 'sendUSDTOmniTx', VAULT.BTC, '2500000000'],
  ['Pay USDT on TRON', 'sendUSDTTrc20Tx', VAULT.TRX, '12500000'],
  ['Pay YGOLD', 'sendYGoldTx', onYChain, '1500000000000000000'],
  ['Pay YUSD', 'sendYUSDTx', onYChain, '1999'],
] as const)
  offer(label, () => ({ action, data: { to, value, needConfirmed: isTicked('#confirm') } }))
