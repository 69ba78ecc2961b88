import { HDKey } from '@scure/bip32'
import { bytesToHex } from '@noble/hashes/utils.js'
import { StoreMgr } from '@core/globals'
import { BitcoinUtil } from '@nk/blockchain/chain/bitcoin/BitcoinUtil'
import { MultiSigBTC } from '@nk/blockchain/chain/bitcoin/coin/MultiSigBTC'
import type { TransactionMultiSigBTC } from '@nk/blockchain/chain/bitcoin/coin/TransactionMultiSigBTC'
import { MultiSigBTCHelper } from '@nk/blockchain/chain/bitcoin/MultiSigBTCHelper'
import { encodeWif } from '@nk/blockchain/chain/utxo/address'
import { sendPayment } from '@nk/blockchain/coin/sendPayment'
import { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import { expect, it } from 'vitest'
import { friend, keyOf, openBitcoin, words } from './bitcoin'

it('two of three partners spend together, also over a restart and an export', async () => {
  const { server, wallet, btc } = await openBitcoin()
  const own = keyOf(btc)
  const partners = [1, 2].map((seed) => HDKey.fromMasterSeed(new Uint8Array(32).fill(seed)))
  const PublicKeys = [own, ...partners].map(({ publicKey }, index) => {
    return { publicKey: bytesToHex(publicKey!), tag: `partner ${index}` }
  })
  const keys = PublicKeys.map(({ publicKey }) => publicKey).toSorted()
  const Address = BitcoinUtil.multisigAddressFromPubs(keys, 2)!
  const RedeemScript = bytesToHex(BitcoinUtil.redeemScriptFromPubs(keys, 2)!)
  const info = { Address, WalletID: wallet.WalletID, Tag: 'ops', RedeemScript, PublicKeys }
  const account = MultiSigBTCHelper.createCoinWithInfo(info)!
  account.saveToDataBase()
  await server.pay(Address, 30_000n)
  await server.pay(Address, 30_000n)
  await server.mine()
  await account.getBalance()

  const payment = await account.createNewTransaction([{ address: friend, value: 40_000 }], 1)
  const key = payment.Hash
  expect(key).toHaveLength(64)

  // After a restart the account and its payment come from the store
  const again = new MultiSigBTC()
  again.loadFromDataBase(account.DBKey!)
  expect(again).toMatchObject({ SignTotal: 2, ShowName: 'MultiSig Bitcoin (ops)' })
  const [kept] = again.UnTransactions as [TransactionMultiSigBTC]
  expect(kept.hashUnSignPairs).toHaveLength(2)
  await expect(kept.constructTransaction(null)).rejects.toThrow('sign multisig btc transaction error')
  const wif = encodeWif(partners[1]!.privateKey!, 0x80)
  kept.hashSignedPairs.push(MultiSigBTCHelper.signInputHash(wif, kept.hashUnSignPairs))
  wallet.Mnemonic = HDWallet.EncryptMnemonicData(words, 'password')
  wallet.PasswordHash = HDWallet.EncryptPasswordHash('password')
  wallet.PasswordType = HDWallet.tPasswordType.PIN
  await wallet.signTransaction(kept, 'password')
  await wallet.signTransaction(kept, 'password') // a second try adds no second signature
  expect(kept.Hash).toBe(key)

  const reply = await sendPayment(kept)
  expect(reply).toMatchObject({ error: false, data: expect.stringMatching(/^[0-9a-f]{64}$/) })
  const sent = again._checkoutTxByHash(reply.data!)!
  expect(again.UnTransactions).toEqual([])
  await server.mine()
  await again.getBalance()
  expect(again.Balance.sat).toBe(String(20_000 - Number(payment.TxFee)))
  await again.getTransactionList()
  expect(sent).toMatchObject({ isUnFinish: false, isLocalSendTx: true })
  expect(sent.AmountString().sat).toBe('40000')

  const exported = JSON.parse(JSON.stringify(again.migrationInfo()))
  again.removeFromDataBase()
  StoreMgr.MultiSigPartnerMgr.delete(keys)
  const imported = new MultiSigBTC(exported)
  expect(imported).toMatchObject({ RedeemScript, SignTotal: 2, Tag: 'ops' })
  expect(imported.Partners.map(({ PublicKey }) => PublicKey)).toEqual(PublicKeys.map(({ publicKey }) => publicKey))
})
