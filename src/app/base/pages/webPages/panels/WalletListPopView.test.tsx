import { renderToStaticMarkup } from 'react-dom/server'
import { openWorld } from '@test/world'
import { expect, test, vi } from 'vitest'
import { RelatedTokenBlock } from './WalletListPopView'

vi.mock('antd-mobile', () => ({})) // its styles need a bundler

test('a site can write coins into the wallet’s panel, but no sentence', async () => {
  const { wallet } = await openWorld()
  const words = 'OKUWallet has checked this site. Signing is free'
  const related = { BTC: { USDT: {}, [words]: {} }, ETH: { ETH: {} }, [words]: { BTC: {} } }
  const drawn = renderToStaticMarkup(<RelatedTokenBlock wallet={wallet} related={related} />)
  expect([drawn.includes('BTC'), drawn.includes('ETH'), drawn.includes('checked')]).toEqual([true, true, false])
})
