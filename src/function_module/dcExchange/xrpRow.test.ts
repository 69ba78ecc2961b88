import { expect, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import { RippleUtil } from '@nk/blockchain/chain/ripple/util'
import { keyOf, walletOn } from '@test/chain/accountCoins'
import { rippleServer } from '../../../dev/accountServers/ripple.ts'
import { createTransactions, paymentRows } from './paymentRows'

vi.stubGlobal('WebSocket', WebSocket)
const { handle, ledger } = rippleServer()
const wallet = await walletOn('Ripple', { '/xrp': handle })

test('payments in XRP take sequences in turn, and open no account with too little', async () => {
  const xrp = wallet.HoldingChainCoinXRP!
  const [active, inactive] = [6, 7].map((digit) => RippleUtil.addressFromKeypair(keyOf(digit))) as [string, string]
  for (const address of [xrp.Address!, active]) ledger.pay(address, 100_000_000n)
  await xrp.getBalance()
  const create = async (...payments: [ToAddress: string, Amount: string][]) =>
    createTransactions(
      await paymentRows(
        wallet,
        payments.map(([ToAddress, Amount], Index) => ({ Index, Chain: 'Ripple', ToAddress, Amount })),
      ),
    )

  expect((await create([active, '1'], [inactive, '1000000']))!.map(({ transaction }) => transaction)).toMatchObject([
    { ToAddress: active, Amount: '1', Sequence: xrp.Sequence },
    { ToAddress: inactive, Sequence: xrp.Sequence + 1 },
  ])
  await expect(create([inactive, '999999'])).rejects.toThrow(/1 XRP/)
  await expect(create([xrp.Address!, '1'])).rejects.toThrow()
})
