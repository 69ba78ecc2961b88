import { APP_EVENT, addAppEventListener } from '@core/events'
import { RedEvave } from '@core/globals'
import { openWorld } from '@test/world'
import { beforeEach, expect, test } from 'vitest'
import { blockchainWalletMgr } from './blockchainWalletMgr'
import { HDWallet } from './HDWallet'

const words = 'abandon abandon abandon abandon abandon abandon abandon abandon abandon abandon abandon about'
const info = {
  Name: 'Savings',
  Mnemonic: { str: words, language: 'en' },
  Password: 'correct horse',
  PasswordType: HDWallet.tPasswordType.PIN,
  isImported: true,
}

beforeEach(async () => {
  const { wallet } = await openWorld()
  await RedEvave.WalletMgr.deleteWalletAccount(wallet)
})

test('a created wallet is current, and there after a restart', async () => {
  const heard: unknown[] = []
  addAppEventListener(APP_EVENT.hadChangeCurrentWallet, (wallet) => heard.push(wallet))
  const wallet = await RedEvave.WalletMgr.createHDWallet(info)
  expect(RedEvave.CurrentWallet).toBe(wallet)
  expect(heard).toEqual([wallet])
  expect(wallet.HoldingChainCoinETH?.Address).toBe('0x9858effd232b4033e47d90003d41ec34ecaeda94')

  const restarted = new blockchainWalletMgr()
  await restarted.initDelay()
  const again = restarted.CurrentWallet as HDWallet
  expect(again).toMatchObject({ WalletID: wallet.WalletID, Name: 'Savings', UniqueTag: wallet.UniqueTag })
  expect(again.isPasswordCorrect('correct horse')).toBe(true)
  expect(again.isPasswordCorrect('wrong horse')).toBe(false)
  expect(again._getSeed('wrong horse')).toBeNull()
  expect(again._getSeed('correct horse')).toEqual(HDWallet.mnemonicToSeed(words))
})
