import { expect, onTestFinished, test, vi } from 'vitest'
import { _t, BlockchainDef, RedEvave } from '@core/globals'
import { createCoinWithInfo } from '@nk/blockchain/chain/supportedCoins'
import { T2TDexExchangeTag } from '@function_module/exchange'
import { openExchange } from '@test/exchange'
import { PASSWORD, WORDS } from '@test/wallet'
import { everyChain, openWorld } from '@test/world'
import { listen } from '../../../../../dev/servers.ts'
import { UIMgr } from '../../ui/navigation/navigation'
import { TokenHomePage_USDTMapping } from './homes'

vi.mock('antd-mobile', () => ({})) // its styles need a bundler
vi.stubGlobal('window', globalThis)

test('the page of a fixed rate opens once the service has named one, and with that of then', async () => {
  const { service, servers } = openExchange()
  const { handle } = service
  service.handle = () => new Response(null, { status: 502 })
  const { url, close } = await listen(servers)
  onTestFinished(close)
  await openWorld({ url, config: Object.assign(everyChain(), { isSupportUSDT2ZAZAMapping: true }) })
  await RedEvave.loadExchangeMgr()
  const wallet = await RedEvave.WalletMgr.createHDWallet({
    Name: 'Mine',
    Mnemonic: { str: WORDS, language: 'en' },
    Password: PASSWORD,
    PasswordType: 'Passphrase',
  })
  const { ERC20, KEPXST } = BlockchainDef.TOKEN_INFO
  const { WalletID, HoldingChainCoinRUDA } = wallet
  wallet.insertCoinToWallet(createCoinWithInfo({ ...KEPXST!.ZAZA!, WalletID, Address: HoldingChainCoinRUDA!.Address }))

  const token = wallet.HoldingChainCoin.find(({ Contract }) => Contract === ERC20!.USDT!.Contract)!
  const home = Object.assign(new TokenHomePage_USDTMapping({ token, wallet } as never), {
    refreshPage() {},
    updateCoinBalanceInfo: async () => {},
    runInCurrentScene: (run: () => void) => run(),
    showAlert: vi.fn(),
  })
  const opened = vi.spyOn(UIMgr, 'pushForCoin').mockReturnValue()

  home.onUSDT2ZAZAButtonClicked()
  await vi.waitFor(() => expect(home.showAlert).toHaveBeenCalledWith('No current rate', expect.anything()), 5000)
  expect(opened).not.toHaveBeenCalled()

  service.handle = async (...request) => {
    const reply = Object(await handle(...request))
    if (request[1].method !== 'get_exchange_settings') return reply
    const pairs = reply.data.pairs.map((pair: object) => ({ ...pair, rate: '0.75' }))
    return { ...reply, data: { ...reply.data, pairs } }
  }
  home.onUSDT2ZAZAButtonClicked()
  await vi.waitFor(() => expect(opened).toHaveBeenCalled(), 5000)
  const { USDTErc20_to_ZAZAKrc20: tag } = T2TDexExchangeTag
  expect(RedEvave.AppT2TDExchangeMgr!.exchangeManagerForExchangeTag(tag)!.ExchangeRate).toBe('0.75')

  service.state.enabled = false // it lists its pairs all the same
  home.onUSDT2ZAZAButtonClicked()
  await vi.waitFor(() => expect(home.showAlert).toHaveBeenLastCalledWith(_t('T2TExchange.exchangeDisable')), 5000)
  expect(opened).toHaveBeenCalledOnce()
})
