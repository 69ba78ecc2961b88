import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { signAndSendAction } from '@app/base/pages/stableToken/v2/execute'
import { BasePage } from '@app/base/ui/BasePage'
import { type AlertButton, install } from '@core/globals'
import { LIMIT } from '@core/spans'
import { NSTV2AdminActionStage as stages } from '@nk/blockchain/chain/evm/stableTokenV2/action'
import type { NorvikStableTokenV2 } from '@nk/blockchain/chain/evm/stableTokenV2/token'
import { SETTLED } from '@nk/blockchain/chain/evm/transaction'
import type { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import { BuildWithTokens, createWallet, openFurtherChains, Password } from './furtherEvm'

vi.mock('antd-mobile', () => ({})) // its styles need a bundler
vi.stubGlobal('window', globalThis)

const evm = openFurtherChains(['Ethereum_Test'], { faucet: true }, BuildWithTokens)('Ethereum_Test')
let wallet: HDWallet
let token: NorvikStableTokenV2
let alerts: string[]

beforeAll(async () => {
  wallet = await createWallet()
  token = wallet.HoldingChainCoin.find(({ Version }) => Version === 2) as NorvikStableTokenV2
  await token.getBalance()
  await token.SupplyAdmin.checkAdminRoleData()
})
beforeEach(() => {
  alerts = []
  const Alert = (title: string, _?: string, [button]: AlertButton[] = []) => {
    alerts.push(title)
    button?.onPress?.()
  }
  install({ Alert, passwordPrompt: async () => Password })
})

/** The page's time runs out while the broadcast waits for `release`. */
async function printTooSlowly(gasLimit: string) {
  const action = token.SupplyAdmin.printTokenAction(`0x${'c0'.repeat(20)}`, '5')!
  const transaction = await action.createActionTx()!.updatePreSendInfos()
  action.ActionTx = Object.assign(transaction, { GasLimit: gasLimit })
  const broadcast = transaction.sendTransaction.bind(transaction)
  let release: (() => void) | undefined
  transaction.sendTransaction = (...request) => {
    release = () => broadcast(...request)
    vi.advanceTimersByTime(LIMIT.long)
    vi.useRealTimers()
  }
  const page = Object.assign(new BasePage({}), { didMount: true })
  const send = action.send.bind(action)
  action.send = (options) => (vi.useFakeTimers({ toFake: ['setTimeout'], shouldAdvanceTime: true }), send(options))
  expect(await signAndSendAction(page, wallet, action)).toBe('unclear')
  expect(token.SupplyAdmin.Actions[0]).toMatchObject({ ActionID: action.ActionID, Stage: stages.SendActionTx })
  release!()
  return action
}

test('an action whose broadcast is answered too late stays on record, and is followed to its end', async () => {
  const action = await printTooSlowly('300000')
  await vi.waitFor(async () => expect((await action.ActionTx!.checkNonceForSending()).pendingNonce).toBe(1), 30_000)
  await evm.mine(SETTLED)
  expect((await action.updateActionState()).Stage).toBe(stages.ActionTxConfirmed)
  expect(alerts).toEqual(['No clear answer'])
})

test('a refusal that comes too late takes the action back, and is told', async () => {
  const action = await printTooSlowly('1')
  await vi.waitFor(() => expect(alerts).toEqual(['No clear answer', 'Not sent']), 30_000)
  expect(token.SupplyAdmin.Actions).not.toContain(action)
})
