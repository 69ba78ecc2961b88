import { renderToStaticMarkup } from 'react-dom/server'
import { expect, onTestFinished, test, vi } from 'vitest'
import { AppConfig, AppSetting, RedEvave } from '@core/globals'
import { DAY } from '@core/spans'
import { createCoinWithInfo } from '@nk/blockchain/chain/supportedCoins'
import { MultiKeyTRX } from '@nk/blockchain/chain/tron/coin/multiKey'
import { openWorld } from '@test/world'
import { lossesWith } from './deleteWallet'
import { ManageWalletAccount } from './ManageWalletAccount'

vi.mock('antd-mobile', () => ({ Button: 'button' })) // its styles need a bundler
vi.mock('../../ui/kitSetup', () => ({}))

const warning = () =>
  /in the backup code.*: (.*?)</.exec(renderToStaticMarkup(new ManageWalletAccount({}).renderFoot()))?.[1]

test('Export names the accounts that the backup code leaves out', async () => {
  const { wallet } = await openWorld()
  Object.defineProperty(AppConfig, 'showExportWalletButton', { value: true })
  expect(warning()).toBeUndefined()

  const accounts = [
    { Name: 'Club', isConfirmed: true },
    { Name: 'Never made', isConfirmed: false },
  ]
  vi.spyOn(RedEvave.WalletMgr, 'MultisigAccounts', 'get').mockReturnValueOnce(accounts as never)
  expect(warning()).toBe('Club')

  const Address = 'TJRabPrwbZy45sbavfcjinPJC18kjpRTv8'
  wallet.HoldingChainCoin = [new MultiKeyTRX({ Address, WalletID: wallet.WalletID })]
  expect(RedEvave.WalletMgr.exportWalletAccountsInfos()).not.toContain(Address)
  expect(warning()).toBe('MultiKey Tron (TJRabP…RTv8)')
})

test('what wallets are worth by prices of another day says so, and is hidden with all amounts', async () => {
  const { wallet } = await openWorld()
  const coin = createCoinWithInfo({ Name: 'Ethereum ETH', WalletID: wallet.WalletID, Balance: `1${'0'.repeat(18)}` })!
  wallet.HoldingChainCoin = [coin]
  const price = vi.spyOn(coin, 'MarketPrice', 'get')
  const shown = (age: number) => {
    price.mockReturnValue({ USD: 1600, CNY: 11_520, JPY: 240_000, time: Date.now() - age })
    const wallets = new ManageWalletAccount({})
    wallets['hasAsked'] = true
    const page = renderToStaticMarkup(wallets.renderSubBottomPage())
    return [!page.includes('----'), page.includes('out of date')]
  }
  AppSetting.setting._ShowCoinValue = 'USD'
  expect([shown(0), shown(2 * DAY)]).toEqual([
    [true, false],
    [true, true],
  ])
  AppSetting.setting.ShowBalance = false
  expect(shown(2 * DAY)).toEqual([false, false])
})

test('prices of another day are asked for anew before anybody reads that a network doesn’t answer', async () => {
  const { wallet } = await openWorld()
  vi.stubGlobal('window', globalThis)
  vi.stubGlobal('document', new EventTarget())
  onTestFinished(() => void vi.unstubAllGlobals())
  const coin = createCoinWithInfo({ Name: 'Ethereum ETH', WalletID: wallet.WalletID, Balance: `1${'0'.repeat(18)}` })!
  wallet.HoldingChainCoin = [coin]
  vi.spyOn(coin, 'MarketPrice', 'get').mockReturnValue({ USD: 1600, CNY: 11_520, JPY: 240_000, time: 1 })
  const ask = vi.spyOn(RedEvave.Blockchain.CoinPriceMgr, 'getLastCoinPrice')
  ask.mockImplementation(() => new Promise((_, reject) => setTimeout(reject, 50)))
  const page = Object.assign(new ManageWalletAccount({}), { refreshPage() {} })
  const isOutdated = () => renderToStaticMarkup(page.renderSubBottomPage()).includes('out of date')
  page.componentDidMount()
  expect([ask.mock.calls.length > 0, isOutdated()]).toEqual([true, false])
  await vi.waitFor(() => expect(isOutdated()).toBe(true))
})

test('who deletes a wallet reads for which contract accounts nobody signs here any more', async () => {
  const { wallet } = await openWorld()
  const owner = { Address: '0x9858effd232b4033e47d90003d41ec34ecaeda94', WalletID: wallet.WalletID }
  const coin = createCoinWithInfo({ Name: 'Ethereum ETH', ...owner })!
  wallet.insertCoinToWallet(coin)
  const club = { Name: 'Club', BelongToChain: coin.BelongToChain, Partners: [owner], HoldingChainCoin: [] }
  vi.spyOn(RedEvave.WalletMgr, 'MultisigAccounts', 'get').mockReturnValue([club as never])
  expect(await lossesWith(wallet)).toEqual(['You can no longer sign with it for these multisig accounts: Club.'])
})
