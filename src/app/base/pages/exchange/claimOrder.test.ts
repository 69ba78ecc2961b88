import { expect, onTestFinished, test, vi } from 'vitest'
import { _t, Alert, install, RedEvave } from '@core/globals'
import type { NorvikDAduriToken } from '@nk/blockchain/chain/evm/token'
import { NorvikDAduriTransaction } from '@nk/blockchain/chain/evm/transaction'
import type { UtxoCoin } from '@nk/blockchain/chain/utxo/UtxoCoin'
import { sendPayment } from '@nk/blockchain/payment/send'
import { T2TDexExchangeTag } from '@function_module/exchange'
import { ClaimMappingOrderStatus } from '@function_module/exchange/order'
import { dataOf } from '@function_module/exchange/ServiceClient'
import { signExchangePayment } from '@function_module/exchange/signExchangePayment'
import { openExchange } from '@test/exchange'
import { send } from '@test/send'
import { PASSWORD, WORDS } from '@test/wallet'
import { openWorld } from '@test/world'
import { listen, type Server } from '../../../../../dev/servers.ts'
import { BasePage } from '../../ui/BasePage'
import { claimOrder } from './claimOrder'
import { ExchangeForm } from './exchangeForm'
import { T2TDExchangePage } from './T2TDExchangePage'
import { lockedInFront } from '../home/PageLock'
import { UIMgr } from '../../ui/navigation/navigation'

vi.mock('antd-mobile', () => ({})) // its styles need a bundler
vi.stubGlobal('window', globalThis)

/** A wallet whose order only waits for its claim, which the service answers no sooner than it may. */
async function openClaim(mayAnswer: Promise<unknown> = Promise.resolve()) {
  const exchange = openExchange()
  const late =
    (server: Server): Server =>
    async (path, fields, ...rest) => {
      const answer = server(path, fields, ...rest)
      if (fields.method === 'send_single_sign_token_raw') await mayAnswer
      return answer
    }
  const { url, close } = await listen(
    Object.fromEntries(Object.entries(exchange.servers).map(([path, server]) => [path, late(server)])),
  )
  onTestFinished(close)
  await openWorld({ url })
  await RedEvave._wakeupT2TDExchangeMgr()
  const Mnemonic = { str: WORDS, language: 'en' }
  const info = { Name: 'Mine', Mnemonic, Password: PASSWORD, PasswordType: 'Passphrase' } as const
  const wallet = await RedEvave.WalletMgr.createHDWallet(info)
  const manager = RedEvave.AppT2TDExchangeMgr!

  const { OKU_to_Erc20OKU: tag } = T2TDexExchangeTag
  const exchanger = manager.AllExchanger.find(({ ExchangeTag, asDefault }) => ExchangeTag === tag && asDefault)!
  await exchanger.updateExchangeRate()
  const oku = exchanger.paymentTokenInWallet(wallet) as UtxoCoin
  await oku.getBalance()
  const transaction = await oku.createNewTransaction([{ address: exchanger.LockAddress[0]!, value: '100000000' }], 0)
  const order = await signExchangePayment({ exchanger, wallet, transaction }, PASSWORD)
  await dataOf((done) => order.sendOrder(done))
  await send(transaction)
  exchange.oku.mine()

  const [claimable] = await manager.getAllUnfinishedClaimOrderList(wallet)
  const page = Object.assign(new BasePage({}), { didMount: true, passwordPrompt: async () => PASSWORD })
  return { wallet, claimable: claimable!, page }
}

test('a claim does not take the place of a payment that may still arrive, unless the user agrees', async () => {
  const { wallet, claimable, page } = await openClaim()
  const eth = wallet.HoldingChainCoinETH as NorvikDAduriToken
  await eth.getBalance()
  const lost = eth.createNewTransaction(eth.Address!, '1', 5, 21_000, null, await eth.updateNonce())!
  await wallet.signTransaction(lost, PASSWORD)
  vi.spyOn(lost, 'sendTransaction').mockImplementation((_, answer) =>
    answer({ error: true, message: '', data: null, isUncertain: true }),
  )
  await sendPayment(lost)
  lost.Time -= 120_000

  const asked: string[] = []
  for (const choice of [0, 1]) {
    install({
      Alert: vi.fn<typeof Alert>((title, text, buttons) => {
        asked.push(`${title}: ${text}`)
        buttons?.[choice]?.onPress?.()
      }),
    })
    await claimOrder(page, claimable, wallet, () => {})
    expect([choice, claimable.isClaimed]).toEqual([choice, choice === 1])
  }
  expect(asked.slice(0, 2)).toEqual(Array(2).fill(expect.stringContaining('Only one of the two can arrive')))
})

test('a claim takes the permit that the service has signed since the page was opened', async () => {
  const { wallet, claimable, page } = await openClaim()
  claimable.ReclaimDeadline = Date.now() - 1
  install({ Alert: vi.fn() })
  await claimOrder(page, claimable, wallet, () => {})
  expect(claimable.isClaimed).toBe(true)

  claimable.Status = ClaimMappingOrderStatus.SignedPrintAuthorize // the app was closed before the answer
  await claimOrder(page, claimable, wallet, () => {})
  expect(vi.mocked(Alert).mock.lastCall![0]).toBe('No clear answer')
})

test('where no claim can be made the order is looked at again: another phone may have claimed it', async () => {
  const { wallet, claimable, page } = await openClaim()
  const refused = vi.spyOn(NorvikDAduriTransaction.prototype, 'updatePreSendInfos').mockRejectedValue(new Error('used'))
  onTestFinished(() => refused.mockRestore())
  install({ Alert: vi.fn() })
  const look = vi.fn()
  await claimOrder(page, claimable, wallet, look)
  expect(look).toHaveBeenCalled()
})

test('a claim that the service takes after the time limit is not told as a failure', async () => {
  const service: { answer?(): void } = {}
  const { wallet, claimable, page } = await openClaim(new Promise<void>((answer) => Object.assign(service, { answer })))
  const waitFor = page.waitFor.bind(page)
  vi.spyOn(page, 'waitFor').mockImplementation((asked, { busy } = {}) =>
    waitFor(asked, { busy, limit: busy === _t('T2TExchange.registerClaimOrder') ? 100 : undefined }),
  )
  install({ Alert: vi.fn() })
  await claimOrder(page, claimable, wallet, () => {})
  expect(vi.mocked(Alert).mock.lastCall).toEqual(['No clear answer', expect.stringContaining('on their way'), []])
  service.answer?.()
  await vi.waitFor(() => expect(claimable.isClaimed).toBe(true), 10_000)
})

test('neither an exchange nor a claim gives up where a slow line takes most of a minute', async () => {
  const { wallet, claimable, page } = await openClaim()
  const form = Object.assign(new ExchangeForm(), { CurrentWallet: wallet })
  form.setCurrentExchange(RedEvave.AppT2TDExchangeMgr!.exchangeManagerForExchangeTag(T2TDexExchangeTag.Erc20OKU_to_OKU))
  await Promise.all([form._refreshExchangeSetting(), form._refreshTxParams()])
  form.type('payment', '10')
  const pushPage = vi.fn()
  const tab = Object.assign(new T2TDExchangePage({}), { form, pushPage, passwordPrompt: async () => PASSWORD })
  tab.didMount = true
  install({ Alert: vi.fn() })

  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true })
  onTestFinished(() => void vi.useRealTimers())
  const ask = NorvikDAduriTransaction.prototype.updatePreSendInfos
  const slowly = vi.spyOn(NorvikDAduriTransaction.prototype, 'updatePreSendInfos')
  onTestFinished(() => slowly.mockRestore())
  slowly.mockImplementation(async function (this: NorvikDAduriTransaction, ...request) {
    const renewed = await ask.apply(this, request)
    vi.advanceTimersByTime(45_000)
    return renewed
  })
  await tab.onExchangeButtonClicked()
  expect(pushPage).toHaveBeenCalledWith('T2TDExchangeSendOrderTxPage', expect.anything())
  await claimOrder(page, claimable, wallet, () => {})
  expect(claimable.isClaimed).toBe(true)
})

test('who lacks the coin with which the payout is claimed hears of it before he pays', async () => {
  const { wallet } = await openClaim()
  const form = Object.assign(new ExchangeForm(), { CurrentWallet: wallet })
  form.setCurrentExchange(RedEvave.AppT2TDExchangeMgr!.exchangeManagerForExchangeTag(T2TDexExchangeTag.OKU_to_Erc20OKU))
  await Promise.all([form._refreshExchangeSetting(), form._refreshTxParams()])
  vi.spyOn(form, '_isExchangeButtonEnable').mockReturnValue(true)
  const gas = form.ProvideToken!.GasToken!
  const passwordPrompt = vi.fn(() => Promise.reject('cancel'))
  const tab = Object.assign(new T2TDExchangePage({}), { form, didMount: true, passwordPrompt })
  tab['canPayFee'] = async () => true
  const ask = vi.fn<typeof Alert>((_title, _text, buttons) =>
    buttons!.find(({ style }) => style === 'cancel')!.onPress!(),
  )
  install({ Alert: ask })
  await tab.onExchangeButtonClicked()
  expect([ask, passwordPrompt].map(({ mock }) => mock.calls.length)).toEqual([0, 1])
  vi.spyOn(gas, 'getBalance').mockResolvedValue(gas)
  gas._BalanceCache = '0'
  await tab.onExchangeButtonClicked()
  expect(ask.mock.lastCall![1]).toContain('Keep ready at least 0.05 ETH')
  expect(passwordPrompt).toHaveBeenCalledTimes(1)
})

test('the page of an order is behind the PIN of the wallet that has paid', async () => {
  const { wallet, claimable } = await openClaim()
  await wallet.setPinCode('123456')
  UIMgr.loadPage = () => new Promise(() => {})
  UIMgr.push('T2TDExchangeOrderInfoPage', { order: claimable })
  expect(lockedInFront()).toBe(wallet)
})
