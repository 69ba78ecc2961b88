import { beforeAll, expect, test, vi } from 'vitest'
import { BlockchainDef } from '@core/globals'
import { createCoinWithInfo } from '@nk/blockchain/chain/supportedCoins'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import { openWorld } from '../../../../../test/world'
import { amountText } from './amount'
import { PaymentETHPage } from './accountChains'
import { takeScannedText } from './scannedText'

vi.mock('antd-mobile', () => ({})) // its styles need a bundler

const other = '0x4e5b2e1dc63f6b91cb6cd759936495434c7e972f'
let wallet: WalletAccount
beforeAll(async () => void ({ wallet } = await openWorld()))

/** A held coin with that balance in its smallest unit. */
function coin(info: object, Balance: string) {
  const made = createCoinWithInfo({ ...info, WalletID: wallet.WalletID, Address: other, Balance })
  return made!
}
const eth = () => coin({ Name: BlockchainDef.COIN_NAME.ETH }, '2000000000000000000')
const usdt = () => coin(BlockchainDef.TOKEN_INFO.ERC20!.USDT!, '5000000')

interface Form {
  state: object
  isInputsValid(): boolean
  isAmountBiggerThanBalance(): boolean
}
const filled = <F extends Form>(form: F, state: object): F =>
  Object.assign(form, { state: { ...form.state, ...state } })

test.each([
  ['.', '0.'],
  ['007', '7'],
  ['00.5', '0.5'],
  ['0', '0'],
  ['', ''],
  ['1.123456789', 'old'],
  ['1,5', 'old'],
  ['1.2.3', 'old'],
  ['-1', 'old'],
  ['1e5', 'old'],
])('typing %j into an amount gives %j', (typed, text) => expect(amountText('old', typed, 8)).toBe(text))

const ETH = [
  ['0', true, false],
  ['', false, false],
  ['0.', false, false],
  ['1.999999999999999999', true, false],
  ['2', false, true], // nothing would be left for the fee
  ['2.1', false, true],
] as const
const USDT = [
  ['5', true, false],
  ['5.000001', false, true],
] as const
test.each([...ETH.map((row) => ['ETH', ...row] as const), ...USDT.map((row) => ['USDT', ...row] as const)])(
  'sending %s: %j is valid: %s, too much: %s',
  (symbol, inputAmount, isValid, isTooMuch) => {
    const token = symbol === 'ETH' ? eth() : usdt()
    const form = filled(new PaymentETHPage({ token } as never), {
      inputAddress: other,
      inputAmount,
      selectGasPrice: '3',
    })
    expect([form.isInputsValid(), form.isAmountBiggerThanBalance()]).toEqual([isValid, isTooMuch])
  },
)

test('an address with a typing error, no gas price or half a byte of data stop a payment', () => {
  const right = { inputAddress: other, inputAmount: '1', selectGasPrice: '3' }
  const isValid = (state: object) =>
    filled(new PaymentETHPage({ token: eth() } as never), { ...right, ...state }).isInputsValid()
  expect(isValid({})).toBe(true)
  for (const wrong of [
    { inputAddress: '0x4E5b2e1dc63f6b91cb6cd759936495434c7e972f' },
    { selectGasPrice: '0' },
    { customContractData: '0xabc' },
  ])
    expect(isValid(wrong), JSON.stringify(wrong)).toBe(false)
})

const json = (fields: object) => JSON.stringify({ address: other, amount: '1.5', symbol: 'ETH', ...fields })
test.each([
  [other, { address: other }],
  [json({}), { address: other, amount: '1.5' }],
  [json({ symbol: 'BTC' }), { refused: 'incorrectCoinType' }],
  [json({ symbol: undefined }), { refused: 'incorrectCoinType' }],
  [json({ amount: '-1' }), { refused: 'scanUnknownQRCode' }],
  [json({ address: 'x' }), { refused: 'scanUnknownQRCode' }],
  ['https://example.org', { refused: 'scanUnknownQRCode' }],
])('a scanned %s gives %j', (text, result) => {
  expect(takeScannedText(text, { Symbol: 'ETH', Decimal: 18 }, (address) => address === other)).toEqual(result)
})
