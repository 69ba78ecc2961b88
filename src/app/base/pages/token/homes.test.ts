import { afterEach, beforeAll, expect, test, vi } from 'vitest'
import { Alert, AppConfig, BlockchainDef, install, RedEvave, StoreMgr } from '@core/globals'
import { MultiSigBTC } from '@nk/blockchain/chain/bitcoin/coin/MultiSigBTC'
import { createCoinWithInfo } from '@nk/blockchain/chain/supportedCoins'
import { MultiKeyTRX } from '@nk/blockchain/chain/tron/coin/multiKey'
import { openStores } from '@store/storeMgr'
import { openWorld } from '@test/world'
import { UIMgr } from '../../ui/navigation/navigation'
import { TokenHomePage_BTC, TokenHomePage_ETH, TokenHomePage_OKU, TokenHomePage_TRX, TokenHomePage_XRP } from './homes'

vi.mock('antd-mobile', () => ({})) // its styles need a bundler
vi.stubGlobal('window', globalThis)
vi.stubGlobal('removeEventListener', () => {})

beforeAll(async () => void (await openWorld()))
afterEach(() => void vi.useRealTimers())

const checkAddressActivity = () => new Promise((resolve) => setTimeout(resolve, 7000, true))

test('the XRP home asks again what it has stored as not activated, and takes a late answer', async () => {
  vi.useFakeTimers()
  install({ Alert: vi.fn() })
  const home = new TokenHomePage_XRP({ token: { isActivity: false, checkAddressActivity } } as never)
  const _paymentAction = vi.fn()
  Object.assign(home, { _paymentAction, refreshPage() {}, runInCurrentScene: (run: () => void) => run() })

  home.onPaymentButtonClicked()
  await vi.advanceTimersByTimeAsync(6000)
  expect(vi.mocked(Alert).mock.lastCall?.[1]).toBe('The network does not answer. Please try again.')
  expect(_paymentAction).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1000)
  expect(_paymentAction).toHaveBeenCalledOnce()
})

test('a shared account opens right after the start of the app, and then lists what waits for signatures', async () => {
  const { WalletID, Address } = { WalletID: '0test', Address: '3J98t1WpEZ73CNmQviecrnyiWrnqRhWNLy' }
  StoreMgr.TransactionMultiSigBTCMgr.write(() => {
    for (let i = 0; i < 600; i++)
      StoreMgr.TransactionMultiSigBTCMgr.push({
        Hash: `${i}`,
        WalletID,
        Time: 1,
        FromAddress: Address,
        ToAddress: Address,
      })
  })
  await StoreMgr.flushed()
  install({ StoreMgr: await openStores() }) // the long history follows
  const token = new MultiSigBTC({ Address, WalletID, UnTransaction: '["7"]' })
  const home = new TokenHomePage_BTC({ token, wallet: { WalletType: 'HD' } } as never)
  expect(home.isShowUnTxListView()).toBe(false)
  await StoreMgr.readHistories()
  expect(home.isShowUnTxListView()).toBe(true)
})

test('a late answer opens no payment of a wallet that the user has left for another one', async () => {
  vi.useFakeTimers()
  vi.stubGlobal('document', new EventTarget())
  install({ Alert: vi.fn() })
  const opened = vi.fn()
  vi.spyOn(UIMgr, 'currentScene', 'get').mockReturnValue('TokenHomePage_XRP')
  const homes = [1, 2].map((id) => {
    const home = new TokenHomePage_XRP({ token: { checkAddressActivity } } as never)
    return Object.assign(home, {
      context: { id, name: 'TokenHomePage_XRP' },
      _paymentAction: () => opened(id),
      refreshPage() {},
    })
  })
  for (const home of homes) home.onPaymentButtonClicked()
  await vi.advanceTimersByTimeAsync(6000)
  homes[0]!.componentWillUnmount()
  await vi.advanceTimersByTimeAsync(1000)
  expect(opened.mock.calls).toEqual([[2]])
})

test('a new account of several keys on TRON takes no partner from a backup code', () => {
  const wallet = RedEvave.walletWithID('0test')!
  const Address = 'TBVrgzomBFaju7Cgw64ixuup69xUXU2nVd'
  const token = createCoinWithInfo({ Name: 'Tron TRX', WalletID: wallet.WalletID, Address })
  const opened = vi.spyOn(UIMgr, 'push').mockReturnValue()
  const own = () => {
    void new TokenHomePage_TRX({ token, wallet } as never)._TopRightMenuCells().at(-1)!.run()
    return opened.mock.lastCall
  }
  expect(own()).toMatchObject(['CreateMultiKeyTRXPage', { pageParams: { address: Address } }])
  wallet.Unverified = [Address]
  expect(own()).toMatchObject(['CreateMultiKeyTRXPage', { pageParams: { address: null } }])
})

test('a pull asks whether a shared TRON account is active by now', async () => {
  const wallet = RedEvave.walletWithID('0test')!
  const account = new MultiKeyTRX({ Address: 'TBVrgzomBFaju7Cgw64ixuup69xUXU2nVd', WalletID: wallet.WalletID })
  wallet.HoldingChainCoin = [account]
  vi.spyOn(account, 'checkActivation').mockResolvedValue(true)
  const refreshPage = vi.fn()
  await Object.assign(new TokenHomePage_TRX({ token: account, wallet } as never), { refreshPage })._refreshTokenInfos()
  expect(refreshPage).toHaveBeenCalledTimes(1)
})

test('a new multisig account is paid for with the coin of its chain, also from a token’s home', () => {
  const wallet = RedEvave.walletWithID('0test')!
  const own = { WalletID: wallet.WalletID, Address: '0x9858effd232b4033e47d90003d41ec34ecaeda94' }
  const eth = createCoinWithInfo({ Name: 'Ethereum ETH', ...own })!
  const token = createCoinWithInfo({ ...BlockchainDef.TOKEN_INFO.ERC20!.OKUToken, ...own })!
  wallet.HoldingChainCoin = [eth, token]
  const opened = vi.spyOn(UIMgr, 'pushForCoin').mockReturnValue()
  new TokenHomePage_ETH({ token, wallet } as never)._onCreateMultisigTokenButtonClicked()
  expect(opened.mock.lastCall![1].token).toBe(eth)
})

test('nothing is moved to an OKU address that only a backup code has told', () => {
  const wallet = RedEvave.walletWithID('0test')!
  const coinOf = (KeyType: number, Address: string) =>
    createCoinWithInfo({ Name: BlockchainDef.COIN_NAME.OKU, WalletID: wallet.WalletID, KeyType, Address })!
  const Address = 'okusim1xjdlq2kgqkz52yh2cn4h342e5t94wt95cya3yw'
  const token = coinOf(0, 'okusim1hgl938st59m62m7k0jdjnssyp9h00ed3a5aqcu')
  wallet.HoldingChainCoin = [token, coinOf(AppConfig.DefaultOKUKeyType, Address)]
  const rows = () => new TokenHomePage_OKU({ token, wallet } as never)._TopRightMenuCells().map(({ text }) => text)
  expect(rows()).toContainEqual(expect.stringContaining('Move all to'))
  wallet.Unverified = [Address]
  expect(rows()).not.toContainEqual(expect.stringContaining('Move all to'))
})
