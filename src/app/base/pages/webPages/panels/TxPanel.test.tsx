import type { ReactElement, ReactNode } from 'react'
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test, vi } from 'vitest'
import { BigNumber } from '@core/bigNumber'
import { type AlertButton, BlockchainDef, install } from '@core/globals'
import type { BitcoinBTC } from '@nk/blockchain/chain/bitcoin/coin/BitcoinBTC'
import type { NorvikDAduriToken } from '@nk/blockchain/chain/evm/token'
import type { TRC20Token } from '@nk/blockchain/chain/tron/coin/coins'
import { createCoinWithInfo } from '@nk/blockchain/chain/supportedCoins'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import { openWorld } from '@test/world'
import { BasePage } from '../../../ui/BasePage'
import { BtcTxPopView } from './BtcTxPopView'
import { EthTxPopView } from './EthTxPopView'
import { TrxTxPopView } from './TrxTxPopView'

const buttons = vi.hoisted((): (() => void)[] => [])
vi.mock('antd-mobile', () => ({
  Button: ({ onClick, children }: { onClick(): void; children: ReactNode }) => (buttons.push(onClick), children),
}))
vi.stubGlobal('window', globalThis)

/** Draws a panel, whose last button pays. */
function show(view: ReactElement) {
  const page = new BasePage({})
  Object.assign(page, { didMount: true })
  const told = vi.spyOn(page, 'showAlert').mockReturnValue()
  const { type: Provider } = page.render() as ReactElement<{ value: unknown; children: ReactNode }>
  renderToStaticMarkup(<Provider value={page}>{view}</Provider>)
  return told
}

test('a site’s payment is not signed behind one that takes what it needs, nor where nobody tells its fee', async () => {
  const { wallet } = await openWorld()
  const Address = 'TBVrgzomBFaju7Cgw64ixuup69xUXU2nVd'
  const info = { ...BlockchainDef.TOKEN_INFO.TRC20!.USDT, Address, WalletID: wallet.WalletID, Balance: '500' }
  const Token = createCoinWithInfo({ ...info, Contract: 'TRC20' }) as TRC20Token
  vi.spyOn(Token, 'getBalance').mockResolvedValue('500')
  const leaving = vi.spyOn(Token, 'amountLeaving').mockResolvedValue(BigNumber(300))
  const callback = vi.fn()
  const actions = { callback, onNeedPopViewOut() {}, isOpen: () => true }
  const panel = { currentWallet: wallet, asker: { host: 'site.example', title: '' }, changedAt: null, ...actions }
  const told = show(<TrxTxPopView {...panel} txInfo={{ Token, ToAddress: Address, Amount: '300' }} />)
  buttons.at(-1)!()
  await expect.poll(() => told.mock.calls).toEqual([['', expect.stringContaining('isn’t confirmed')]])

  leaving.mockResolvedValue(BigNumber(0))
  vi.spyOn(Token, 'whyNoFee').mockResolvedValue(null)
  vi.spyOn(Token, 'getEstimatedFee').mockRejectedValue(new Error('REVERT opcode executed'))
  buttons.at(-1)!()
  await expect.poll(() => callback.mock.calls).toEqual([[true, 'Create transaction fail']])

  const lost = show(<TrxTxPopView {...panel} txInfo={{ Token, ToAddress: Token.ContractAddress!, Amount: '300' }} />)
  buttons.at(-1)!()
  await expect.poll(() => lost.mock.calls).toEqual([['', expect.stringContaining('sent there is lost')]])

  const bitcoin = { Name: BlockchainDef.COIN_NAME.BTC, Address: '1BvBMSEYstWetqTFn5Au4m4GFg7xJaNVN2' }
  const btc = createCoinWithInfo({ ...bitcoin, WalletID: wallet.WalletID, Balance: '500' }) as BitcoinBTC
  vi.spyOn(btc, 'getBalance').mockResolvedValue(btc)
  const held = show(<BtcTxPopView {...panel} txInfo={{ Token: btc, ToAddress: bitcoin.Address, Amount: '300' }} />)
  buttons.at(-1)!()
  await expect.poll(() => held.mock.calls).toEqual(told.mock.calls)
})

test('a site’s payment whose own gas limit costs more than it is asked about before the password', async () => {
  const { wallet } = await openWorld()
  const ask = vi.fn((_title: string, _question?: string, [no]: AlertButton[] = []) => no?.onPress?.())
  install({ Alert: ask })
  const Address = '0x4e5b2e1dc63f6b91cb6cd759936495434c7e972f'
  const info = { Name: BlockchainDef.COIN_NAME.ETH, Address, WalletID: wallet.WalletID, Balance: `${10e18}` }
  const Token = createCoinWithInfo(info) as BlockChainCoin as NorvikDAduriToken
  wallet.insertCoinToWallet(Token)
  const prices = { safeLow: 20, standard: 30, fast: 40, fastest: 50, updateTime: 0 }
  vi.spyOn(Token, 'RecommendedGasPrices', 'get').mockReturnValue(prices)
  const actions = { callback: vi.fn(), onNeedPopViewOut() {}, isOpen: () => true }
  const panel = { currentWallet: wallet, asker: { host: 'site.example', title: '' }, changedAt: null, ...actions }
  const payment = { Token, ToAddress: `0x${'5a'.repeat(20)}`, Amount: `${5e15}` }
  const password = vi.spyOn(BasePage.prototype, 'passwordPrompt').mockRejectedValue(null)
  show(<EthTxPopView {...panel} txInfo={payment} />)
  buttons.at(-1)!()
  await expect.poll(() => password.mock.calls.length, { timeout: 30_000 }).toBe(1)
  expect(ask).not.toHaveBeenCalled()

  show(<EthTxPopView {...panel} txInfo={{ ...payment, GasLimit: '29000000' }} />)
  buttons.at(-1)!()
  await expect
    .poll(() => ask.mock.calls.map(([, question]) => question), { timeout: 30_000 })
    .toEqual([expect.stringContaining('is higher than the payment')])
})
