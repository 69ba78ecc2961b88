import { beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import type { Receipt } from '@coldwallet/qr/payment'
import { BigNumber } from '@core/bigNumber'
import { _t, Alert, BlockchainDef, install, RedEvave } from '@core/globals'
import { PROMISE_TIMEOUT } from '@core/tools'
import { MultiSigBTCHelper } from '@nk/blockchain/chain/bitcoin/MultiSigBTCHelper'
import { MultiKeyTRXHelper } from '@nk/blockchain/chain/tron/MultiKeyTRXHelper'
import { createCoinWithInfo } from '@nk/blockchain/chain/supportedCoins'
import { ERC721Token } from '@nk/blockchain/chain/ethereum'
import type { NorvikDAduriMainToken } from '@nk/blockchain/chain/evm/coin'
import type { NorvikDAduriToken } from '@nk/blockchain/chain/evm/token'
import type { TRC20Token, TronTRX } from '@nk/blockchain/chain/tron/coin/coins'
import type { UtxoCoin } from '@nk/blockchain/chain/utxo/UtxoCoin'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import { isNft } from '@nk/blockchain/wallet/NFTHolder'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import { platform } from '@platform'
import { filled } from '../../../../../test/filled'
import { everyChain, openWorld } from '../../../../../test/world'
import { type Callback, RefusedError, UncertainError } from '@nk/blockchain/model'
import { UIMgr } from '../../ui/navigation/navigation'
import { SendRC721Page } from '../nft/send'
import { PaymentAPTPage, PaymentDOTPage, PaymentSOLPage, PaymentXMRPage, PaymentXRPPage } from './accountChains'
import { PaymentETHPage } from './PaymentETHPage'
import { PaymentTRXPage } from './PaymentTRXPage'
import { refreshCoin } from './refreshCoin'
import { takeScannedText } from './scannedText'
import { PaymentBTCPage, PaymentOKUPage } from './utxoChains'

vi.mock('antd-mobile', () => ({})) // its styles need a bundler
vi.stubGlobal('window', globalThis)

const other = '0x4e5b2e1dc63f6b91cb6cd759936495434c7e972f'
let wallet: WalletAccount
beforeAll(async () => void ({ wallet } = await openWorld({ config: everyChain() })))

/** A held coin with that balance in its smallest unit. */
function coin(info: object, Balance: string) {
  const made = createCoinWithInfo({ ...info, WalletID: wallet.WalletID, Address: other, Balance })
  return made!
}
const eth = () => coin({ Name: BlockchainDef.COIN_NAME.ETH }, '2000000000000000000') as NorvikDAduriMainToken
const usdt = () => coin(BlockchainDef.TOKEN_INFO.ERC20!.USDT!, '5000000')
const moon = () =>
  new ERC721Token({ WalletID: wallet.WalletID, Address: other, ContractAddress: `0x${'72'.repeat(20)}`, TokenID: '1' })

/** A coin whose balance is one unspent output, of a server that counts more than can be spent. */
function spending(Name: string | undefined, Satoshis: string) {
  const made = coin({ Name }, '900000000') as UtxoCoin
  made.UnspentCrystal = [new made.chain.classes.CrystalUTXO({ Satoshis })]
  return made
}

const BTC = [
  ['0.00000545', false, false],
  ['0.00000546', true, false],
  ['1.5', false, true], // the whole spendable balance
] as const
const OKU = [
  ['0', false, false],
  ['0.00000001', true, false],
  ['3', true, false],
  ['3.1', false, true],
] as const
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
const forms = {
  ETH: () => new PaymentETHPage({ token: eth() } as never),
  USDT: () => new PaymentETHPage({ token: usdt() } as never),
  BTC: () => new PaymentBTCPage({ token: spending(BlockchainDef.COIN_NAME.BTC, '150000000') } as never),
  TRX: () => new PaymentTRXPage({ token: coin({ Name: BlockchainDef.COIN_NAME.TRX }, '99000000') } as never),
  XRP: () => new PaymentXRPPage(plain('50') as never),
  XMR: () => new PaymentXMRPage(plain('50') as never),
  OKU: () => new PaymentOKUPage({ token: spending(BlockchainDef.COIN_NAME.OKU, '300000000') } as never),
}
/** Of a chain that this build leaves out. */
const plain = (balance: string, rest: object = {}) => ({
  token: {
    isGasToken: true,
    Balance: { defaultUnit: balance, minimumUnit: `${balance}000000` },
    ValidBalance: { defaultUnit: balance },
    reserve: 1_000_000,
    formatValue: (amount: string) => ({ defaultUnit: BigNumber(amount).shiftedBy(-6).toFixed() }),
    ...rest,
  },
})
const rowsOf = (symbol: keyof typeof forms, rows: readonly (readonly [string, boolean, boolean])[]) =>
  rows.map((row) => [symbol, ...row] as const)
test.each([
  ...rowsOf('ETH', ETH),
  ...rowsOf('USDT', USDT),
  ...rowsOf('BTC', BTC),
  ...rowsOf('OKU', OKU),
  ...rowsOf('XRP', [
    ['0', true, false],
    ['50', false, true],
  ]),
  ...rowsOf('XMR', [
    ['0', false, false],
    ['0.000001', true, false],
    ['50', false, true],
  ]),
])('sending %s: %j is valid: %s, too much: %s', (symbol, inputAmount, isValid, isTooMuch) => {
  const form = filled(forms[symbol](), { inputAmount, selectFeeRate: 3 })
  form.isValidateAddress = () => true
  expect([form.isInputsValid(), form.isAmountBiggerThanBalance()]).toEqual([isValid, isTooMuch])
})

test.each([
  ['ETH', '2.1', other, 'More than you have (Balance 2 ETH)'],
  ['ETH', '2', other, 'Leave something for the fee (Balance 2 ETH)'],
  ['BTC', '0.000005', other, 'Send at least 0.00000546 BTC'],
  ['BTC', '0.000', other, 'Enter an amount'],
  ['BTC', '1.6', other, expect.stringMatching(/^Part of your balance is in a payment .*available 1.5 BTC/)],
  ['BTC', '9.1', other, expect.stringContaining('More than you have')],
  ['ETH', '', '', 'Enter an amount'],
  ['TRX', '0', other, 'Enter an amount'],
  ['ETH', '1', '', 'Enter the receiver’s address'],
  ['ETH', '1', 'TUEZSdKsoDHQMeZwihtdoBiN46zxhGWYdH', 'This isn’t a valid address on this network.'], // shorter than its own
  ['ETH', '1', other, null],
] as const)('the form of %s with %j to %j says: %s', (symbol, inputAmount, inputAddress, reason) => {
  const form = filled(forms[symbol](), { inputAmount, inputAddress, showAddressTips: true })
  form.isValidateAddress = (address) => address === other
  expect(form.amountProblem() ?? form.whatIsMissing()).toEqual(reason)
})

test.each([
  ['ETH', '1.9999', 0, 'Besides the fee, you can send up to 1.999895 ETH.'],
  ['ETH', '1.9998', 0, null],
  ['ETH', '1', 100_000, 'The fee may take 2.1 ETH, and you have 2 ETH.'],
  ['BTC', '1.499995', 5, expect.stringMatching(/isn’t confirmed yet.* Besides the fee.* up to 1\.4999904 BTC\.$/s)],
  ['BTC', '1.4999904', 5, null],
] as const)('beside its fee, the form of %s with %s at a rate of %i says: %s', (symbol, inputAmount, rate, reason) => {
  const form = filled(forms[symbol](), { inputAmount, selectFeeRate: rate || 5, selectGasLimit: '21000' })
  expect(form.amountProblem()).toEqual(reason)
})

test.each([
  ['1', /^Part of your balance is in a payment .* \(Balance 9 BTC \/ available 0\.00000546 BTC\)$/],
  ['9.1', /^More than you have \(Balance 9 BTC/],
])(
  '%s BTC before the last payment has its block: the form doesn’t call the rest all there is',
  (inputAmount, reason) => {
    const form = new PaymentBTCPage({ token: spending(BlockchainDef.COIN_NAME.BTC, '546') } as never)
    expect(filled(form, { inputAmount, selectFeeRate: 5 }).amountProblem()).toMatch(reason)
  },
)

test.each([
  [600, '99', null],
  [600, '99.1', 'More than you have (Balance 99 TRX)'],
  [0, '99', 'Besides the fee, you can send up to 98.73 TRX.'],
])('with %i free bytes a form that sends %s of 99 TRX says: %s', (FreeNetRemaining, inputAmount, reason) => {
  const trx = Object.assign(coin({ Name: BlockchainDef.COIN_NAME.TRX }, '99000000') as TronTRX, { FreeNetRemaining })
  expect(filled(new PaymentTRXPage({ token: trx } as never), { inputAmount }).amountProblem()).toBe(reason)
})

test.each([
  ['0.999999', false, 0],
  ['1', false, 1],
  ['0.1', true, 1],
])('%s XRP to an account that is active: %s', async (inputAmount, isActivity, payments) => {
  const createNewTransaction = vi.fn(() => null)
  const Network = {
    checkActivity: (address: string, answer: Callback<object>) =>
      answer({ error: false, data: { address, isActivity } }),
  }
  const form = filled(new PaymentXRPPage(plain('50', { createNewTransaction, RunInNetwork: { Network } }) as never), {
    inputAmount,
    inputAddress: 'r',
    selectFeeRate: 12,
  })
  form.isValidateAddress = () => true
  install({ Alert: vi.fn() })
  form.onNextButtonClicked()
  await vi.waitFor(() => expect(Alert).toHaveBeenCalled()) // the refusal, or that nothing was built here
  expect(createNewTransaction).toHaveBeenCalledTimes(payments)
})

const accountForms = {
  XRP: [PaymentXRPPage, 'rEMKGZuv1rjuFjKzsyjHsh5tnLY5KL3NUk'],
  XMR: [
    PaymentXMRPage,
    '43zxvpcj5Xv9SEkNXbMCG7LPQStHMpFCQCmkmR4u5nzjWwq5Xkv5VmGgYEsHXg4ja2FGRD5wMWbBVMijDTqmmVqm93wHGkg',
  ],
  DOT: [PaymentDOTPage, '12arJgzzgYbB8CpFrgD2vbR1ZUS9vAJAAQxCCRUAAws1efAb'],
  BNB: [PaymentDOTPage, 'bnb1n454ga9rqwkx6ax309knw5hs0z2erz7jkdup6w'],
  SOL: [PaymentSOLPage, '8SFqwqnq4whPhs8icwHA2hQg3hUoN1qrCLK1SBx3WKwe'],
  APT: [PaymentAPTPage, '0x7d89318c0cab59e1ba83ac392b747ed2e5ab7222aa8edc425e6b3b42ae8d5199'],
} as const
const to = (key: keyof typeof accountForms) => accountForms[key][1]
const xrp = { toAddress: to('XRP'), amountDrop: '1000000', txFee: '12', sequence: 7 }

/** The form of a real coin that holds two whole coins, with a receiver and the amount typed in. */
function accountForm(key: keyof typeof accountForms, amount: string, state: object = {}) {
  const [Form, inputAddress] = accountForms[key]
  const token = Object.assign(coin({ Name: BlockchainDef.COIN_NAME[key] }, '0'), { Sequence: 7, Nonce: 7 })
  token._BalanceCache = BigNumber(2).div(token.formatValue(1).defaultUnit).toFixed()
  const made = vi.fn(() => (key === 'DOT' || key === 'BNB' || key === 'SOL' ? Promise.resolve(null) : null))
  Object.assign(token, { createNewTransaction: made })
  const form = filled(new (Form as typeof PaymentXMRPage)({ token } as never), {
    inputAddress,
    selectFeeRate: 12,
    ...state,
  })
  Object.assign(form, {
    pause: async () => {},
    checkAddressActivity: async () => true,
  })
  install({ Alert: vi.fn() })
  for (const typed of amount) form.onInputAmountChanged(form.state.inputAmount + typed)
  return { form, token, made }
}

test.each([
  ['XRP', '1', { inputTag: '4294967295' }, [{ ...xrp, destinationTag: 4294967295 }]],
  ['XRP', '1', { inputTag: '0' }, [xrp]],
  ['XMR', '1.000000000001', {}, [{ ToAddress: to('XMR'), Amount: '1000000000001', FeeRate: '12' }]],
  ['DOT', '0.9845', {}, [to('DOT'), '9845000000', null]],
  ['BNB', '1.5', { bnbMemo: 'order 7' }, [to('BNB'), '150000000', 'order 7']],
  ['SOL', '1.0000000019', {}, [to('SOL'), '1000000001', null]], // the field takes no tenth decimal
  ['SOL', '1.999995', {}, [to('SOL'), '1999995000', null]], // all of it
  ['APT', '1.5', { selectGasLimit: '2000' }, [to('APT'), '150000000', '12.00', '2000', null, 7]],
] as const)('the form of %s hands %s and %j to its coin', async (key, amount, state, expected) => {
  const { form, made } = accountForm(key, amount, state)
  form.onNextButtonClicked()
  await vi.waitFor(() => expect(made.mock.calls).toEqual([expected]))
})

test.each([
  ['DOT', '0.5', 'isTooLittleFor', true, 'at least 0.01 DOT'],
  ['SOL', '0.5', 'isTooLittleFor', true, 'at least 0.00089088 SOL'],
  ['SOL', '1.9995', 'isTooLittleFor', false, 'Send all, which is 1.999995 SOL, or leave at least 0.00089088 SOL'],
  ['APT', '1.999', 'getHighestFee', '0.002', 'up to 1.998 APT'],
] as const)(
  '%s: a payment of %s, which would fail and cost its fee, stays here',
  async (key, amount, rule, told, why) => {
    const { form, token, made } = accountForm(key, amount)
    Object.assign(token, { [rule]: async () => told })
    form.onNextButtonClicked()
    await vi.waitFor(() => expect(vi.mocked(Alert).mock.lastCall?.[1]).toContain(why))
    expect(made).not.toHaveBeenCalled()
  },
)

test('an XRP form without rates asks for them, and builds nothing without a fee', async () => {
  const { form, token, made } = accountForm('XRP', '1', { selectFeeRate: 0 })
  Object.assign(form, { didMount: true, settled: async () => {} })
  const ask = vi.spyOn(token, 'updateRecommendedGasPrices').mockRejectedValueOnce(new Error('no network'))
  form.onNextButtonClicked()
  await vi.waitFor(() => expect(vi.mocked(Alert).mock.lastCall?.[1]).toBe(_t('common.noReason')))
  expect(made).not.toHaveBeenCalled()

  const prices = { safeLow: 10, standard: 12, fast: 20, fastest: 40, updateTime: 0 }
  ask.mockResolvedValue(prices)
  vi.spyOn(token, 'RecommendedGasPrices', 'get').mockReturnValue(prices)
  form.onNextButtonClicked()
  await vi.waitFor(() => expect(made.mock.calls).toEqual([[xrp]]))
})

test.each([
  ['XRP', '1.000001', 0, 'You can send up to 1 XRP. The network wants 1 XRP to stay in the account.'],
  ['XRP', '1', 1, 'You can send up to 0.8 XRP. The network wants 1.2 XRP to stay in the account.'],
  ['SOL', '1.999996', 0, 'Besides the fee, you can send up to 1.999995 SOL.'],
] as const)('of 2 %s %s can’t go from an account with %i objects, and the form says what can', (...row) => {
  const [key, amount, OwnerCount, why] = row
  const { form, token } = accountForm(key, amount)
  Object.assign(token, { OwnerCount })
  expect([form.amountProblem(), form.isInputsValid()]).toEqual([why, false])
})

test('of XMR the change of a payment that waits is not offered, and the form says so', () => {
  const { form, token } = accountForm('XMR', '1.5')
  expect(form.amountProblem(), 'after a start without network no output is known').toBeNull()
  Object.assign(token, { UnspentCrystal: [{ PublicKey: 'a', amount: 10n ** 12n }] })
  expect(form.amountProblem()).toMatch(/isn’t confirmed yet.* \(Balance 2 XMR \/ available 1 XMR\)$/)
  expect(form.isInputsValid()).toBe(false)
})

test('whoever pays XRP to an account that wants a tag reads so before the payment', async () => {
  const { form, token, made } = accountForm('XRP', '1')
  const Network = {
    checkActivity: (address: string, done: Callback<object>) =>
      done({ error: false, msg: '', data: { address, isActivity: true, needsTag: true } }),
  }
  vi.spyOn(token, 'RunInNetwork', 'get').mockReturnValue({ Network } as never)
  Reflect.deleteProperty(form, 'checkAddressActivity')
  form.onNextButtonClicked()
  await vi.waitFor(() => expect(vi.mocked(Alert).mock.lastCall?.[1]).toContain('only payments with a tag'))
  Object.assign(form.state, { inputTag: '7' })
  form.onNextButtonClicked()
  await vi.waitFor(() => expect(made).toHaveBeenCalled())
})

test.each(['4294967296', '12a', '-1'])('an XRP payment with the tag %s stays here', (inputTag) => {
  expect(accountForm('XRP', '1', { inputTag }).form.isInputsValid()).toBe(false)
})

test('DOT keeps its reserve, and Monero names a payment to oneself before anything else', () => {
  const dot = accountForm('DOT', '0.9846')
  dot.form.onNextButtonClicked()
  expect(vi.mocked(Alert).mock.lastCall?.[1]).toBe(_t('paymentETHPage.wipedDOTAccount'))
  const monero = accountForm('XMR', '')
  monero.token.Address = to('XMR')
  monero.form.onNextButtonClicked()
  expect(vi.mocked(Alert).mock.lastCall?.[1]).toBe('You are paying from this address.')
})

test('each of several receivers gets their amount, and what is queued can’t be spent again', async () => {
  const address = 'okusim1hgl938st59m62m7k0jdjnssyp9h00ed3a5aqcu'
  const form = filled(forms.OKU(), { inputAddress: address, inputAmount: '2' })
  form.onBatchPayButtonClicked()
  filled(form, { inputAddress: address, inputAmount: '1.1' })
  expect([form.isAmountBiggerThanBalance(), form._isNextButtonValid]).toEqual([true, false])

  form.onInputAmountChanged('0.5')
  const made = vi.spyOn(form.Token, 'createNewTransaction').mockReturnValue(new Promise(() => {}))
  form.onNextButtonClicked()
  await vi.waitFor(() => expect(made).toHaveBeenCalled())
  expect(made.mock.lastCall![0]).toEqual(['200000000', '50000000'].map((value) => ({ address, value })))
})

test('tokens that an address of several keys has no way to send on stay here', () => {
  const keys = [
    '0279be667ef9dcbbac55a06295ce870b07029bfcdb2dce28d959f2815b16f81798',
    '02c6047f9441ed7d6d3045406e95c07cd85c778e4b8cef3ca7abac09b95c709ee5',
  ]
  const { address: Address, redeemScript: RedeemScript } = MultiSigBTCHelper.addressOfKeys(keys, 2)
  const PublicKeys = keys.map((pub) => ({ pub, tag: '' }))
  const { WalletID } = wallet
  const shared = MultiSigBTCHelper.createCoinWithInfo({ Address, WalletID, RedeemScript, PublicKeys })!
  wallet.insertCoinToWallet(shared)
  onTestFinished(() => void wallet.removeCoinFromWallet(shared))
  const whyNot = (token: object) => new PaymentBTCPage({ token } as never)['whyNotTo'](Address)
  expect(whyNot(coin(BlockchainDef.TOKEN_INFO.OMNI!.USDT!, '5'))).toContain('no way to send')
  expect([coin({ Name: BlockchainDef.COIN_NAME.BTC }, '5'), shared].map(whyNot)).toEqual([null, null])
})

test('TRX and USDT go to a TRON account of several keys, and no other token', () => {
  const Keys = ['TUEZSdKsoDHQMeZwihtdoBiN46zxhGWYdH', 'TLa2f6VPqDgRE67v1736s7bJ8Ray5wYjU7']
  const Address = 'TB8JBJdVX7FSU9WsGPyvQ1i6gGWAhut65r'
  const info = { Address, Keys: Keys.map((one) => ({ Address: one, Weight: 1 })), Threshold: 2 }
  const shared = MultiKeyTRXHelper.createCoinWithInfo({ ...info, WalletID: wallet.WalletID })
  for (const one of shared) wallet.insertCoinToWallet(one)
  onTestFinished(() => shared.forEach((one) => wallet.removeCoinFromWallet(one)))
  const whyNot = (held: object) => new PaymentTRXPage({ token: held } as never)['whyNotTo'](Address)
  const token = BlockchainDef.TOKEN_INFO.TRC20!.USDT!
  const own = [{ Name: BlockchainDef.COIN_NAME.TRX }, token].map((one) => coin(one, '5'))
  expect([...own, ...shared].map(whyNot)).toEqual(Array(4).fill(null))
  expect(whyNot(coin({ ...token, ContractAddress: Keys[0] }, '5'))).toContain('no way to send')
})

test('an address with a typing error, no gas price or half a byte of data stop a payment', () => {
  const right = { inputAddress: other, inputAmount: '1', selectFeeRate: 3 }
  const isValid = (state: object) =>
    filled(new PaymentETHPage({ token: eth() } as never), { ...right, ...state }).isInputsValid()
  expect(isValid({})).toBe(true)
  for (const wrong of [
    { inputAddress: '0x4E5b2e1dc63f6b91cb6cd759936495434c7e972f' },
    { selectFeeRate: 0 },
    { moreOptionSwitchOn: true, selectGasPrice: '3', customContractData: '0xabc' },
  ])
    expect(isValid(wrong), JSON.stringify(wrong)).toBe(false)
})

test.each([
  ['ERC20', (token: object) => new PaymentETHPage({ token } as never), other],
  ['TRC20', (token: object) => new PaymentTRXPage({ token } as never), 'TUEZSdKsoDHQMeZwihtdoBiN46zxhGWYdH'],
] as const)(
  'an %s token doesn’t go to its own contract or another token’s, where it would be lost',
  (standard, formOf, friend) => {
    const tokens = BlockchainDef.TOKEN_INFO[standard]!
    const form = filled(formOf(coin(tokens.USDT!, '5000000')), { inputAmount: '1', selectFeeRate: 3 })
    const tell = (inputAddress: string) => [filled(form, { inputAddress }).isInputsValid(), form['addressProblem']()]
    const contracts = Object.values(tokens).map((info) => String(Reflect.get(info, 'ContractAddress')))
    expect(contracts.length).toBeGreaterThan(1)
    for (const contract of contracts) expect(tell(contract)).toEqual([false, expect.stringContaining('lost')])
    expect(tell(friend)).toEqual([true, null])
  },
)

test('call data and a nonce count only while the user sees them', async () => {
  const token = eth()
  const made = vi.fn<(...given: unknown[]) => null>(() => null)
  Object.assign(token, { createNewTransaction: made })
  install({ Alert: vi.fn() })
  const typed = { inputAddress: other, inputAmount: '1', selectGasPrice: '3', selectFeeRate: 3, selectNonce: '7' }
  for (const moreOptionSwitchOn of [true, false]) {
    const form = new PaymentETHPage({ token } as never)
    filled(form, { ...typed, moreOptionSwitchOn, customContractData: '0xab' })._createAndSignTransaction()
  }
  expect(made.mock.calls.map(([, , , , data, nonce]) => [data, nonce])).toEqual([
    ['0xab', 7],
    [null, 0],
  ])
})

test('an NFT takes the place of the first transaction of its address, too', () => {
  const token = moon()
  vi.spyOn(token, 'GasToken', 'get').mockReturnValue(Object.assign(eth(), { Nonce: 1 }))
  const typed = { inputAddress: other, moreOptionSwitchOn: true, selectGasPrice: '9', selectNonce: '0' }
  expect(filled(new SendRC721Page({ token } as never), typed)['newTransaction']()).toMatchObject({ Nonce: 0 })
})

test.each([
  ['40', '200000', 'signs'],
  ['401', '100000', /^The fee, up to 0.0401 ETH, is many times/],
  ['40', '9000000', /^The fee, up to 0.36 ETH, is many times/], // the token's maker has it do more than move
  ['5', '200000', 'signs'],
  ['4.9', '200000', /^This fee is far below the usual one/],
])('%s gwei for %s gas, where the network asks for 10 to 40', async (selectGasPrice, selectGasLimit, outcome) => {
  const typed = { inputAddress: other, inputAmount: '1', moreOptionSwitchOn: true, selectGasPrice, selectGasLimit }
  const form = filled(new PaymentETHPage({ token: usdt() } as never), typed)
  const prices = { safeLow: 10, standard: 12, fast: 20, fastest: 40, updateTime: Date.now() }
  const told = vi.spyOn(RedEvave.RecommendedGasPricesHelper, 'lastHeard').mockReturnValue(prices)
  onTestFinished(() => told.mockRestore())
  const signs = vi.fn()
  Object.assign(form, { handToSigner: () => signs('signs') })
  install({ Alert: (...[, question]: Parameters<typeof Alert>) => void signs(question) })
  form._createAndSignTransaction()
  await vi.waitFor(() => expect(signs.mock.calls).toEqual([[expect.stringMatching(outcome)]]))
})

test.each([
  ['has come, also when the phone did not know yet', '0', '1000000000000000000'],
  ['has never been told, and can’t be asked for', '', null],
  ['was 0 when it was last told, and can’t be asked for', '0', null],
])('a token goes out where the coin for its fee %s', async (_, before, now) => {
  const token = usdt()
  const GasToken = coin({ Name: BlockchainDef.COIN_NAME.ETH }, before) as NorvikDAduriMainToken
  vi.spyOn(token, 'GasToken', 'get').mockReturnValue(GasToken)
  vi.spyOn(GasToken, 'getBalance').mockImplementation(async () => {
    if (!now) throw new Error('no answer')
    return (GasToken._BalanceCache = now)
  })
  const made = vi.fn<(...given: unknown[]) => null>(() => null)
  Object.assign(token, { createNewTransaction: made })
  install({ Alert: vi.fn() })
  const form = filled(new PaymentETHPage({ token } as never), {
    inputAddress: other,
    inputAmount: '1',
    selectFeeRate: 3,
  })
  form.onNextButtonClicked()
  await vi.waitFor(() => expect(made).toHaveBeenCalled())
})

test('a token doesn’t go behind a payment that takes the coin for its fee', async () => {
  const token = usdt()
  const GasToken = eth() // 2
  vi.spyOn(token, 'GasToken', 'get').mockReturnValue(GasToken)
  const answers = async (leaving: string) => {
    install({ Alert: vi.fn() })
    const form = filled(new PaymentETHPage({ token } as never), { selectFeeRate: 3 })
    form['gasLeaving'] = BigNumber(leaving)
    return [await form['canPayFee'](), vi.mocked(Alert).mock.lastCall?.[1]]
  }
  expect(await answers('1900000000000000000')).toEqual([true, undefined])
  expect(await answers('1999900000000000000')).toEqual([false, expect.stringContaining('isn’t confirmed')])
})

test('a form names what can go beside payments that wait, and lets the user take their place', async () => {
  const state = { inputAddress: other, inputAmount: '1', selectFeeRate: 5, selectGasLimit: '21000' }
  const form = filled(new PaymentETHPage({ token: eth() } as never), state)
  form['gasLeaving'] = BigNumber('1500000000000000000')
  expect(form.amountProblem()).toMatch(/isn’t confirmed yet.* Besides the fee, you can send up to 0\.499895 ETH/s)
  expect(form['isNextEnabled'](), 'Next looks again').toBe(true)
  install({ Alert: vi.fn() })
  expect(await form['canPayFee']()).toBe(false)
  expect(vi.mocked(Alert).mock.lastCall?.[1]).toBe(form.amountProblem())
  expect(filled(form, { inputAmount: '0.4' }).amountProblem()).toBeNull()
})

test('TRON tokens that a payment has just taken are not paid once more, which would fail and cost its fee', async () => {
  const own = { Address: 'TUEZSdKsoDHQMeZwihtdoBiN46zxhGWYdH' }
  const token = Object.assign(coin(BlockchainDef.TOKEN_INFO.TRC20!.USDT!, '1000000000') as TRC20Token, own)
  const trx = Object.assign(coin({ Name: BlockchainDef.COIN_NAME.TRX }, '99000000') as TronTRX, own)
  vi.spyOn(wallet, 'HoldingChainCoinTRX', 'get').mockReturnValue(trx)
  vi.spyOn(trx, 'getBalance').mockResolvedValue('')
  vi.spyOn(token, 'getEstimatedFee').mockResolvedValue('10')
  vi.spyOn(token, 'getBalance').mockImplementation(async () => (token._BalanceCache = '200000000'))
  install({ Alert: vi.fn() })
  const form = filled(new PaymentTRXPage({ token } as never), { inputAmount: '800', selectGasLimit: '100' })
  expect(form.isAmountBiggerThanBalance()).toBe(false)
  expect(await form.checkGasFee()).toBe(false)
  expect(vi.mocked(Alert).mock.lastCall?.[0]).toBe('More than you have')

  // Enough for the energy, but not for the bytes besides
  trx._BalanceCache = '10200000'
  filled(form, { inputAmount: '8' })
  expect(await form.checkGasFee()).toBe(false)
  expect(vi.mocked(Alert).mock.lastCall?.[0]).toBe(_t('paymentTRXPage.onFee'))

  // Behind one that waits, also where the server was too slow for the renewal
  trx._BalanceCache = '99000000'
  Object.assign(token, { amountLeaving: async () => BigNumber('150000000') })
  Object.assign(form, { pause: async () => {}, isValidateAddress: () => true })
  const made = vi.spyOn(token, 'createNewTransaction')
  filled(form, { inputAddress: other, inputAmount: '60' })
  await form.onTrxNextButtonClicked()
  await vi.waitFor(() => expect(vi.mocked(Alert).mock.lastCall?.[1]).toMatch(/^Part of your balance is in a payment/))
  expect(made).not.toHaveBeenCalled()
})

test('one that waited may get its block while the fee is asked: a TRON token is then compared with the balance of now', async () => {
  const token = coin(BlockchainDef.TOKEN_INFO.TRC20!.USDT!, '10000000') as TRC20Token
  let isMined = false
  const getContractTokenBalance = (address: string, contractAddress: string, callback: Callback<object>) =>
    callback({ error: false, data: { address, contractAddress, balance: isMined ? '4000000' : '10000000' } })
  vi.spyOn(token, 'RunInNetwork', 'get').mockReturnValue({ Network: { getContractTokenBalance } } as never)
  const trx = coin({ Name: BlockchainDef.COIN_NAME.TRX }, '99000000') as TronTRX
  vi.spyOn(trx, 'getBalance').mockResolvedValue('')
  vi.spyOn(wallet, 'HoldingChainCoinTRX', 'get').mockReturnValue(trx)
  const made = vi.spyOn(token, 'createNewTransaction')
  Object.assign(token, {
    amountLeaving: async () => BigNumber(isMined ? 0 : '6000000'),
    getEstimatedFee: async () => ((isMined = true), '10'),
    whyNoFee: async () => null,
  })
  install({ Alert: vi.fn() })
  const form = filled(new PaymentTRXPage({ token } as never), { inputAddress: other, inputAmount: '5' })
  Object.assign(form, { pause: async () => {}, isValidateAddress: () => true })
  vi.spyOn(form, '_pageSceneKey', 'get').mockReturnValue(UIMgr.currentScene)
  await form['goOn']()
  await vi.waitFor(() => expect(vi.mocked(Alert).mock.lastCall?.[0]).toBe('More than you have'))
  expect(made).not.toHaveBeenCalled()
})

test('the fee limit of a TRON token covers a receiver that has emptied its address since the estimate', async () => {
  const token = coin(BlockchainDef.TOKEN_INFO.TRC20!.USDT!, '1000000000') as TRC20Token
  Object.assign(token, {
    getEstimatedFee: async () => '6.4285',
    whyNoFee: async () => null,
    getBalance: async () => '',
  })
  const form = filled(new PaymentTRXPage({ token } as never), { inputAmount: '8' })
  expect(await form.checkGasFee()).toBe(true)
  expect(Number(form.state.selectGasLimit)).toBeGreaterThan(13.0285) // 130,285 energy in place of 64,285
})

test('nobody is asked about the fee limit of TRX itself, which has none', () => {
  const form = filled(forms.TRX(), { selectGasLimit: '400' })
  expect(form['findings'].isGasFarAbove).toBe(false)
})

test.each([
  ['13.03', 'signs'],
  ['300', /^The fee, up to 750 TRX, is many times/], // the token's maker has it do more than move
])('a TRON token that costs %s TRX to move', async (fee, outcome) => {
  const token = Object.assign(coin(BlockchainDef.TOKEN_INFO.TRC20!.USDT!, '1000000000') as TRC20Token, {
    getEstimatedFee: async () => fee,
    whyNoFee: async () => null,
    getBalance: async () => '',
  })
  const trx = coin({ Name: BlockchainDef.COIN_NAME.TRX }, '999000000') as TronTRX
  const held = vi.spyOn(wallet, 'HoldingChainCoinTRX', 'get').mockReturnValue(trx)
  onTestFinished(() => held.mockRestore())
  const inputAddress = 'TUEZSdKsoDHQMeZwihtdoBiN46zxhGWYdH'
  const form = filled(new PaymentTRXPage({ token } as never), { inputAddress, inputAmount: '8' })
  const signs = vi.fn()
  Object.assign(form, { pause: async () => {}, handToSigner: () => signs('signs') })
  install({ Alert: (...[, question]: Parameters<typeof Alert>) => void signs(question) })
  await form.onTrxNextButtonClicked()
  await vi.waitFor(() => expect(signs.mock.calls).toEqual([[expect.stringMatching(outcome)]]))
})

test('a payment that opens an account on TRON leaves what that costs', async () => {
  install({ Alert: vi.fn() })
  const trx = coin({ Name: BlockchainDef.COIN_NAME.TRX }, '99000000')
  const token = Object.assign(trx, { FreeNetRemaining: 600, getEstimatedFee: async () => '1.1' })
  const form = filled(new PaymentTRXPage({ token } as never), { inputAddress: other, inputAmount: '97.9' })
  expect(await form['canPayFee']()).toBe(true)
  filled(form, { inputAmount: '99' })
  expect(await form['canPayFee']()).toBe(false)
  expect(vi.mocked(Alert).mock.lastCall?.[1]).toContain('up to 97.9 TRX')

  // The partner who carries out the order of a shared account pays its fee
  Object.defineProperty(form, 'PaymentWallet', { value: { isDAduriMultisigAccount: true } })
  expect(await form['canPayFee']()).toBe(true)
})

test('no tap gets through between the check of a TRON fee and the password', async () => {
  const own = { Address: 'TUEZSdKsoDHQMeZwihtdoBiN46zxhGWYdH' }
  const token = Object.assign(coin(BlockchainDef.TOKEN_INFO.TRC20!.USDT!, '1000000000') as TRC20Token, own)
  const form = filled(new PaymentTRXPage({ token } as never), { inputAmount: '8' })
  form.checkGasFee = async () => true
  const isBusy = new Promise((resolve) => {
    form.pause = async () => {
      await pause()
      resolve(form.isBusy)
    }
  })
  void form.onTrxNextButtonClicked()
  expect(await isBusy).toBe(true)
})

test('a Monero form can’t be changed while it fetches what an offline device needs', async () => {
  const { form } = accountForm('XMR', '1.5')
  const isBusy = vi.fn()
  const getFakeUnspendOut = async () => (await pause(), isBusy(form.isBusy), [])
  await form._prepareDataForCSWalletCreateTx(wallet, { offerFewer() {}, UTXO: [1], getFakeUnspendOut } as never)
  expect(isBusy).toHaveBeenCalledWith(true)
})

test.each([
  ['a token', usdt, { inputAmount: '2.000001' }, false],
  ['an NFT', moon, { inputAmount: '1' }, false],
  ['a token, but in the place of the first payment', usdt, { moreOptionSwitchOn: true, selectNonce: '7' }, true],
])('what waits to leave is not sent once more, where that would fail: %s', async (_, make, typed, isSent) => {
  const token = make() as NorvikDAduriToken
  install({ Alert: vi.fn() })
  const Page = token.isNorvikDAduriNFToken ? SendRC721Page : PaymentETHPage
  const state = { inputAddress: other, inputAmount: '5', selectFeeRate: 3, selectGasPrice: '9', ...typed }
  const form = filled(new Page({ token } as never), state)
  const first = Object.assign(form['newTransaction']()!, { Amount: isNft(token) ? '0' : '3000000', Nonce: 7 })
  Object.assign(token, { Transactions: [first] })
  const made = vi.spyOn(form, '_createAndSignTransaction').mockReturnValue()
  await form['renew']().catch(() => {}) // there is no network
  form['canPayFee'] = () => true
  form.onNextButtonClicked()
  await pause()
  expect(made).toHaveBeenCalledTimes(isSent ? 1 : 0)
  if (!isSent) expect(vi.mocked(Alert).mock.lastCall?.[1]).toMatch(/^Part of your balance is in a payment/)
})

test('a speed that somebody has chosen stays when new prices come', () => {
  const form = filled(forms.BTC(), {})
  const hear = (safeLow: number) => form.initFeeRateSliderConverter({ safeLow, standard: 20, fast: 30, fastest: 40 })
  hear(5)
  form.onFeeRateSliderValueChange(0)
  hear(7)
  expect(form.state.selectFeeRate).toBe(7)
})

test('a gas price that nobody has typed follows the network', () => {
  const form = filled(new PaymentETHPage({ token: eth() } as never), { selectFeeRate: 20 })
  form.onShowMoreOptionSwitcherToggle(true) // for a note, say
  form.setState({ selectFeeRate: 2 })
  expect(form['gasPrice']()).toBe('2.00')
  form.onInputCustomGasPriceChanged('7')
  expect(form['gasPrice']()).toBe('7.00')
})

test('a contract gets the gas that it needs for the amount, and what it would refuse goes out only after a question', async () => {
  const token = eth()
  const estimateGasLimit = vi.fn().mockRejectedValue(new RefusedError('execution reverted'))
  estimateGasLimit.mockRejectedValueOnce(new UncertainError('no answer to the probe'))
  vi.spyOn(token, 'createNewTransaction').mockReturnValue({ estimateGasLimit } as never)
  const state = { inputAddress: other, inputAmount: '1', selectFeeRate: 3 }
  const form = filled(new PaymentETHPage({ token } as never), state)
  form['canPayFee'] = () => true
  const signed = vi.spyOn(form, '_createAndSignTransaction').mockReturnValue()
  const goOn = async () => {
    form.onNextButtonClicked()
    await pause()
    return [form['findings'].wouldFail, signed.mock.calls.length, form.state.selectGasLimit]
  }
  form.didMount = true
  await form.autoInitTxParams(other).catch(() => {}) // nor are there prices
  expect(await goOn()).toEqual([true, 1, '100000'])
  estimateGasLimit.mockResolvedValue('250000') // it takes more than the probe's nothing
  expect(await goOn()).toEqual([false, 2, '250000'])
  estimateGasLimit.mockResolvedValueOnce('42030') // for nothing it does nothing
  await form['estimateLimit'](other)
  expect(await goOn()).toEqual([false, 3, '250000'])
  form.onInputCustomGasLimitChanged('120000') // the estimate is twice what it takes
  expect(await goOn()).toEqual([true, 4, '120000'])
  form.onInputCustomGasLimitChanged('130000')
  expect(await goOn()).toEqual([false, 5, '130000'])
  form['hasChosenLimit'] = false
  form.state.selectGasLimit = '42000' // for a payment to no contract
  estimateGasLimit.mockRejectedValue(new UncertainError('no answer'))
  expect(await goOn()).toEqual([false, 6, '100000'])
  filled(form, { inputAddress: `0x${'5a'.repeat(20)}`, selectGasLimit: '42000' })
  vi.spyOn(token, 'updateRecommendedGasPrices').mockReturnValue(new Promise(() => {})) // a line too slow for any answer
  form.waitFor = () => Promise.reject(PROMISE_TIMEOUT)
  form['estimate'](form.state.inputAddress)
  expect(await goOn()).toEqual([false, 7, '100000'])
})

test('a token gets the gas that any takes, also from a server that names less', async () => {
  const token = usdt() as NorvikDAduriToken
  vi.spyOn(token, 'createNewTransaction').mockReturnValue({ estimateGasLimit: async () => '42000' } as never)
  const form = filled(new PaymentETHPage({ token } as never), { inputAddress: other })
  const set = vi.fn()
  form.setState = set
  await form['estimateLimit'](other)
  expect(set).toHaveBeenCalledWith({ selectGasLimit: '70000' })
})

const pause = (after = 5) => new Promise((resolve) => setTimeout(resolve, after))
test('Next waits for what the newest target costs, whatever was asked for before', async () => {
  const token = eth()
  const made = vi.spyOn(token, 'createNewTransaction').mockReturnValue(null)
  install({ Alert: vi.fn() })
  const form = filled(new PaymentETHPage({ token } as never), { inputAmount: '1', selectFeeRate: 3 })
  const answers: (() => void)[] = []
  form.autoInitTxParams = () => new Promise((resolve) => void answers.push(resolve))
  form['estimate']()
  form.setInputAddress(other)
  answers[0]!()
  await pause()
  form.onNextButtonClicked()
  await pause()
  expect(made).not.toHaveBeenCalled()
  answers[1]!()
  await vi.waitFor(() => expect(made).toHaveBeenCalled())
})

test.each([
  ['has its block', () => new PaymentBTCPage({ token: spending(BlockchainDef.COIN_NAME.BTC, '546') } as never), ''],
  ['has come', () => new PaymentETHPage({ token: eth() } as never), '5'],
  ['is the first', () => new PaymentETHPage({ token: coin({ Name: BlockchainDef.COIN_NAME.ETH }, '0') } as never), ''],
])('a form that lacks money opens up once it %s, also where another page has heard of it first', async (...row) => {
  const [, open, inputAmount] = row
  const news = { didMount: true, renew: vi.fn(async () => {}), refreshPage: vi.fn() }
  const form = Object.assign(filled(open() as PaymentETHPage, { inputAmount }), news)
  vi.useFakeTimers()
  onTestFinished(() => void (vi.useRealTimers(), (form.didMount = false)))
  void form['watchBalance']()
  Object.assign(form.Token, { _BalanceCache: '9000000000000000000', UnspentCrystal: [] })
  await vi.advanceTimersByTimeAsync(10_000)
  expect(news.renew).toHaveBeenCalled() // what may go in all rests on more than the balance
  expect(news.refreshPage).toHaveBeenCalled()
})

test('Bitcoin without a fee rate stays here', async () => {
  const token = spending(BlockchainDef.COIN_NAME.BTC, '150000000')
  const made = vi.spyOn(token, 'createNewTransaction')
  const form = filled(new PaymentBTCPage({ token } as never), { inputAmount: '1', selectFeeRate: 0 })
  expect(form['shownFee']()).toBe('–')
  form.isValidateAddress = () => true
  form.autoInitTxParams = () => Promise.reject(new Error('no answer'))
  install({ Alert: vi.fn() })
  form.onNextButtonClicked()
  await vi.waitFor(() => expect(Alert).toHaveBeenCalled())
  expect(made).not.toHaveBeenCalled()
})

test('without gas prices Next asks for them: it says why that failed, or pays at the price that came', async () => {
  const token = eth()
  const made = vi.spyOn(token, 'createNewTransaction').mockReturnValue(null)
  const form = filled(new PaymentETHPage({ token } as never), { inputAddress: other, inputAmount: '1' })
  install({ Alert: vi.fn() })
  expect([form['isNextEnabled'](), form.transactionFeeStr()]).toEqual([true, '–'])
  form.autoInitTxParams = () => Promise.reject(new Error('No answer from the network'))
  form.onNextButtonClicked()
  await vi.waitFor(() => expect(vi.mocked(Alert).mock.lastCall?.[1]).toBe('No answer from the network'))
  expect(made).not.toHaveBeenCalled()
  form.autoInitTxParams = async () => void filled(form, { selectFeeRate: 3 })
  form.onNextButtonClicked()
  await vi.waitFor(() => expect(made.mock.lastCall?.[2]).toBe('3.00'))
})

test('a scanned request fills only the form of its own coin, and only when it was asked for', () => {
  const SendFeedback = { OrderID: '1', Url: 'https://shop.example' }
  const request = { BelongToChain: 'Ethereum', ToAddress: other, Amount: '2500000', SendFeedback } as const
  const { ContractAddress } = BlockchainDef.TOKEN_INFO.ERC20!.USDT!
  const scan = (tx: object, waitScanSendToAddress = true) => {
    const form = Object.assign(filled(forms.USDT(), {}), { waitScanSendToAddress, qrCodeTxInfo: null })
    install({ Alert: vi.fn() })
    Object.assign(form, {
      toastMessage() {},
      estimate() {},
    })
    form._dealReceiptQRCode({ function: 'tx', tx: { ...request, ...tx } as Receipt })
    return [
      form.state.inputAmount,
      form.state.inputAddress,
      form.qrCodeTxInfo && 'kept',
      vi.mocked(Alert).mock.calls.length,
    ]
  }
  expect(scan({ ContractAddress })).toEqual(['2.5', other, 'kept', 0])
  expect(scan({ ContractAddress }, false)).toEqual(['', '', null, 0])
  expect(scan({})).toEqual(['', '', null, 1]) // ETH
  expect(scan({ ContractAddress, BelongToChain: 'Tron' })).toEqual(['', '', null, 1])
})

test('an address that is typed while the browser asks about the clipboard stays, whatever that holds', async () => {
  for (const copied of ['0x52908400098527886e0f7030069857d2e4169ee7', 'hello']) {
    const form = filled(forms.ETH(), {})
    vi.spyOn(platform.clipboard, 'read').mockImplementationOnce(async () => {
      filled(form, { inputAddress: other })
      return copied
    })
    await form._onPasteAddressButtonClicked()
    expect(form.state.inputAddress).toBe(other)
  }
})

test.each([
  ['is empty', async () => ' '],
  ['is not for the app', () => Promise.reject(new DOMException('Denied', 'NotAllowedError'))],
])('"Paste" says so where the clipboard %s', async (_, read) => {
  install({ Alert: vi.fn() })
  vi.spyOn(platform.clipboard, 'read').mockImplementationOnce(read)
  const form = filled(forms.ETH(), { inputAddress: '' })
  await form._onPasteAddressButtonClicked()
  expect(vi.mocked(Alert).mock.calls).toEqual([[_t('common.pasteFailed')]])
  expect(form._renderPasteButton()).not.toBeNull()
})

test('whoever looks away while the network takes too long still reads why no form has opened', async () => {
  const showAlert = vi.fn()
  const page = { showAlert, toastMessage() {}, waitFor: () => Promise.reject(PROMISE_TIMEOUT) }
  const silent = { getBalance: () => new Promise(() => {}) }
  await expect(refreshCoin(page as never, silent as never)).rejects.toBe(PROMISE_TIMEOUT)
  expect(showAlert).toHaveBeenCalledWith(_t('coinPage.updateBalanceFail'), _t('common.timeout'))
})

test('whoever asked for a payment hears of it, but not of one to somebody else', () => {
  const SendFeedback = { OrderID: '1', Url: 'https://shop.example' }
  const form = new PaymentETHPage({ token: eth(), txInfo: { ToAddress: other, SendFeedback } } as never)
  const feedbackOf = (inputAddress: string) => {
    const transaction = eth().createNewTransaction(inputAddress, '1')!
    filled(form, { inputAddress })['note'](transaction)
    return transaction.SendFeedback
  }
  expect([feedbackOf(other), feedbackOf('0x52908400098527886e0f7030069857d2e4169ee7')]).toEqual([SendFeedback, null])
})

test('a shop hears of a payment that pays others, too', () => {
  const SendFeedback = { OrderID: '1', Url: 'https://shop.example' }
  const ToAddress = 'bitcoincash:qpm2qsznhks23z7629mms6s4cwef74vcwvy22gdx6a'
  const [shop, friend] = ['1BpEi6DfDAUFd7GtittLSdBeYJvcoaVggu', '1BvBMSEYstWetqTFn5Au4m4GFg7xJaNVN2']
  const token = spending(BlockchainDef.COIN_NAME.BCH, '300000000')
  const form = new PaymentBTCPage({ token, txInfo: { ToAddress, SendFeedback } } as never)
  const feedbackOn = (...receivers: string[]) => {
    const OutputCrystals = receivers.map((OwnerAddress) => ({ OwnerAddress }))
    const transaction = { ToAddress: friend, OutputCrystals } as unknown as BlockchainTransaction
    filled(form, { inputAddress: friend })['note'](transaction)
    return transaction.SendFeedback
  }
  expect([feedbackOn(shop, friend), feedbackOn(friend)]).toEqual([SendFeedback, null])
})

test('a shop whose code has its address in capitals hears of a token’s payment, too', () => {
  const SendFeedback = { OrderID: '1', Url: 'https://shop.example' }
  const address = 'bc1qar0srrr7xfkvy5l643lydnw9re59gtzzwf5mdq'
  const token = coin(BlockchainDef.TOKEN_INFO.OMNI!.USDT!, '500000000')
  const form = new PaymentBTCPage({ token, txInfo: { ToAddress: address.toUpperCase(), SendFeedback } } as never)
  const transaction = { ToAddress: address } as BlockchainTransaction
  filled(form, { inputAddress: address })['note'](transaction)
  expect(transaction.SendFeedback).toEqual(SendFeedback)
})

const json = (fields: object) => JSON.stringify({ address: other, amount: '1.5', symbol: 'ETH', ...fields })
test.each([
  [other, { address: other }],
  [json({}), { address: other, amount: '1.5' }],
  [json({ symbol: 'BTC' }), { refused: 'incorrectCoinType' }],
  [json({ symbol: undefined }), { refused: 'incorrectCoinType' }],
  [json({ amount: { toString: 1 } }), { refused: 'scanUnknownQRCode' }],
  [json({ amount: '-1' }), { refused: 'scanUnknownQRCode' }],
  [json({ address: 'x' }), { refused: 'scanUnknownQRCode' }],
  ['https://example.org', { refused: 'scanUnknownQRCode' }],
])('a scanned %s gives %j', (text, result) => {
  expect(takeScannedText(text, { Symbol: 'ETH', amountDecimals: 18 }, (address) => address === other)).toEqual(result)
})

test('the keys of a TRON account sign a limit that follows from the cost, not the one that a server recommends', async () => {
  const createMultiKeyNewTransaction = vi.fn(async () => null)
  const usdtOnTron = coin(BlockchainDef.TOKEN_INFO.TRC20!.USDT!, '5000000')
  const known = { getEstimatedFee: async () => '15.2', whyNoFee: async () => null }
  const token = Object.assign(usdtOnTron, { createMultiKeyNewTransaction, ...known })
  const form = filled(new PaymentTRXPage({ token } as never), { inputAddress: other, inputAmount: '1' })
  form.initFeeRateSliderConverter({ safeLow: 1000, standard: 1000, fast: 1000, fastest: 1000 })
  await form.onMultiKeyNextButtonClicked()
  expect(createMultiKeyNewTransaction).toHaveBeenCalledExactlyOnceWith(other, '1000000', '38')
})

test.each(['HD', 'Cold'])(
  'a payment of a TRON account of several keys goes on to the signatures in a wallet of the kind %s',
  async (WalletType) => {
    const order = {}
    const token = Object.assign(coin({ Name: BlockchainDef.COIN_NAME.TRX }, '9000000'), {
      createMultiKeyNewTransaction: async () => order,
      getEstimatedFee: async () => '8',
    })
    const pushPage = vi.fn()
    const form = Object.assign(new PaymentTRXPage({ token } as never), {
      pushPage,
      sendEvent: vi.fn(),
      waitFor: <T>(promise: Promise<T>) => promise,
    })
    Object.assign(form.state, { inputAddress: other, inputAmount: '1' })
    Object.defineProperty(form, 'PaymentWallet', { value: { WalletType } })
    await form.onMultiKeyNextButtonClicked()
    expect(pushPage).toHaveBeenCalledExactlyOnceWith('RequestMultiKeyTRXSignPage', { Trans: order })

    install({ Alert: vi.fn() })
    Object.assign(form.state, { inputAmount: '1.1' }) // nothing would pay the fee after all have signed
    await form.onMultiKeyNextButtonClicked()
    expect(pushPage).toHaveBeenCalledOnce()
    expect(vi.mocked(Alert).mock.lastCall?.[1]).toContain('up to 1 TRX')
  },
)

test('however slow the server is, a token doesn’t go behind a payment that takes what it needs', async () => {
  const token = coin(BlockchainDef.TOKEN_INFO.ERC20!.USDT!, '100000000') as NorvikDAduriToken
  token.Transactions = [token.createNewTransaction(other, '60000000')!]
  vi.spyOn(token, 'GasToken', 'get').mockReturnValue(eth())
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  Object.assign(token, {
    amountLeaving: () => new Promise((tell) => setTimeout(tell, 9000, BigNumber('60000000'))),
    getBalance: async () => '',
  })
  const made = vi.spyOn(token, 'createNewTransaction')
  install({ Alert: vi.fn() })
  const form = filled(new PaymentETHPage({ token } as never), {
    inputAddress: other,
    inputAmount: '50',
    selectFeeRate: 3,
  })
  vi.spyOn(form, '_pageSceneKey', 'get').mockReturnValue(UIMgr.currentScene)
  void form['goOn']()
  // A busy machine may take a while before the question that takes so long is asked
  await vi.waitFor(async () => {
    await vi.advanceTimersByTimeAsync(10_000)
    expect(vi.mocked(Alert).mock.lastCall?.[1]).toMatch(/^Part of your balance is in a payment/)
  }, 20_000)
  expect(made).not.toHaveBeenCalled()
})
