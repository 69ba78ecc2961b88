import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test, vi } from 'vitest'
import { _t, RedEvave } from '@core/globals'
import { MultiKeyTRX } from '@nk/blockchain/chain/tron/coin/multiKey'
import { openWorld } from '@test/world'
import { BasePage } from '../../ui/BasePage'
import { MultiKeyTRXInfoView } from './sections'

vi.mock('antd-mobile', () => ({ Button: 'button' })) // its styles need a bundler
vi.mock('../../ui/kitSetup', () => ({}))
vi.mock('../../ui/overlay', async (overlay) => ({ ...(await overlay<object>()), PageOverlay: () => null }))

test('every kind of wallet that has joined a TRON account can remove it, or TRX could never leave', async () => {
  await openWorld()
  const trx = { Name: 'Tron TRX', Address: 'TUEZSdKsoDHQMeZwihtdoBiN46zxhGWYdH' }
  const wallet = await RedEvave.WalletMgr.createOBWallet({ name: 'Till', tokenList: [trx] })
  const account = new MultiKeyTRX({ Address: 'TJRabPrwbZy45sbavfcjinPJC18kjpRTv8', WalletID: wallet.WalletID })
  wallet.insertCoinToWallet(account)
  class Details extends BasePage {
    override renderPage = () => <MultiKeyTRXInfoView token={account} wallet={wallet} />
  }
  const page = renderToStaticMarkup(<Details />)
  expect(page).toContain(_t('MultiKeyTRX.deleteTitle'))
  expect(page).not.toContain(_t('MultiSigBTC.shareTitle'))
})
