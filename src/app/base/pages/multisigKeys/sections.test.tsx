import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test, vi } from 'vitest'
import { _t, RedEvave } from '@core/globals'
import { MultiSigBTCHelper } from '@nk/blockchain/chain/bitcoin/MultiSigBTCHelper'
import { MultiKeyTRX } from '@nk/blockchain/chain/tron/coin/multiKey'
import { openStores } from '@store/storeMgr'
import { openWorld } from '@test/world'
import { BasePage } from '../../ui/BasePage'
import { addCoins } from './cells'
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

test('a shared address is added once the disk has it, or the user reads that there is no room', async () => {
  await openWorld()
  const btc = { Name: 'Bitcoin BTC', Address: '1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA' }
  const wallet = await RedEvave.WalletMgr.createOBWallet({ name: 'Till', tokenList: [btc] })
  const { WalletID } = wallet
  const key = '03a34b99f22c790c4e36b2b3c2c35a36db06226e41c692fc82b8b56ac1c540c5bd'
  const { address: Address, redeemScript: RedeemScript } = MultiSigBTCHelper.addressOfKeys([key], 1)
  const showAlert = vi.fn()
  const page = { waitFor: (saved: Promise<unknown>) => saved, showAlert } as unknown as BasePage
  const add = () => {
    const info = { Address, RedeemScript, PublicKeys: [{ publicKey: key, tag: 'x' }], SignTotal: 1, WalletID }
    return addCoins(page, wallet, [MultiSigBTCHelper.createCoinWithInfo(info)!], 'refused')
  }
  const put = vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(() => {
    throw new DOMException('No room left', 'QuotaExceededError')
  })
  expect([await add(), wallet.HoldingChainCoinMultiSigBtc]).toEqual([false, []])
  expect(showAlert).toHaveBeenCalledWith(_t('common.notSaved'))
  put.mockRestore()
  expect(await add()).toBe(true)
  const { CoinMultiSigBTCMgr, OBWalletMgr } = await openStores() // the app was killed
  expect(CoinMultiSigBTCMgr.list()).toMatchObject([{ Address, RedeemScript }])
  expect(OBWalletMgr.get(WalletID)?.HoldingChainCoin).toContain(Address)
})
