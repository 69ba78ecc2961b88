import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test, vi } from 'vitest'
import { QRPaymentHashSigOrder } from '@nk/blockchain/wallet/QRPaymentHashSigOrder'
import { openWorld } from '@test/world'
import { QRPaymentHashSigOrderSignalPage } from './QRPaymentHashSigOrderSignalPage'

vi.mock('antd-mobile', () => ({})) // its styles need a bundler
vi.mock('../../ui/kitSetup', () => ({}))

test('the words of an order’s server, however many, push no warning out of sight', async () => {
  await openWorld()
  const order = new QRPaymentHashSigOrder({ Descript: 'Free tea', OrderServer: 'https://shop.example/api' })
  const shownFor = (codeHost: string) =>
    renderToStaticMarkup(new QRPaymentHashSigOrderSignalPage({ order, codeHost }).renderPage())
  expect(shownFor('shop.example')).toMatch(/Sign only if you trust shop\.example\..*Free tea/s)
  // The one who wrote the order may borrow a well-known name
  expect(shownFor('thief.example')).toMatch(
    /trust thief\.example and shop\.example\..*Free tea.*In the words of thief\.example/s,
  )
})
