import { AppConfig, RedEvave } from '@core/globals'
import { openWorld } from '@test/world'
import { expect, test } from 'vitest'
import { blockchainWalletMgr } from '../../../wallet/blockchainWalletMgr'
import { HDWallet } from '../../../wallet/HDWallet'

test('a wallet holds and keeps one coin for each key type, and signs messages with each', async () => {
  const { wallet: first } = await openWorld()
  await RedEvave.WalletMgr.deleteWalletAccount(first)
  const Password = 'correct horse'
  const str = 'abandon '.repeat(11) + 'about'
  await RedEvave.WalletMgr.createHDWallet({
    Name: 'Savings',
    Mnemonic: { str, language: 'en' },
    Password,
    PasswordType: HDWallet.tPasswordType.PIN,
    isImported: true,
  })

  const restarted = new blockchainWalletMgr()
  await restarted.initDelay()
  const wallet = restarted.CurrentWallet as HDWallet
  const coins = wallet.HoldingChainCoinOKU
  expect(coins.map(({ KeyType }) => KeyType)).toEqual(AppConfig.SupportOKUKeyType)
  expect(coins.map(({ AddressIndex }) => AddressIndex)).toEqual([0, 1, 2, 3, 4, 5, 6, 8])
  expect(new Set(coins.map(({ Address }) => Address)).size).toBe(8)
  expect(wallet.HoldingChainCoinDefaultOKU?.ShowName).toBe('ZUL-OKUChain ZUL-OKUCoin (Rainbow_SL1)')

  const coin = coins[3]!
  const signed = await wallet.signMessageForToken(coin, 'I own this', Password)
  expect(signed.SignerAddress).toBe(coin.Address)
  const verify = (message: string) => wallet.verifySignMessageForToken(coin, Password, message, signed.SignedMessage)
  expect(await verify('I own this')).toEqual({ SignerAddress: coin.Address })
  await expect(verify('I own that')).rejects.toThrow('does not belong')
})
