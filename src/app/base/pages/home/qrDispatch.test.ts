import { AppConfig, BlockchainDef, install, QRScanMgr, RedEvave } from '@core/globals'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import { isEvmCoin } from '@nk/blockchain/coin/kinds'
import { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import { openWorld } from '@test/world'
import { afterEach, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import type { ReactElement } from 'react'
import { NorvikQRCoder, type Message, type ParsedMessage } from '@coldwallet/qr/coder'
import type { Receipt } from '@coldwallet/qr/payment'
import { MULTISIG_FUNCTION, NorvikQRCodeAction as ACTION } from '@coldwallet/qr/protocol'
import type { Page } from '../../ui/BasePage'
import { UIMgr } from '../../ui/navigation/navigation'
import { setUnlocked } from './pinLock'
import * as qr from './qrDispatch'
import { dealAddressQRCode } from './scannedAddress'

vi.mock('antd-mobile', () => ({})) // its styles need a bundler
vi.mock('../../ui/navigation/PageBoundary', () => ({})) // brings the UI kit, which needs a browser

const ETH = '0x9858effd232b4033e47d90003d41ec34ecaeda94'
const BTC = '1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA'
const USDT = '0xdac17f958d2ee523a2206206994597c13d831ec7'

const push = vi.spyOn(UIMgr, 'pushScene').mockReturnValue()
const alert = vi.fn()
const home = {
  waitFor: <T>(promise: Promise<T>) => promise,
  toastMessage: vi.fn(),
  showAlert: alert,
} as Partial<Page> as Page
interface Choice {
  readonly tokenList: readonly BlockChainCoin[]
  onSelectToken(coin: BlockChainCoin): void
}
let wallets: Record<'HD' | 'Cold' | 'OB' | 'Shared', WalletAccount>

beforeAll(async () => {
  await openWorld()
  install({ Alert: alert })
  const { WalletMgr } = RedEvave
  const Mnemonic = { str: `${'abandon '.repeat(11)}about`, language: 'en' }
  const PasswordType = HDWallet.tPasswordType.Passphrase
  const HD = await WalletMgr.createHDWallet({ Name: 'HD', Mnemonic, Password: 'p', PasswordType, isImported: false })
  const tokenList = [{ Name: 'Ethereum ETH', Address: ETH }]
  const OB = await WalletMgr.createOBWallet({ name: 'OB', tokenList })
  const Cold = Object.defineProperty(Object.create(HD) as WalletAccount, 'WalletType', { value: 'Cold' })
  const Shared = Object.create(HD) as WalletAccount
  const shared = { WalletType: 'MultisigAccount', isDAduriMultisigAccount: true, isConfirmed: false }
  for (const [name, value] of Object.entries(shared)) Object.defineProperty(Shared, name, { value })
  wallets = { HD, OB, Cold, Shared }
})
beforeEach(() => {
  vi.useFakeTimers()
  vi.clearAllMocks()
  become('HD')
})
afterEach(() => void vi.useRealTimers())

function become(kind: keyof typeof wallets) {
  vi.spyOn(RedEvave, 'CurrentWallet', 'get').mockReturnValue(wallets[kind])
}
const shown = () => push.mock.calls[0] ?? alert.mock.calls[0]?.[0] ?? null

type Scene = 'tabAssessmentHome' | 'HelpPage'
/** Reads a message as if it said this, and waits until something has come of it. */
async function read(parsed: Partial<ParsedMessage>, scene: Scene = 'tabAssessmentHome', scannedFrom = scene) {
  vi.spyOn(NorvikQRCoder, 'parseData').mockReturnValue({ walletType: 'Cold', version: 2, ...parsed })
  const at = vi.spyOn(UIMgr, 'currentScene', 'get').mockReturnValue(scannedFrom)
  qr.dealNorvikFormatQRCode({} as Message)
  // Where the user is counts when the step is taken, not before
  at.mockReturnValue(scene)
  await vi.advanceTimersByTimeAsync(199)
  expect(push).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1)
  return shown()
}

const data = { of: 'the message' }
const parsed = expect.objectContaining({ data })
test.each<[string, Partial<ParsedMessage>, here: unknown, elsewhere: unknown]>([
  ['a device to bind', { action: ACTION.BindCSWallet }, ['bindWalletHome', { QRCodeScanData: parsed }], 'the same'],
  ['addresses', { action: ACTION.BindOBWallet }, ['bindWalletHome', { QRCodeScanData: parsed }], 'the same'],
  ['a signed payment', { action: ACTION.SendRawTx }, 'Code of an offline device', null],
  ['firmware', { action: ACTION.CheckCSWalletOta }, ['CSWalletOTAHomePage', { inputQRData: parsed }], 'the same'],
  ['decoys', { action: ACTION.ReqXmrMixinUtxo }, ['SyncXMRMixinUtxoPage', { inputQRData: parsed }], 'the same'],
  [
    'an account',
    { action: ACTION.BindDAduriMultisigAccount },
    ['BindDAduriMultisigAccountPage', { accountInfo: data }],
    null,
  ],
  [
    'a partner’s order',
    { action: ACTION.RequestSigDAduriMultisigTx },
    ['SignDAduriMultisigTxHashPage', { requestInfo: data }],
    null,
  ],
  ['a signed hash', { action: ACTION.MessageSignHash }, 'Code of an offline device', null],
  [
    'a partner’s signature',
    { action: ACTION.ResponseSigDAduriMultisigTx },
    'No payment of this wallet waits for this signature.',
    null,
  ],
  [
    'a shared address',
    { function: MULTISIG_FUNCTION.SHARE },
    ['AddMultiSigTokenPage', { tokenInfo: data }],
    'the same',
  ],
])('a message with %s', async (_, message, here, elsewhere) => {
  expect(await read({ ...message, data })).toEqual(here)
  vi.clearAllMocks()
  expect(await read({ ...message, data }, 'HelpPage')).toEqual(elsewhere === 'the same' ? here : elsewhere)
})

test('an answer whose page has gone on to the wallet tab says nothing there', async () => {
  for (const action of [ACTION.SendRawTx, ACTION.MessageSignHash, ACTION.ResponseSigDAduriMultisigTx])
    expect(await read({ action }, 'tabAssessmentHome', 'HelpPage')).toBeNull()
})

test('each kind of wallet signs for partners in its own way', async () => {
  const request = { function: MULTISIG_FUNCTION.UNSIGNED, data }
  const page = (wallet: WalletAccount) => ['QRSignMultiSigTransactionPage', { wallet, signData: data }]
  expect(await read(request)).toEqual(page(wallets.HD))
  vi.clearAllMocks()
  become('Cold')
  expect(await read(request)).toEqual(page(wallets.Cold)) // which looks at it first
  vi.clearAllMocks()
  become('OB')
  expect(await read(request)).toBe('Observed wallet')
  vi.clearAllMocks()
  expect(await read({ action: ACTION.BindCSWallet })).toEqual(['bindWalletHome', expect.anything()]) // needs no key
})

test.each([ACTION.BindCSWallet, ACTION.CheckCSWalletOta, ACTION.VerifyCSWalletGenuine, ACTION.ReqXmrMixinUtxo])(
  'a build without cold wallets says so when it reads the code %s',
  async (action) => {
    AppConfig.isSupportCSWallet = false
    onTestFinished(() => void (AppConfig.isSupportCSWallet = true))
    expect(await read({ action })).toBe('This app does not work with cold wallets')
    await expect(RedEvave.WalletMgr.importColdStorageWallet({ walletID: '0vault' })).rejects.toThrow('cold wallets')
  },
)

test('firmware codes wait for Android', async () => {
  install({ Android: false })
  expect(await read({ action: ACTION.CheckCSWalletOta })).toBe('Not available on iPhone yet')
  install({ Android: true })
})

async function pay(tx: Partial<Receipt>, balance: Promise<unknown> = Promise.resolve()) {
  for (const coin of wallets.HD.HoldingChainCoin) {
    vi.spyOn(coin, 'getBalance').mockReturnValue(balance)
    if (isEvmCoin(coin)) vi.spyOn(coin, 'updateNonce').mockResolvedValue(1)
  }
  void qr.dealReceiptQRCode(home, { function: 'tx', tx: { BelongToChain: null, ToAddress: '', ...tx } })
  await vi.advanceTimersByTimeAsync(300)
  return shown()
}

test.each<[Partial<Receipt>, string, object?]>([
  [{ BelongToChain: 'Bitcoin', ToAddress: BTC }, 'PaymentBTCPage'],
  [{ BelongToChain: 'Bitcoin', ToAddress: BTC, PropertyID: 31 }, 'PaymentBTCPage'],
  [{ BelongToChain: 'Ethereum', ToAddress: ETH, ContractAddress: USDT, Amount: '5' }, 'PaymentETHPage'],
  [{ BelongToChain: 'Tron', ToAddress: 'T' }, 'PaymentTRXPage'],
  [{ BelongToChain: 'ZUL-OKUChain', ToAddress: 'o' }, 'PaymentOKUPage', { canReSelectPaymentToken: true }],
])('a payment code %j opens %s', async (tx, route, more = {}) => {
  const [name, params] = (await pay(tx)) as [string, { token: BlockChainCoin }]
  expect([name, params]).toEqual([route, { token: expect.anything(), txInfo: tx, ...more }])
  expect(params.token.PropertyID ?? params.token.ContractAddress).toBe(tx.PropertyID ?? tx.ContractAddress ?? null)
})

test('to a bare address goes the coin that the user chooses, or the only one that can', async () => {
  const ask = vi.fn()
  const scan = async (address: string, choice?: string) => {
    vi.clearAllMocks()
    dealAddressQRCode({ ...home, showPrompt: ask } as Page, address)
    const { tokenList: coins = [], onSelectToken } = (ask.mock.calls[0]?.[0] as ReactElement<Choice>)?.props ?? {}
    const chosen = coins.find(({ Symbol }) => Symbol === choice)
    if (chosen) onSelectToken?.(chosen)
    await vi.advanceTimersByTimeAsync(300)
    return shown()
  }
  await pay({}) // the coins have their balances by then
  expect(await scan(ETH, 'ETH')).toMatchObject([
    'PaymentETHPage',
    { txInfo: { BelongToChain: 'Ethereum', ToAddress: ETH } },
  ])
  expect(await scan(ETH, 'USDT (ERC20)')).toMatchObject(['PaymentETHPage', { txInfo: { ContractAddress: USDT } }])
  expect(await scan(wallets.HD.HoldingChainCoinOKU[0]!.Address!)).toMatchObject(['PaymentOKUPage', {}])
  expect(await scan('no address')).toBe('Coin not in this wallet')
})

test('a payment code that this wallet can’t pay opens no form', async () => {
  const eth = { BelongToChain: 'Ethereum', ToAddress: ETH } as const
  expect(await pay({ ...eth, BelongToChain: null })).toBe('Unknown coin')
  expect(await pay({ ...eth, BelongToChain: 'Dogecoin' })).toBe('Unknown coin')
  vi.clearAllMocks()
  expect(await pay({ ...eth, ContractAddress: ETH })).toBe('Coin not in this wallet')
  vi.clearAllMocks()
  expect(await pay(eth, Promise.reject(new Error('no network')))).toBe('Balance not updated')
  vi.clearAllMocks()
  become('OB')
  expect(await pay(eth)).toBe('Observed wallet')
  vi.clearAllMocks()
  become('Shared')
  expect(await pay(eth)).toContain('The chain has not confirmed this account')
  expect(push).not.toHaveBeenCalled()
})

test('a payment code that the user’s offline device can’t sign opens no form', async () => {
  vi.useRealTimers()
  const tokenList = [{ Name: 'Tron TRX', Address: 'TUEZSdKsoDHQMeZwihtdoBiN46zxhGWYdH' }]
  const device = await RedEvave.WalletMgr.importColdStorageWallet({ walletID: '0old', qrCodeVersion: 2, tokenList })
  vi.useFakeTimers()
  vi.spyOn(RedEvave, 'CurrentWallet', 'get').mockReturnValue(device)
  await pay({ BelongToChain: 'Tron', ToAddress: 'T' })
  await vi.dynamicImportSettled() // the codes of devices
  expect(shown()).toContain('Your offline device can’t send this coin')
})

test('a payment code opens the form of a locked wallet only when its PIN is given', async () => {
  wallets.HD.PinCode = 'set'
  onTestFinished(() => void (wallets.HD.PinCode = null))
  setUnlocked(false)
  expect(await pay({ BelongToChain: 'Bitcoin', ToAddress: BTC })).toBeNull()
  setUnlocked(true)
  expect(shown()).toMatchObject(['PaymentBTCPage', { txInfo: { ToAddress: BTC } }])
})

test('an order whose fee exceeds the balance is not offered for signing', async () => {
  const eth = wallets.HD.HoldingChainCoinETH!
  const order = { GasPrice: '3', GasLimit: '7' }
  Object.assign(QRScanMgr.PaymentQRManager, { checkoutOrderInfoWithID: async () => ({ ...order }) })
  AppConfig.Settings.orders.hosts = ['https://shop.example']
  vi.spyOn(eth, 'getBalance').mockResolvedValue('')
  vi.spyOn(eth, 'updateNonce').mockResolvedValue(1)
  const sign = async (balance: string, OrderServer = 'https://shop.example/api') => {
    vi.clearAllMocks()
    eth._BalanceCache = balance
    void qr.dealSignalHashQRCode(home, { function: 'sign_hash', OrderID: '7', BelongToChain: 'Ethereum', OrderServer })
    await vi.advanceTimersByTimeAsync(300)
    return shown()
  }
  expect(await sign('20')).toBe('Not enough balance')
  const asked = { ...order, WalletID: wallets.HD.WalletID }
  expect(await sign('21')).toMatchObject(['QRPaymentHashSigOrderSignalPage', { order: asked }])
  become('Shared')
  expect(await sign('21')).toBe('Only a wallet with its keys on this phone can do this')
  expect(await sign('21', 'https://thief.example/api')).toBe('The order cannot be signed')
})

test('a request of another wallet goes to the account that it names', async () => {
  const setWallet = vi.spyOn(RedEvave, 'CurrentWallet', 'set')
  const { Address } = wallets.HD.HoldingChainCoinETH!
  qr.dealURQRCode({ fromAddress: Address!.toUpperCase().replace('0X', '0x'), chainId: 1, ToAddress: '' })
  expect(setWallet).toHaveBeenCalledWith(wallets.HD)
  await vi.advanceTimersByTimeAsync(300)
  expect(shown()).toMatchObject([
    'PaymentURETHPage',
    { wallet: wallets.HD, token: { Name: BlockchainDef.COIN_NAME.ETH } },
  ])
  qr.dealURQRCode({ fromAddress: BTC, chainId: 5, ToAddress: '', ContractAddress: USDT })
  expect(alert.mock.calls[0]![1]).toBe(`Address: ${BTC}\nChain ID: 5\nContract: ${USDT}`)
})

test('an external wallet can send a token that no wallet here lists: its transfer shows as a call', async () => {
  const fromAddress = wallets.HD.HoldingChainCoinETH!.Address!
  const transfer = { fromAddress, chainId: 1, ToAddress: ETH, Amount: '5', TxContractType: 'TRANSFER' } as const
  const unlisted = `0x${'c0'.repeat(20)}`
  for (const ContractAddress of [USDT, unlisted]) qr.dealURQRCode({ ...transfer, ContractAddress })
  await vi.advanceTimersByTimeAsync(300)
  expect(alert).not.toHaveBeenCalled()
  expect(push.mock.calls).toMatchObject([
    ['PaymentURETHPage', { token: { ContractAddress: USDT }, txInfo: { ToAddress: ETH, Amount: '5' } }],
    [
      'PaymentURETHPage',
      { token: { isGasToken: true }, txInfo: { ToAddress: unlisted, Amount: '0', TxContractType: 'UNDECODE' } },
    ],
  ])
})

test('the form of a locked wallet opens when its PIN is given, and not for another wallet', async () => {
  const request = { fromAddress: wallets.HD.HoldingChainCoinETH!.Address!, chainId: 1, ToAddress: '' }
  const scan = async () => {
    become('HD')
    setUnlocked(false)
    qr.dealURQRCode(request)
    await vi.advanceTimersByTimeAsync(1000)
    expect(push).not.toHaveBeenCalled()
  }
  wallets.HD.PinCode = 'set'
  onTestFinished(() => void (wallets.HD.PinCode = null))
  await scan()
  become('OB')
  setUnlocked(true)
  await scan()
  setUnlocked(true)
  expect(push.mock.calls).toMatchObject([['PaymentURETHPage', { wallet: wallets.HD }]])
})
