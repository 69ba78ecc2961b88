import type { ReactElement, ReactNode } from 'react'
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test, vi } from 'vitest'
import { BigNumber } from '@core/bigNumber'
import { BlockchainDef } from '@core/globals'
import type { TRC20Token } from '@nk/blockchain/chain/tron/coin/coins'
import { createCoinWithInfo } from '@nk/blockchain/chain/supportedCoins'
import { openWorld } from '@test/world'
import { BasePage } from '../../../ui/BasePage'
import { TrxTxPopView } from './TrxTxPopView'

const buttons = vi.hoisted((): (() => void)[] => [])
vi.mock('antd-mobile', () => ({
  Button: ({ onClick, children }: { onClick(): void; children: ReactNode }) => (buttons.push(onClick), children),
}))
vi.stubGlobal('window', globalThis)

test('a site’s token payment is not signed behind one that takes what it needs, nor where nobody tells its fee', async () => {
  const { wallet } = await openWorld()
  const Address = 'TBVrgzomBFaju7Cgw64ixuup69xUXU2nVd'
  const info = { ...BlockchainDef.TOKEN_INFO.TRC20!.USDT, Address, WalletID: wallet.WalletID, Balance: '500' }
  const Token = createCoinWithInfo({ ...info, Contract: 'TRC20' }) as TRC20Token
  vi.spyOn(Token, 'getBalance').mockResolvedValue('500')
  const leaving = vi.spyOn(Token, 'amountLeaving').mockResolvedValue(BigNumber(300))
  const page = new BasePage({})
  const told = vi.spyOn(page, 'showAlert').mockReturnValue()
  const { type: Provider } = page.render() as ReactElement<{ value: unknown; children: ReactNode }>
  const callback = vi.fn()
  const actions = { callback, onNeedPopViewOut() {}, isOpen: () => true }
  const panel = { currentWallet: wallet, asker: { host: 'site.example', title: '' }, changedAt: null, ...actions }
  renderToStaticMarkup(
    <Provider value={page}>
      <TrxTxPopView {...panel} txInfo={{ Token, ToAddress: Address, Amount: '300' }} />
    </Provider>,
  )
  buttons.at(-1)!()
  await expect.poll(() => told.mock.calls).toEqual([['', expect.stringContaining('still waits')]])

  leaving.mockResolvedValue(BigNumber(0))
  vi.spyOn(Token, 'whyNoFee').mockResolvedValue(null)
  vi.spyOn(Token, 'getEstimatedFee').mockRejectedValue(new Error('REVERT opcode executed'))
  buttons.at(-1)!()
  await expect.poll(() => callback.mock.calls).toEqual([[true, 'Create transaction fail']])
})
