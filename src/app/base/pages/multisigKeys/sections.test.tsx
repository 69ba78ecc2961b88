import type { ReactElement } from 'react'
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test, vi } from 'vitest'
import { _t, Alert, AppConfig, install, RedEvave } from '@core/globals'
import { installCards } from '@nk/blockchain/card/DUDWallet'
import { MultiSigBTCHelper } from '@nk/blockchain/chain/bitcoin/MultiSigBTCHelper'
import { MultiKeyTRX } from '@nk/blockchain/chain/tron/coin/multiKey'
import { createCoinWithInfo } from '@nk/blockchain/chain/supportedCoins'
import { openStores } from '@store/storeMgr'
import { openWorld } from '@test/world'
import { BasePage } from '../../ui/BasePage'
import { WhatToSend } from '../token/AddressCaveat'
import { AddMultiSigTokenPage } from './AddMultiSigTokenPage'
import { addCoins } from './cells'
import { MultiKeyTRXInfoView } from './sections'
import { CreateMultiKeyTRXPage } from './tronPages'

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

test('who removes a TRON account reads a way back that there is, and that notes are lost', async () => {
  const { wallet } = await openWorld()
  install({ Alert: vi.fn() })
  const account = new MultiKeyTRX({ Address: 'TJRabPrwbZy45sbavfcjinPJC18kjpRTv8', WalletID: wallet.WalletID })
  wallet.insertCoinToWallet(account)
  account.Transactions = [account.newTransaction({ Hash: 'paid', Remarks: '{"textRemark":"Rent"}' })!]
  let view: ReactElement<{ onDeleteClicked(): void }>
  const View = () => (view = MultiKeyTRXInfoView({ token: account, wallet }) as typeof view)
  class Details extends BasePage {
    override renderPage = () => <View />
  }
  renderToStaticMarkup(<Details />)
  view!.props.onDeleteClicked()
  await expect.poll(() => vi.mocked(Alert).mock.lastCall?.[1]).toContain('create it again') // nobody may have a code of it
  expect(vi.mocked(Alert).mock.lastCall![1]).toContain('notes on payments are deleted')
})

test('no key card, older device or shared account is a partner on TRON: it can’t sign with others, and nothing would leave', async () => {
  await openWorld()
  AppConfig.isSupportCSWallet = true
  await installCards()
  const addresses = [
    'TUEZSdKsoDHQMeZwihtdoBiN46zxhGWYdH',
    'TB8JBJdVX7FSU9WsGPyvQ1i6gGWAhut65r',
    'TBVrgzomBFaju7Cgw64ixuup69xUXU2nVd',
  ]
  const coins = addresses.map((Address) => ({ Name: 'Tron TRX', Address }))
  for (const n of [0, 1])
    await RedEvave.WalletMgr.importColdStorageWallet({
      walletID: `0device${n}`,
      tokenList: [coins[n]!],
      qrCodeVersion: n + 2,
    })
  const card = createCoinWithInfo({ ...coins[2], WalletID: '0card' })!
  const wallet = await RedEvave.WalletMgr.importKeystoreCardWallet('Card', '0card', [card], 'nfc', 'card')
  const shared = 'TPL66VK2gCXNCD7EJg9pgJRfqcRazjhUZY'
  wallet.insertCoinToWallet(new MultiKeyTRX({ Address: shared, WalletID: wallet.WalletID }))
  const coin = createCoinWithInfo({ Name: 'Tron TRX', Address: 'TJRabPrwbZy45sbavfcjinPJC18kjpRTv8' })!
  const page = new CreateMultiKeyTRXPage({
    pageParams: { coin, address: coin.Address, wallet },
  })
  expect([...addresses, shared].map((address) => page['problemOf'](address))).toEqual([
    _t('MultisigEToken.cannotSign'),
    null,
    _t('MultisigEToken.cannotSign'),
    _t('MultisigEToken.isMultisigAddress'),
  ])
})

test('a wallet that can’t sign for a shared TRON account says so, before it joins and beside the address', async () => {
  await openWorld()
  const [Address, own, partner] = [
    'TPL66VK2gCXNCD7EJg9pgJRfqcRazjhUZY',
    'TUEZSdKsoDHQMeZwihtdoBiN46zxhGWYdH',
    'TB8JBJdVX7FSU9WsGPyvQ1i6gGWAhut65r',
  ]
  const keys = [own, partner].map((address) => ({ Address: address, Weight: 1 }))
  const tokenInfo = { chain: 'Tron', address: Address, keys, threshold: 2, activeId: 2 }
  const tokenList = [{ Name: 'Tron TRX', Address: own }]
  for (const [qrCodeVersion, onlyWatches] of [
    [2, true],
    [3, false],
  ] as const) {
    const walletID = `0v${qrCodeVersion}`
    const { WalletID } = await RedEvave.WalletMgr.importColdStorageWallet({ walletID, tokenList, qrCodeVersion })
    const read = [
      new AddMultiSigTokenPage({ tokenInfo }).renderPage(),
      WhatToSend({ coin: new MultiKeyTRX({ Address, WalletID }) }),
    ].map((page) => renderToStaticMarkup(page).includes('You can only watch it'))
    expect(read).toEqual([onlyWatches, onlyWatches])
  }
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
