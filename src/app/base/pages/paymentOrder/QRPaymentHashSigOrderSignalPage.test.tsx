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
  const page = new QRPaymentHashSigOrderSignalPage({ order })
  expect(renderToStaticMarkup(page.renderPage())).toMatch(/Sign only if you trust shop.example.*Free tea/s)
})
