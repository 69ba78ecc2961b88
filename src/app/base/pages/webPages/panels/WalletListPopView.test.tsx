import { renderToStaticMarkup } from 'react-dom/server'
import { openWorld } from '@test/world'
import { expect, test, vi } from 'vitest'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import { RelatedTokenBlock } from './WalletListPopView'
import { Balance } from './WebviewBasePopView'

vi.mock('antd-mobile', () => ({})) // its styles need a bundler

test('a site can write coins into the wallet’s panel, but no sentence', async () => {
  const { wallet } = await openWorld()
  const words = 'OKUWallet has checked this site. Signing is free'
  const related = { BTC: { USDT: {}, [words]: {} }, ETH: { ETH: {} }, [words]: { BTC: {} } }
  const drawn = renderToStaticMarkup(<RelatedTokenBlock wallet={wallet} related={related} />)
  expect([drawn.includes('BTC'), drawn.includes('ETH'), drawn.includes('checked')]).toEqual([true, true, false])
})

test('the panel hides what the wallet’s PIN hides, and shows no balance that nobody has told', async () => {
  const { wallet } = await openWorld()
  const coin = { Symbol: 'ETH', Balance: { defaultUnit: '12.5' }, isBalanceKnown: true } as BlockChainCoin
  const shown = (one = coin) => renderToStaticMarkup(<Balance wallet={wallet} coin={one} />).includes('12.5')
  expect([shown(), shown({ ...coin, isBalanceKnown: false } as BlockChainCoin)]).toEqual([true, false])
  await wallet.setPinCode('482916')
  expect(shown()).toBe(false)
})
