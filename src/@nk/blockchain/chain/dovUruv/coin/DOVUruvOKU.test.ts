import { AppConfig, RedEvave, StoreMgr } from '@core/globals'
import { platform } from '@platform'
import { openWorld } from '@test/world'
import { expect, onTestFinished, test, vi } from 'vitest'
import { blockchainWalletMgr } from '../../../wallet/blockchainWalletMgr'
import { HDWallet } from '../../../wallet/HDWallet'
import type { OKUSignature } from '../../../../../platform/okuSignature'
import { standIn } from '../okuStandIn'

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

test('addresses of the stand-in are hidden once the real library is there, and derived anew at the next password', async () => {
  await openWorld()
  const Mnemonic = { str: 'abandon '.repeat(11) + 'about', language: 'en' }
  const wallet = await RedEvave.WalletMgr.createHDWallet({
    Name: 'Early',
    Mnemonic,
    Password: 'p',
    PasswordType: 'PIN',
  })
  const early = wallet.HoldingChainCoinOKU
  expect(early[0]).toMatchObject({ addressCaveat: 'testChainOnly', ShowAddress: expect.stringMatching(/^okusim1/) })

  const real: OKUSignature = {
    ...standIn,
    validateAddress: (address) => address.startsWith('real'),
    async createKeyWithSeed(seed, keyType) {
      const keys = await standIn.createKeyWithSeed(seed, keyType)
      return { ...keys, address: `real${keys.address}` }
    },
  }
  const before = platform.okuSignature
  Object.assign(platform, { okuSignature: real })
  onTestFinished(() => void Object.assign(platform, { okuSignature: before }))
  expect(early[0]).toMatchObject({ addressCaveat: 'outdated', ShowAddress: null })
  await expect(wallet.renewAddresses('wrong')).rejects.toThrow()
  expect(wallet.HoldingChainCoinOKU).toEqual(early)

  wallet.isPasswordCorrect('p')
  await vi.waitFor(() => expect(StoreMgr.CoinOKUMgr.get(early.at(-1)!.DBKey!)).toBeNull(), 10_000)
  const restarted = new HDWallet(StoreMgr.HDWalletMgr.get(wallet.WalletID))
  expect(
    restarted.HoldingChainCoinOKU.map(({ ShowAddress, KeyType, addressCaveat }) => [
      ShowAddress,
      KeyType,
      addressCaveat,
    ]),
  ).toEqual(early.map(({ Address, KeyType }) => [`real${Address}`, KeyType, null]))
})
