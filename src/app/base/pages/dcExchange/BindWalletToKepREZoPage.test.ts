import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test, vi } from 'vitest'
import { createCoinWithInfo } from '@nk/blockchain/chain/supportedCoins'
import { openWorld } from '@test/world'
import { BindWalletToKepREZoPage } from './BindWalletToKepREZoPage'

vi.mock('antd-mobile', () => ({ Button: 'button' })) // its styles need a bundler

test('a site learns no address that only a backup code has told', async () => {
  const { wallet } = await openWorld()
  const Address = `0x${'ab'.repeat(20)}`
  wallet.HoldingChainCoin = [createCoinWithInfo({ Name: 'Ethereum ETH', WalletID: wallet.WalletID, Address })!]
  const Feedback = { Url: 'https://site.example', OrderID: 'o' }
  const page = new BindWalletToKepREZoPage({ SupportChains: ['Ethereum'], Feedback })
  page.state = { ticked: [wallet] }
  const foot = () => renderToStaticMarkup(page.renderFoot())
  expect(foot()).not.toContain('disabled')
  wallet.Unverified = [Address]
  expect(foot()).toMatch(/came with a backup code.*disabled/)
})
