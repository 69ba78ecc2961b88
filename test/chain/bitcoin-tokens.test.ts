import { createElement } from 'react'
import { renderToStaticMarkup } from 'react-dom/server'
import { CostCard } from '@app/base/pages/payment/CostCard'
import { BlockchainDef } from '@core/globals'
import { tokenInfos } from '@nk/blockchain/chain/bitcoin'
import type { BitcoinBTC } from '@nk/blockchain/chain/bitcoin/coin/BitcoinBTC'
import { feeAtRate } from '@app/base/pages/webPages/panels/BtcTxPopView'
import { BTC20Token } from '@nk/blockchain/chain/bitcoin/coin/BTC20Token'
import { OmniToken } from '@nk/blockchain/chain/bitcoin/coin/OmniToken'
import { coinFromStore, kindNameOfCoin } from '@nk/blockchain/chain/supportedCoins'
import { sendPayment } from '@nk/blockchain/payment/send'
import { hangingOnCoin } from '@nk/blockchain/wallet/holding'
import { expect, it, vi } from 'vitest'
import { send } from '../send'
import { friend, home, keyOf, openBitcoin } from './bitcoin'

vi.mock('antd-mobile', () => ({})) // its styles need a bundler

it('sends USDT on Omni from the outputs of the BTC coin', async () => {
  const { server, wallet, btc } = await openBitcoin()
  await server.pay(home, 20_000n)
  await server.pay(home, 50_00000000n, 31)
  await server.mine()
  await btc.getBalance()
  const usdt = new OmniToken({ ...tokenInfos.OMNI.USDT, Address: home, WalletID: wallet.WalletID })
  wallet.HoldingChainCoin.push(usdt)
  await usdt.getBalance()
  expect(usdt.Balance.defaultUnit).toBe('50')
  const cost = (rate: number) => Number(usdt.costAt(rate)) - Number(btc.ValidBalance.sat)
  expect(cost(80)).toBeLessThan(0)
  await usdt.createNewTransaction([{ address: friend, value: '1' }], 80)
  expect(cost(100)).toBeGreaterThan(0)
  await expect(usdt.createNewTransaction([{ address: friend, value: '1' }], 100)).rejects.toThrow()

  const transfer = await usdt.createNewTransaction([{ address: friend, value: '2000000000' }], 1)
  const asked = { Token: usdt, ToAddress: friend, Amount: '2000000000' }
  expect(String(feeAtRate(asked, '1'))).toBe(transfer.MaxFeeString?.minimumUnit)
  const held = Number(btc.Balance.sat)
  await send(await transfer.constructTransaction(keyOf(usdt)))
  await server.mine()
  await Promise.all([usdt.getBalance(), btc.getBalance()])
  expect(usdt.Balance.defaultUnit).toBe('30')
  const costs = renderToStaticMarkup(createElement(CostCard, { transaction: transfer, coin: usdt, amount: '20' }))
  const named = Array.from(costs.matchAll(/([\d.]+) BTC/g), ([, amount]) => Math.round(Number(amount) * 1e8))
  expect(named.reduce((sum, amount) => sum + amount, 0)).toBe(held - Number(btc.Balance.sat))
  for (let blocks = 0; blocks < 6; blocks++) await server.mine()
  const history = await usdt.getTransactionList()
  await transfer.updateTransactionInfo()
  usdt.estimateEachTxBalance()
  expect(history.map((tx) => [tx.TxDirection(), tx.AmountString().defaultUnit, tx.BalanceAtThatTime])).toEqual([
    ['SEND', '20', '3000000000'],
    ['RECEIPT', '50', '5000000000'],
  ])

  await btc.getBalance()
  expect(btc.hadSpentUTXO).toEqual([])

  // Made on an old balance, it gets its block and moves nothing
  usdt.updateTokenWithInfo({ Balance: '5000000000' })
  const tooMuch = await usdt.createNewTransaction([{ address: friend, value: '4000000000' }], 1)
  await send(await tooMuch.constructTransaction(keyOf(usdt)))
  await server.mine()
  await tooMuch.updateTransactionInfo()
  expect(tooMuch.ReceiptStatus).toBe(BlockchainDef.TX_RECEIPT_STATUS.FAIL)
})

it('sends a BRC-20 token by commit, reveal and transfer', async () => {
  const { server, node, wallet, btc } = await openBitcoin()
  await server.pay(home, 546n)
  await server.pay(home, 9_000n)
  await server.pay(home, 7_000n)
  await server.mine()
  await btc.getBalance()
  const ordi = new BTC20Token({ ...tokenInfos.BTC20.ordi, Address: home, WalletID: wallet.WalletID })
  const transfer = await ordi.createNewTransaction([{ address: friend, value: '1500000000000000000' }], 3)
  const asked = { Token: ordi, ToAddress: friend, Amount: '1500000000000000000' }
  const [inPanel, inPrompt] = [feeAtRate(asked, '3'), transfer.MaxFeeString.minimumUnit]
  expect(feeAtRate(asked, '30')).toBe(0n) // the outputs would pay one transaction at this rate, but not three
  await send(await transfer.constructTransaction(keyOf(ordi)))
  const held = BigInt(btc.Balance.sat)

  const [, reveal, last] = transfer.RawTxDataList
  type Decoded = {
    vin: { txid: string; txinwitness?: string[] }[]
    vout: { value: number; scriptPubKey: { hex: string } }[]
  }
  const [revealed, sent] = await Promise.all(
    [reveal, last].map((one) => node.call<Decoded>('decoderawtransaction', one!.rawTx, true)),
  )
  const text = Buffer.from('{"p":"brc-20","op":"transfer","tick":"ordi","amt":"1.5"}').toString('hex')
  expect(revealed!.vin[0]!.txinwitness![1]).toContain(text)
  expect(sent!.vin[0]!.txid).toBe(reveal!.txId)
  expect(sent!.vout[0]).toMatchObject({
    value: 0.00000546,
    scriptPubKey: { hex: expect.stringContaining('77bff20c60e5') },
  })

  // What it has spent is offered to no other payment while the server still lists it
  expect(btc.hadSpentUTXO.length).toBeGreaterThan(0)
  await server.mine()
  await btc.getBalance()
  expect(btc.UnspentCrystal.map(({ Satoshis }) => Satoshis)).toContain('546')
  // The sender has paid the fees of all three, and 546 to the receiver
  expect(held - BigInt(btc.Balance.sat)).toBe(BigInt(transfer.TxFee) + 546n)
  expect([String(inPanel), inPrompt]).toEqual([transfer.TxFee, transfer.TxFee])
})

it.each([
  ['commit', 1, false],
  ['reveal', 2, true],
])('a BRC-20 transfer goes on after its %s (%i) was mined unanswered; restart: %s', async (_, step, isRestarted) => {
  const { server, wallet, btc, loseAnswer } = await openBitcoin()
  await server.pay(home, 20_000n)
  await server.mine()
  await btc.getBalance()
  wallet.HoldingChainCoin.push(new BTC20Token({ ...tokenInfos.BTC20.ordi, Address: home, WalletID: wallet.WalletID }))
  const coins = () => wallet.HoldingChainCoin as [BitcoinBTC, BTC20Token]
  const transfer = await coins()[1].createNewTransaction([{ address: friend, value: '1500000000000000000' }], 3)
  await transfer.constructTransaction(keyOf(btc))
  loseAnswer(step)
  expect(await sendPayment(transfer)).toMatchObject({ error: true, isUncertain: true })
  await server.mine()
  if (isRestarted) {
    btc.saveToDataBase()
    wallet.HoldingChainCoin = coins().map((coin) => coinFromStore(kindNameOfCoin(coin)!, coin.DBKey!)!)
  }

  // The change and the inscribed output are the transfer's
  const [main, token] = coins()
  await main.getBalance()
  expect([main.UnspentCrystal.length, main.ValidBalance.sat]).toEqual([step, '0'])
  expect([...hangingOnCoin(main, wallet.HoldingChainCoin)]).toEqual([['transfer', [token]]])

  const begun = token.transactionInSaveList(transfer)!
  await begun.updateTransactionInfo().catch(() => {})
  expect(begun.isUnlisted, 'it waits for “Send again”').toBe(true)
  await send(begun)
  expect(begun.isUnlisted).toBe(false)
  await server.mine()
  await main.getBalance()
  expect(main.ValidBalance.sat).toBe(String(20_000 - 546 - Number(transfer.TxFee)))
})
