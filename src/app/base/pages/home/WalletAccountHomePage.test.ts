import { renderToStaticMarkup } from 'react-dom/server'
import { expect, onTestFinished, test, vi } from 'vitest'
import { APP_EVENT, sendAppEvent } from '@core/events'
import { _t, BlockchainDef, RedEvave } from '@core/globals'
import { createCoinWithInfo } from '@nk/blockchain/chain/supportedCoins'
import { filled } from '../../../../../test/filled'
import { restart } from '../../../../../test/restart'
import { openWorld } from '../../../../../test/world'
import { UIMgr } from '../../ui/navigation/navigation'
import { type PinPadOptions, RESULT } from '../../ui/PinCodeView'
import { lockedInFront } from './PageLock'
import { WalletAccountHomePage } from './WalletAccountHomePage'

vi.mock('antd-mobile', () => ({})) // its styles need a bundler
vi.stubGlobal('window', globalThis)

test('a page that is still on its way is asked for its PIN as one that shows', async () => {
  const { wallet } = await openWorld()
  void wallet.setPinCode('123456')
  UIMgr.loadPage = () => new Promise(() => {})
  UIMgr.push('WalletDetailInfoPage', { wallet })
  expect(lockedInFront()).toBe(wallet)
})

test('after a payment its coin opens, but never over a page that the user has opened meanwhile', async () => {
  const { wallet } = await openWorld()
  const { WalletID } = wallet
  vi.spyOn(RedEvave, 'CurrentWallet', 'get').mockReturnValue(wallet)
  const Coin = createCoinWithInfo({ Name: BlockchainDef.COIN_NAME.ETH, WalletID, Address: '0x' })
  const push = vi.spyOn(UIMgr, 'pushScene').mockReturnValue()
  const home = new WalletAccountHomePage({})
  const tell = async (scene: 'tabAssessmentHome' | 'PaymentETHPage') => {
    vi.spyOn(UIMgr, 'currentScene', 'get').mockReturnValue(scene)
    home._dealHadSendTransaction({ WalletID, Coin } as never)
    await new Promise((resolve) => setTimeout(resolve, 10))
    return push.mock.calls.length
  }
  expect([await tell('PaymentETHPage'), await tell('tabAssessmentHome')]).toEqual([0, 1])

  // Nor over the PIN pad
  wallet.setPinCode('123456')
  let pad: PinPadOptions | undefined
  home['PinCodeView'].current = {
    showInputPinCodeView: (options) => void (pad = options),
    hideInputPinCodeView() {},
    async verifyWalletAccountPassword() {},
  }
  home._dealReCheckPinCode(wallet)
  expect(await tell('tabAssessmentHome')).toBe(1)
  pad?.callback?.(RESULT.PINCODEVIEW_SUCCESS, '123456')
  await vi.waitFor(() => expect(push).toHaveBeenCalledTimes(2))
})

/** With a clock that the test moves on. */
async function openHome() {
  const { wallet } = await openWorld()
  vi.spyOn(RedEvave, 'CurrentWallet', 'get').mockReturnValue(wallet)
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const home = filled(new WalletAccountHomePage({}), {})
  vi.stubGlobal('document', Object.assign(new EventTarget(), { visibilityState: 'visible' }))
  for (const name of ['addEventListener', 'removeEventListener']) vi.stubGlobal(name, () => {})
  vi.spyOn(home, '_pageSceneKey', 'get').mockReturnValue('tabAssessmentHome')
  home.componentDidMount()
  onTestFinished(() => {
    home.componentWillUnmount()
    vi.stubGlobal('document', undefined)
  })
  return { wallet, home }
}

test('amounts are asked for when the user comes, and leave the line to the pages above', async () => {
  const scene = vi.spyOn(UIMgr, 'currentScene', 'get').mockReturnValue('tabAssessmentHome')
  const { wallet, home } = await openHome()
  const update = vi.spyOn(wallet, 'updateHoldingChainCoinBalance').mockResolvedValue(true)
  await vi.advanceTimersByTimeAsync(90_000)
  expect(update).toHaveBeenCalledTimes(1)
  scene.mockReturnValue('PaymentETHPage')
  home['watch']()
  expect(update.mock.lastCall![1]!()).toBe(false)
  scene.mockReturnValue('tabAssessmentHome')
  home['watch']()
  expect(update).toHaveBeenCalledTimes(2)
})

test('the exchange is asked until it has answered, and again only by a pull while it is closed', async () => {
  vi.spyOn(UIMgr, 'currentScene', 'get').mockReturnValue('tabAssessmentHome')
  vi.stubGlobal('navigator', { onLine: true })
  const { wallet, home } = await openHome()
  vi.spyOn(wallet, 'updateHoldingChainCoinBalance').mockResolvedValue(true)
  const exchange = { isSwitchKnown: false, AppExchangeEnable: false, updateSupportExchangeList: vi.fn(async () => {}) }
  RedEvave.AppT2TDExchangeMgr = exchange as never
  const asks = (look: () => unknown) => {
    exchange.updateSupportExchangeList.mockClear()
    look()
    return exchange.updateSupportExchangeList.mock.calls.length
  }
  const [comesBack, pulls] = [() => home['onFront'](), () => void home.refreshWalletInfos()]
  expect([asks(comesBack), asks(pulls)]).toEqual([1, 1])
  exchange.isSwitchKnown = true
  expect([asks(comesBack), asks(pulls)]).toEqual([0, 1])
  exchange.AppExchangeEnable = true
  expect([asks(comesBack), asks(pulls)]).toEqual([0, 0])
})

test('after payments and an exchange the list asks what is left of each coin', async () => {
  const { wallet, home } = await openHome()
  const { WalletID } = wallet
  const { ETH, BTC, TRX } = BlockchainDef.COIN_NAME
  const asked = [ETH, BTC, TRX].map((Name) => {
    const Coin = createCoinWithInfo({ Name, WalletID, Address: '0x' })!
    if (Name === TRX) sendAppEvent(APP_EVENT.onHadSendT2TDExchangeOrder, { PaymentToken: Coin } as never)
    else home._dealHadSendTransaction({ WalletID, Coin } as never)
    return vi.spyOn(Coin, 'getListedBalance').mockResolvedValue('')
  })
  vi.advanceTimersByTime(10_000)
  for (const one of asked) expect(one).toHaveBeenCalled()
})

test('a recovered wallet that is empty warns of a wrong word or password, until something has been in it', async () => {
  await openWorld()
  const Mnemonic = { str: `${'abandon '.repeat(11)}about`, language: 'en' }
  const make = (isImported: boolean) =>
    RedEvave.WalletMgr.createHDWallet({ Name: 'Savings', Mnemonic, Password: 'wrong horse', isImported })
  const [created, recovered] = [await make(false), await make(true)]
  /** The servers tell what the first coins have, and refuse the others. */
  const refresh = ({ WalletID }: typeof created, ...balances: string[]) => {
    const wallet = RedEvave.walletWithID(WalletID)!
    for (const [index, coin] of wallet.HoldingChainCoin.entries())
      vi.spyOn(coin, 'getListedBalance').mockImplementation(async () => {
        if (!balances[index]) throw new Error('no such address')
        coin.updateTokenWithInfo({ Balance: balances[index] })
        coin.saveToDataBase()
      })
    return wallet.updateHoldingChainCoinBalance()
  }
  const warns = ({ WalletID }: typeof created) => {
    const header = new WalletAccountHomePage({})['_renderListHeaderComponent'](RedEvave.walletWithID(WalletID)!)
    return renderToStaticMarkup(header).includes(_t('recoverWalletPage.passwordStake'))
  }
  // The others are of OKU: no server of the real chain knows the addresses that are made without its library
  const zeros = recovered.HoldingChainCoin.flatMap(({ isOKUChainToken }) => (isOKUChainToken ? [] : ['0']))

  expect([await refresh(recovered, ...zeros.slice(1)), warns(recovered)]).toEqual([false, false])
  for (const wallet of [created, recovered]) expect(await refresh(wallet, ...zeros)).toBe(true)
  await restart()
  expect([warns(created), warns(recovered)]).toEqual([false, true])

  await refresh(recovered, '5', ...zeros.slice(1))
  expect(warns(recovered)).toBe(false)
  await refresh(recovered, ...zeros)
  await restart()
  expect(warns(recovered)).toBe(false)
})
