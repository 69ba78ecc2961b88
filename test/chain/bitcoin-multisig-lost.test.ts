import { bytesToHex } from '@noble/hashes/utils.js'
import { StoreMgr } from '@core/globals'
import { BitcoinUtil } from '@nk/blockchain/chain/bitcoin/BitcoinUtil'
import { MultiSigBTC } from '@nk/blockchain/chain/bitcoin/coin/MultiSigBTC'
import { MultiSigBTCHelper } from '@nk/blockchain/chain/bitcoin/MultiSigBTCHelper'
import { sendPayment } from '@nk/blockchain/payment/sendPayment'
import { samePayment } from '@nk/blockchain/payment/similar'
import { expect, it } from 'vitest'
import { friend, keyOf, openBitcoin } from './bitcoin'

it('an M-of-N payment that went out unanswered is found after a restart; one that never left stays an order', async () => {
  const { server, wallet, btc, loseAnswer } = await openBitcoin()
  const key = keyOf(btc)
  const publicKey = bytesToHex(key.publicKey)
  const coin = MultiSigBTCHelper.createCoinWithInfo({
    Address: BitcoinUtil.multisigAddressFromPubs([publicKey], 1)!,
    RedeemScript: bytesToHex(BitcoinUtil.redeemScriptFromPubs([publicKey], 1)!),
    PublicKeys: [{ publicKey, tag: 'me' }],
    WalletID: wallet.WalletID,
  })!
  coin.saveToDataBase()
  await server.pay(coin.Address!, 30_000n)
  await server.mine()
  await coin.getBalance()
  const completed = async (value: number) =>
    (await coin.createNewTransaction([{ address: friend, value }], 2)).constructTransaction(key)
  const [sent, unsent] = [await completed(10_000), await completed(11_000)]
  loseAnswer()
  expect(await sendPayment(sent)).toMatchObject({ error: true, isUncertain: true })
  await server.mine()

  const restarted = () => new MultiSigBTC(StoreMgr.CoinMultiSigBTCMgr.get(coin.DBKey))
  wallet.HoldingChainCoin.push(restarted())
  await wallet.HoldingChainCoin.at(-1)!.getBalance()
  const { UnTransactions, Transactions } = restarted()
  expect(UnTransactions.map(({ Hash }) => Hash)).toEqual([unsent.Hash])
  expect(Transactions).toMatchObject([{ Amount: '10000', isLocalSendTx: true, isUnFinish: false }])
  expect(await Transactions[0]!.updateTransactionInfo()).toMatchObject({ ConfirmBlock: 1 })
  // Whoever has not seen it there may pay the bill from another wallet
  await server.pay(btc.Address!, 30_000n)
  await server.mine()
  await btc.getBalance()
  const again = await btc.createNewTransaction([{ address: friend, value: 10_000 }], 2)
  const paid = wallet.HoldingChainCoin.flatMap((one) => one.Transactions)
  expect(samePayment(again, paid)).toMatchObject({ Hash: Transactions[0]!.Hash })
})
