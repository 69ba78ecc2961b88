import { beforeAll, describe, expect, it } from 'vitest'
import { openWorld } from '@test/world'
import type { Source } from '../../model'
import { createTransactionFromQRCodeTxObj } from '../signedOutside'
import { TransactionBTC } from './TransactionBTC'

beforeAll(async () => void (await openWorld()))

const made = (source: Source) => new TransactionBTC(source)

/** 'A100 B50': outputs of 100 to A and 50 to B. */
const crystals = (text: string) =>
  text
    .split(' ')
    .filter(Boolean)
    .map((one, OutIndex) => {
      return { OwnerAddress: one[0], Satoshis: one.slice(1), TransactionHash: 'h', OutIndex }
    })

describe('What a transaction means to A', () => {
  it.each([
    ['A100', 'B60 C30', 'SEND', '90'],
    ['A100', 'B60 B30', 'SEND', '90'],
    ['A100 B50', 'C140', 'SEND', '100'],
    ['B100', 'A60 B30', 'RECEIPT', '60'],
    ['A20 B80', 'A90', 'RECEIPT', '90'],
    ['A100', 'B60 A30', 'SEND', '60'],
    ['A20 B80', 'A60 C30', 'RECEIPT', '60'],
    ['A70 B30', 'A60 C30', 'SELF', '60'],
    ['A80 B20', 'A30 C60', 'SEND', '40'],
    ['A100', 'A90', 'SELF', '90'],
    ['A100', 'A50 A20 A20', 'SELF', '70'],
    ['B100', 'C90', 'SEND', '0'],
  ])('%s pays %s: %s of %s', (inputs, outputs, Direction, Amount) => {
    const transaction = made({
      TxFee: '10',
      InputCrystals: crystals(inputs),
      OutputCrystals: crystals(outputs),
    })
    expect(transaction._analysisTxDirection('A')).toEqual({ Direction, Amount })
  })

  it.each([
    ['A', 'A', 'SELF', '7', '7'],
    ['A', 'B', 'SEND', '7', '7'],
    ['B', 'A', 'RECEIPT', '7', '7'],
    ['B', 'C', 'SEND', '0', '7'],
  ])('a row of a list, from %s to %s: %s of %s', (FromAddress, ToAddress, Direction, Amount, shown) => {
    const transaction = made({ FromAddress, ToAddress, Amount: '7' })
    expect(transaction._analysisTxDirection('A')).toEqual({ Direction, Amount })
    expect(transaction.AmountForOwner('A')).toBe(shown)
  })

  it('a payment whose sender is hidden brings what its outputs say', () => {
    const transaction = made({ ToAddress: 'A', OutputCrystals: crystals('A30 A5') })
    expect(transaction._analysisTxDirection('A')).toEqual({ Direction: 'RECEIPT', Amount: '35' })
  })

  it('a coinbase transaction gives only', () => {
    const transaction = made({ isCoinBase: true, OutputCrystals: crystals('A30 B20 A5') })
    expect(transaction._analysisTxDirection('A')).toEqual({ Direction: 'RECEIPT', Amount: '35' })
  })
})

const payment = () => {
  const InputCrystals = [{ OwnerAddress: 'A', Satoshis: '9', TransactionHash: 'f', OutIndex: 0, Script: '76a9' }]
  const source = {
    Hash: 'ab',
    WalletID: 'w',
    Time: 5,
    FromAddress: 'A',
    ToAddress: 'B',
    Remarks: 'rent',
    ConfirmBlock: 3,
  }
  return made({ ...source, InputCrystals })
}

describe('News from the server', () => {
  it('about another transaction is refused', () => {
    const transaction = payment()
    expect(transaction.updateTransactionByInfo({ Hash: 'cd', ReceiptStatus: 1 })).toBeInstanceOf(Error)
    expect(transaction.ReceiptStatus).toBe(0)
  })

  it('changes what it names and keeps the rest, also over a restart', () => {
    const transaction = payment()
    transaction.saveToDataBase()
    const InputCrystals = [{ OwnerAddress: 'A', Satoshis: '9', TransactionHash: 'f', OutIndex: 0 }]
    const news: Source = { Hash: '0xab', ReceiptStatus: 1, InputCrystals }
    expect(transaction.updateTransactionByInfo(news)).toBe(0)
    const stored = new TransactionBTC()
    stored.loadFromDataBase('ab')
    for (const one of [transaction, stored]) {
      expect(one).toMatchObject({ ReceiptStatus: 1, ConfirmBlock: 0, Remarks: 'rent' })
      expect(one.InputCrystals[0]).toMatchObject({ Satoshis: '9', Script: '76a9' })
    }
  })
})

it('names all senders and receivers of what an offline device signed', () => {
  const signed = { txType: 'Bitcoin Tx', walletID: '0test', txHash: 'h', txHex: '00', amount: '7' }
  const record = createTransactionFromQRCodeTxObj({ ...signed, from: ['A'], to: ['B', 'C'] }) as TransactionBTC
  expect(record).toMatchObject({ FromAddress: 'A', ToAddress: 'B', Hash: 'h' })
  expect(record.OutputCrystals.map(({ OwnerAddress }) => OwnerAddress)).toEqual(['B', 'C'])
  expect([record.TxDirection('A'), record.AmountForOwner('A')]).toEqual(['SEND', '7'])
})
