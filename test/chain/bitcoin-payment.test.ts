import { mnemonicToSeedSync } from '@scure/bip39'
import { AppConfig } from '@core/globals'
import { HDNodeForToken } from '@nk/blockchain/chain/keys'
import { BitcoinBTC } from '@nk/blockchain/chain/bitcoin/coin/BitcoinBTC'
import type { SendReply } from '@nk/blockchain/coin/BlockchainTransaction'
import { expect, it, onTestFinished } from 'vitest'
import { listen } from '../../dev/servers'
import { utxoServer } from '../../dev/utxoServer/index'
import { startNode } from '../../dev/utxoServer/node'
import { openWorld } from '../world'

const words = 'abandon abandon abandon abandon abandon abandon abandon abandon abandon abandon abandon about'
const home = '1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA'
const friend = '1BvBMSEYstWetqTFn5Au4m4GFg7xJaNVN2'

it('pays from a balance and sees the payment confirmed by a real node', async () => {
  const node = await startNode()
  onTestFinished(node.close)
  const server = utxoServer({ node })
  const { url, close } = await listen(server.servers)
  onTestFinished(close)
  const { wallet } = await openWorld({ url })
  AppConfig.NetworkUpdateInterval = 0
  const coin = new BitcoinBTC({ Address: home, WalletID: wallet.WalletID })
  wallet.HoldingChainCoin.push(coin)

  await server.pay(home, 40_000n)
  await server.pay(home, 50_000n)
  await server.mine()
  await coin.getBalance()
  expect(coin.Balance).toMatchObject({ sat: '90000', btc: '0.0009' })
  expect((await coin.getTransactionList()).map((tx) => tx.AmountString().sat)).toEqual(['50000', '40000'])

  const payment = await coin.createNewTransaction([{ address: friend, value: '60000' }], 1)
  await payment.constructTransaction(HDNodeForToken(mnemonicToSeedSync(words), coin)!)
  const sent = await new Promise<SendReply>((done) => payment.sendTransaction(null, done))
  expect(sent).toEqual({ error: false, message: '', data: payment.Hash })
  payment.saveToDataBase()
  coin.unshiftIntoTransactions(payment)
  coin.hadSendTransaction(payment)

  await coin.getBalance()
  expect(coin.Balance.sat).toBe(String(30_000 - Number(payment.TxFee)))
  expect(coin.ValidBalance.sat).toBe('0') // the change waits for a block
  for (let blocks = 0; blocks < 7; blocks++) await server.mine()
  await coin.getBalance()
  expect(coin.ValidBalance.sat).toBe(coin.Balance.sat)
  const [newest] = await coin.getTransactionList()
  expect(newest).toBe(payment)
  await payment.updateTransactionInfo()
  expect(payment).toMatchObject({ ConfirmBlock: 7, ReceiptStatus: 1, isPoolTx: false })
  expect(payment.TxDirection()).toBe('SEND')
  expect(payment.AmountString().sat).toBe('60000')
})
