import { secp256k1 } from '@noble/curves/secp256k1.js'
import { bytesToHex, hexToBytes } from '@noble/hashes/utils.js'
import { Trx } from 'tronweb'
import { expect, onTestFinished, test, vi } from 'vitest'
import { requestMultiKeyTRXSignPage } from '@app/base/pages/multisigKeys/requestPages'
import { PaymentTRXPage } from '@app/base/pages/payment/PaymentTRXPage'
import { fieldsOf } from '@core/fields'
import { pause } from '@core/tools'
import { csWalletQRCoder } from '@coldwallet/qr/cold'
import { readShare, sharedTron, type SharedTron, signedAnswer, takeAnswer } from '@coldwallet/qr/sharedAddress'
import { QRPaymentManager } from '@coldwallet/qr/QRPaymentManager'
import { _t, Alert, AppConfig, BlockchainDef, install, RedEvave, StoreMgr } from '@core/globals'
import type { NorvikTRXNetwork } from '@nk/blockchain/chain/tron/client'
import { type MultiKeyCoin, MultiKeyTRX, type PartnerKey } from '@nk/blockchain/chain/tron/coin/multiKey'
import type { MultiKeyTransfer } from '@nk/blockchain/chain/tron/coin/multiKeyTransfers'
import { MultiKeyTRXHelper as helper } from '@nk/blockchain/chain/tron/MultiKeyTRXHelper'
import { Raw, Transaction, type ValueOf } from '@nk/blockchain/chain/tron/protobuf'
import { tokenInfos } from '@nk/blockchain/chain/tron/tokenInfos'
import { sendPayment } from '@nk/blockchain/payment/send'
import type { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import { hangingOn, hangingOnCoin } from '@nk/blockchain/wallet/holding'
import { walletHoldToken } from '@nk/blockchain/wallet/walletTools'
import { listen } from '../../dev/servers.ts'
import { readBroadcast } from '../../dev/tronServer/broadcast.ts'
import { coldDevice } from '../peers/coldDevice'
import { restart } from '../restart'
import { scan } from '../scan'
import { send } from '../send'
import { signAsPartner } from '../signAsPartner'
import { openPartners, PASSWORD } from './multisig'

vi.mock('antd-mobile', () => ({})) // its styles need a bundler
vi.stubGlobal('window', globalThis)

const { servers, wallets, network } = openPartners()
const tron = servers.Tron
const friend = 'TB8JBJdVX7FSU9WsGPyvQ1i6gGWAhut65r'
const USDT = tokenInfos.TRC20.USDT.ContractAddress!
const stranger = new Uint8Array(32).fill(9)

/** As the running app has it, also after a restart. */
const partner = (n: number) => RedEvave.walletWithID(wallets[n]!.WalletID) as HDWallet
const account = (n = 0) => partner(n).HoldingChainCoinMultiKeyTrx[0]!
const token = (n = 0) => partner(n).HoldingChainCoinMultiKeyTRC20[0]!
const keyOf = (n: number) => partner(n).HDNodeForCoin(partner(n).HoldingChainCoinTRX!, PASSWORD)!.privateKey
const received = async () => {
  const chain = await tron.chain()
  return [(await chain.account(friend)).balance, String(await chain.tokenBalance(friend, USDT))]
}

async function order(coin: MultiKeyCoin, amount: string, feeLimit?: string) {
  await tron.mine() // the chain counts the day from its latest block
  return (await coin.createMultiKeyNewTransaction(friend, amount, feeLimit))!
}
const requestOf = ({ FromAddress: from, ToAddress: to, Amount: amount, hashUnSignPairs }: MultiKeyTransfer) => {
  return { from, to, amount, hashUnSignPairs }
}
const signatureOf = (n: number, transfer: MultiKeyTransfer) =>
  partner(n).signMultiKeyTRXTxRaw(requestOf(transfer), PASSWORD)
/** Valid, and never the same twice. */
function anotherSignature(key: Uint8Array, { realHash }: MultiKeyTransfer): string {
  const options = { prehash: false, format: 'recovered', extraEntropy: true } as const
  const [recovery, ...rs] = secp256k1.sign(hexToBytes(realHash), key, options)
  return bytesToHex(Uint8Array.of(...rs, recovery!))
}

test('the index of an account follows from its partners, in any order, and from the threshold', () => {
  const [a, b] = [{ Address: 'TA' }, { Address: 'TB' }]
  expect(helper.addressIndexWithKeys([b, a], 2)).toBe('180347516')
  expect(helper.addressIndexWithKeys([a, b], 1)).not.toBe('180347516')
})

test('the creator activates the account with its own key, and the partners learn of it', async () => {
  const Keys = wallets.map((wallet, n) => ({ Address: wallet.HoldingChainCoinTRX!.Address!, Weight: n + 1 }))
  const AddressIndex = Number(helper.addressIndexWithKeys(Keys, 2))
  const Address = (await partner(0).addressOfWalletCoin(new MultiKeyTRX({ AddressIndex }), PASSWORD))!
  expect(Keys.map((key) => key.Address)).not.toContain(Address)
  for (const wallet of wallets) {
    RedEvave.WalletMgr.CurrentWallet = wallet
    const info = { Address, Keys, Threshold: 2, WalletID: wallet.WalletID }
    for (const coin of helper.createCoinWithInfo(info)) wallet.insertCoinToWallet(coin, true)
    expect(helper.createCoinWithInfo(info)).toEqual([])
  }
  await tron.pay(Address, { coin: '300', token: '80' })
  await tron.pay(Keys[0]!.Address, { coin: '1', token: '0' })
  await restart()
  await StoreMgr.readHistories()

  expect(await account(1).checkActivation()).toBe(false)
  // It must get TRX before it can be activated
  const told = () => [account(), token()].map(({ ShowAddress, addressCaveat }) => [ShowAddress, addressCaveat])
  expect(told()).toEqual([0, 1].map(() => [Address, 'inactive']))
  await expect(partner(1).signMultiKeyTRXUpdatePermissions(account(1), PASSWORD)).rejects.toThrow('Only the wallet')
  await expect(partner(0).signMultiKeyTRXUpdatePermissions(account(), 'wrong')).rejects.toThrow(
    _t('common.walletAccountPwIncorrect'),
  )

  const { hex } = await partner(0).signMultiKeyTRXUpdatePermissions(account(), PASSWORD)
  // A server takes it and passes it on to nobody
  network.meddle = (path, real) => (path.startsWith('/send') ? { code: 200, message: 'success', data: '' } : real())
  const activation = account().sendActivation(hex)
  await pause(1000)
  expect(account().isActivity).toBe(false)
  delete network.meddle
  await Promise.all([activation, account().sendActivation(hex)])
  await tron.mine()

  expect((await tron.chain()).permissionsOf(Address)).toMatchObject({
    owner: { threshold: 1, keys: [{ address: Address, weight: 1 }] },
    actives: [
      {
        id: 2,
        threshold: 2,
        operations: expect.stringMatching(/^7fff1fc0037e0{52}$/i),
        keys: Keys.map((key) => ({ address: key.Address, weight: 1 })),
      },
    ],
  })
  expect([account().isActivity, await account(1).checkActivation()]).toEqual([true, true])
  expect(told()).toEqual([0, 1].map(() => [Address, null]))

  // The update has used the account's bandwidth, not that of the wallet's own TRX
  const own = partner(0).HoldingChainCoinTRX!
  for (const coin of [own, account(), token()]) await coin.getBalance()
  expect([account().Balance.trx, token().Balance.defaultUnit]).toEqual(['200', '80'])
  expect(own.FreeNetRemaining).toBe(600)
  expect(token().getTxFeeParams().freeNetRemaining).toBe(600 - readBroadcast(hex).size)
})

test('no partner gets at other money of the creator by an address that he has chosen for the index', async () => {
  const own = partner(0).HoldingChainCoinTRX!.Address!
  const Keys = [own, 'TJ52LP9eqskXuZ9Paz8CCoKzTRx3TkpKKn', 'TZDYWTTWsJ1hTdpAUqtAH1PVptQh8JuJW2'].map((Address) => ({
    Address,
    Weight: 1,
  }))
  expect(helper.addressIndexWithKeys(Keys, 1)).toBe('0')
  RedEvave.WalletMgr.CurrentWallet = partner(0)
  const info = { Keys, Threshold: 1, WalletID: partner(0).WalletID }
  expect(helper.createCoinWithInfo({ ...info, Address: own, AddressIndex: '0' })).toEqual([])

  // Another index leads to the account that the wallet shares with its friends
  const { address: Address } = sharedTron(account())
  const { AddressIndex } = account()
  const again = new MultiKeyTRX({ ...info, Keys: JSON.stringify(Keys), Address, AddressIndex })
  await expect(partner(0).signMultiKeyTRXUpdatePermissions(again, PASSWORD)).rejects.toThrow('other partners')
})

test.each([
  ['TRX', account, 'TransactionMultiKeyTRXMgr', 0, ['1500000', '0']],
  ['USDT', token, 'TransactionMultiKeyTRC20Mgr', 20_000_000, ['1500000', '1500000']],
] as const)('two of three pay %s, with a restart while signatures are missing', async (_, coin, store, limit, sums) => {
  expect(await coin().createMultiKeyNewTransaction(friend.toLowerCase(), '1')).toBeNull()
  expect(await coin().createMultiKeyNewTransaction(friend, '-1')).toBeNull()
  // The phone's clock is an hour ahead
  vi.useFakeTimers({ toFake: ['Date'], shouldAdvanceTime: true, now: Date.now() + 3_600_000 })
  const made = await order(coin(), '1500000', '20')
  vi.useRealTimers()
  expect(made.Hash).toHaveLength(64)
  const SendFeedback = { OrderID: '7', Url: 'https://shop.example/paid?a=1' }
  const txInfo = { ToAddress: friend, SendFeedback }
  const form = new PaymentTRXPage({ token: coin(), txInfo } as never)
  Object.assign(form.state, { inputRemark: 'rent', inputAddress: friend })
  form['note'](made)
  await expect(partner(0).signMultiKeyTRXTxToSend(made, PASSWORD)).rejects.toThrow('multiKeyTrx tx is error')

  await restart()
  await StoreMgr.readHistories()
  const [waiting] = coin().UnTransactions as [MultiKeyTransfer]
  expect(waiting.addHashSignedPair(await signatureOf(2, waiting))).toMatchObject({ error: false })

  await restart()
  await StoreMgr.readHistories()
  const [transfer] = coin().UnTransactions as [MultiKeyTransfer]
  expect([transfer.Hash, transfer.isConstructTx(), transfer.isNeedSelfSign()]).toEqual([made.Hash, true, true])
  expect(transfer).toMatchObject({ note: 'rent', SendFeedback })
  transfer.SendFeedback = null
  await expect(transfer.constructTransaction()).rejects.toThrow('multiKeyTrx tx is error')
  await partner(0).signMultiKeyTRXTxToSend(transfer, PASSWORD)
  const { id, raw, signers, permissionId } = readBroadcast(transfer.RawTxData!)
  expect(signers).toEqual([2, 0].map((n) => partner(n).HoldingChainCoinTRX!.Address))
  expect([permissionId, raw.fee_limit]).toEqual([2, limit])
  expect(Number(transfer.FeeLimitString?.minimumUnit ?? 0), 'as the last look shows it').toBe(limit)
  expect(86_340_000 - (raw.expiration - Date.now()), 'since it was made').toBeLessThan(60_000)

  await send(transfer)
  await tron.mine()
  expect(await received()).toEqual(sums)
  expect(coin().UnTransactions).toEqual([])
  expect(StoreMgr[store].list()).toMatchObject([{ Hash: id, isUnFinish: false, isLocalSendTx: true }])
  await coin().getTransactionList()
  const paid = { ReceiptStatus: 1, isPoolTx: false, Amount: '1500000' }
  expect(coin().Transactions.filter(({ Hash }) => Hash === id)).toMatchObject([paid])
})

function hold(n: number, info: { Address: string; Keys: readonly PartnerKey[]; Threshold: number }) {
  RedEvave.WalletMgr.CurrentWallet = partner(n)
  const coins = helper.createCoinWithInfo({ ...info, WalletID: partner(n).WalletID })
  for (const coin of coins) partner(n).insertCoinToWallet(coin, true)
  onTestFinished(() => partner(n).removeCoinFromWallet(coins[0]!))
  return coins as Exclude<typeof coins, []>
}

test('three of three pay over QR codes: a phone answers, and a signing device', async () => {
  const device = coldDevice(3)
  const addresses = [...[0, 1].map((n) => partner(n).HoldingChainCoinTRX!.Address!), device.addresses.TRX]
  const Keys = addresses.map((Address) => ({ Address, Weight: 1 }))
  const AddressIndex = Number(helper.addressIndexWithKeys(Keys, 3))
  const Address = (await partner(0).addressOfWalletCoin(new MultiKeyTRX({ AddressIndex }), PASSWORD))!
  const [created, usdt] = hold(0, { Address, Keys, Threshold: 3 })
  await tron.pay(Address, { coin: '300', token: '80' })
  const activate = async (coin = created) =>
    coin.sendActivation((await partner(0).signMultiKeyTRXUpdatePermissions(created, PASSWORD)).hex)
  // The server refuses it and passes it on, then its answer gets lost. No further try pays again: neither while the server
  // lags behind, nor afterwards, nor from a coin that remembers nothing, as after a kill
  let permissions: Promise<unknown> | undefined
  let answer: unknown = { code: 1001, message: 'SERVER_BUSY', data: null }
  network.meddle = (path, real) => {
    if (path.startsWith('/account/permission')) return (permissions ??= real())
    return real().then((reply) => (path.startsWith('/send') ? answer : reply))
  }
  await expect(activate()).rejects.toThrow('SERVER_BUSY')
  await tron.mine()
  answer = new Response(null, { status: 504 })
  await expect(activate()).rejects.toThrow(_t('common.noAnswer'))
  const afterKill = new MultiKeyTRX({ Address, WalletID: partner(0).WalletID })
  await expect(activate(afterKill)).rejects.toThrow(_t('common.noAnswer'))
  delete network.meddle
  await activate()
  await tron.mine()
  await created.getBalance()
  expect([created.isActivity, created.Balance.trx]).toEqual([true, '200'])

  const shared = readShare(scan(csWalletQRCoder.encodeMultiSigShareRequest(3, created))!.data) as SharedTron
  expect(shared).toEqual({ address: Address, keys: Keys, threshold: 3, activeId: 2 })
  hold(1, { Address: shared.address, Keys: shared.keys, Threshold: shared.threshold })

  const [transfer, other] = [await order(usdt, '2000000'), await order(created, '3')]
  const pages = csWalletQRCoder.encodeMultiSigUnSignRequest(3, transfer)
  const { data } = scan(pages)!
  const signature = await partner(1).signMultiKeyTRXTxRaw(fieldsOf(data), PASSWORD)
  const fromPhone = scan(csWalletQRCoder.encodeMultiSigSignedRequest(3, signedAnswer(data, signature)))!
  expect(takeAnswer(other, fromPhone)).toBe(_t('MultiSigBTC.invalidData'))
  expect(takeAnswer(transfer, fromPhone)).toBeNull()
  expect(takeAnswer(transfer, scan(device.answerAsPartner(pages))!)).toBeNull()
  expect(takeAnswer(transfer, scan(device.answerAsPartner(pages))!)).toBe(_t('MultiSigBTC.signedAdd'))
  await partner(0).signMultiKeyTRXTxToSend(transfer, PASSWORD)
  await send(transfer)
  await tron.mine()
  expect(await (await tron.chain()).tokenBalance(Address, USDT)).toBe(78_000_000n)
})

test('an activation that was refused goes out once more as it was, and anew once its time is over by the chain’s clock', async () => {
  const Keys = [0, 1].map((n) => ({ Address: partner(n).HoldingChainCoinTRX!.Address!, Weight: 1 }))
  const AddressIndex = Number(helper.addressIndexWithKeys(Keys, 1))
  const Address = (await partner(0).addressOfWalletCoin(new MultiKeyTRX({ AddressIndex }), PASSWORD))!
  const [created] = hold(0, { Address, Keys, Threshold: 1 })
  const sent = vi.spyOn(created.RunInNetwork!.Network!, 'sendRawTx')
  onTestFinished(() => void vi.useRealTimers())
  const activate = async (clock: number) => {
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + clock }) // of the phone alone
    await created.sendActivation((await partner(0).signMultiKeyTRXUpdatePermissions(created, PASSWORD)).hex)
  }
  await tron.pay(Address, { coin: '50', token: '0' })
  for (const clock of [0, 86_400_000]) await expect(activate(clock)).rejects.toThrow('balance is not sufficient')
  await tron.pay(Address, { coin: '250', token: '0' })
  await (await tron.chain()).node.call('evm_increaseTime', 7200)
  await tron.mine()
  await activate(-172_800_000)
  expect(created.isActivity).toBe(true)
  const [first, second, last] = sent.mock.calls.map(([hex]) => hex)
  expect([second === first, last === first]).toEqual([true, false])
})

test('a share code must name an account that its keys can sign for, and that is none of them', () => {
  const sound = sharedTron(account())
  const key = sound.keys[0]!
  const faults: Partial<SharedTron>[] = [
    { address: key.Address },
    { address: 'nowhere' },
    { keys: [key, key] },
    { threshold: 4 },
    { threshold: 0 },
    { activeId: 3 },
  ]
  const verdicts = [{}, ...faults].map((fault) => {
    const { address, keys, threshold, activeId } = { ...sound, ...fault }
    return helper.isAccountOf(address, keys, threshold, activeId)
  })
  expect(verdicts).toEqual([true, ...faults.map(() => false)])
})

test('an account is added only with the partners and the threshold that the chain knows', async () => {
  const { address: Address, keys, threshold } = sharedTron(account())
  const own = partner(0).HoldingChainCoinTRX!.Address!
  const claim = (changes: object) => {
    const { Keys, ...info } = { Address, Keys: keys, Threshold: threshold, ...changes }
    return new MultiKeyTRX({ ...info, Keys: JSON.stringify(Keys), WalletID: partner(1).WalletID }).confirmPartners()
  }
  await claim({})
  await claim({ Keys: keys.toReversed() })
  const others = { Keys: [...keys.slice(1), { Address: friend, Weight: 1 }] }
  for (const lie of [{ Threshold: 3 }, { Keys: keys.slice(1) }, others])
    await expect(claim(lie), JSON.stringify(lie)).rejects.toThrow('Do not pay into it')
  await expect(claim({ Address: own })).rejects.toThrow('one key still pays')
  network.meddle = () => new Response(null, { status: 502 })
  await expect(claim({})).rejects.toThrow()
  delete network.meddle
})

test('an active account is not paid for anew because one of the servers knows no partners', async () => {
  const { address: Address, keys, threshold: Threshold } = sharedTron(account())
  const { url, close } = await listen({ '/ill': () => ({ code: 200, data: {} }) })
  const client = account().RunInNetwork!.Network as NorvikTRXNetwork
  const [goingOn] = client.requestUrl()
  onTestFinished(() => {
    client.ApiUrl = goingOn
    delete network.meddle
    close()
  })
  client.ApiUrl = [`${url}/ill`, goingOn!]
  network.meddle = (_, real) => pause(100).then(real)
  const anew = new MultiKeyTRX({ Address, Keys: JSON.stringify(keys), Threshold, WalletID: partner(0).WalletID })
  expect(await anew.checkActivation()).toBe(true)
})

test('each partner counts once, and the own signature is not added a second time', async () => {
  const transfer = await order(account(), '7')
  const other = await order(account(), '8')
  const answerTo = (signature: string) => transfer.addHashSignedPair(signature).msg
  const own = await signatureOf(0, transfer)

  const wrong = [
    anotherSignature(stranger, transfer),
    await signatureOf(1, other),
    own.slice(0, 128) + '02',
    own + '00',
  ]
  for (const signature of [...wrong, 'rubbish']) expect(answerTo(signature)).toBe(_t('MultiSigBTC.invalidData'))
  expect(answerTo(own)).toBeNull()
  for (const again of [own, anotherSignature(keyOf(0), transfer)])
    expect(answerTo(again)).toBe(_t('MultiSigBTC.signedAdd'))
  expect([transfer.isSelfSigned(), transfer.isConstructTx()]).toEqual([true, false])
  await expect(partner(0).signMultiKeyTRXTxToSend(transfer, PASSWORD)).rejects.toThrow('multiKeyTrx tx is error')

  expect(answerTo(await signatureOf(1, transfer))).toBeNull()
  expect([transfer.isConstructTx(), transfer.isNeedSelfSign()]).toEqual([true, false])
  expect(answerTo(await signatureOf(2, transfer))).toBeNull()
  await partner(0).signMultiKeyTRXTxToSend(transfer, PASSWORD)
  await send(transfer)
  account().removeCacheTx(other)
  expect(StoreMgr.TransactionMultiKeyTRXMgr.list({ isUnFinish: true })).toEqual([])
})

async function completed(amount: string) {
  const transfer = await order(account(), amount)
  await account().getTransactionList(true) // earlier ones have their block
  transfer.addHashSignedPair(await signatureOf(1, transfer))
  return partner(0)
    .signMultiKeyTRXTxToSend(transfer, PASSWORD)
    .then(() => transfer)
}
/** Orders, then payments that wait for their block. */
const lists = () => [
  account().UnTransactions.map(({ Amount }) => Amount),
  account().Transactions.flatMap(({ isWaiting, Amount }) => (isWaiting ? Amount : [])),
]
async function kill() {
  await restart()
  await StoreMgr.readHistories()
}
async function settle({ Hash, Amount }: MultiKeyTransfer) {
  await tron.mine()
  await account().getTransactionList()
  expect([lists(), account().transactionInSaveList({ Hash })]).toMatchObject([[[], []], { Amount, isUnFinish: false }])
}

test.each([
  ['taken', '9', (real) => real(), { error: false }],
  ['lost', '10', (real) => real().then(() => new Response(null, { status: 502 })), { isUncertain: true }],
  ['lost on its way', '11', () => new Response(null, { status: 502 }), { isUncertain: true }],
] satisfies [string, string, (real: () => Promise<unknown>) => unknown, object][])(
  'an order that was handed in is a payment, also after a restart: %s',
  async (_, amount, fault, reply) => {
    const transfer = await completed(amount)
    network.meddle = (path, real) => (path.startsWith('/send') ? fault(real) : real())
    expect(await sendPayment(transfer)).toMatchObject(reply)
    delete network.meddle
    await kill()
    expect(lists()).toEqual([[], [amount]])
    // In a node's words it has the first: that is no reason to pay anew
    expect(await sendPayment(account().transactionInSaveList(transfer)!)).toMatchObject({ error: false })
    await settle(transfer)
  },
)

test('so it is where the app ends before it leaves', async () => {
  const transfer = await completed('12')
  const broadcast = vi.spyOn(transfer, 'sendTransaction').mockImplementation(() => {})
  const cutOff = sendPayment(transfer)
  await vi.waitFor(() => expect(broadcast).toHaveBeenCalled())
  await kill()
  expect(lists()).toEqual([[], ['12']])
  broadcast.mock.lastCall![1]({ error: true, message: '', data: null, isUncertain: true })
  await cutOff // the next app knows nothing of it
  expect(await sendPayment(account().transactionInSaveList(transfer)!)).toMatchObject({ error: false })
  await settle(transfer)
})

test.each(['refused', 'not noted'])('where it was %s it is an order again, and can be sent later', async (fate) => {
  const transfer = await completed('14')
  const madeAt = transfer.Time
  await StoreMgr.flushed()
  const disk = vi.spyOn(IDBDatabase.prototype, 'transaction')
  if (fate === 'refused')
    network.meddle = (path, real) =>
      path.startsWith('/send') ? { code: 500, message: 'BANDWITH_ERROR', data: null } : real()
  else
    disk.mockImplementation(() => {
      throw new DOMException('Full', 'QuotaExceededError')
    })
  const reply = await sendPayment(transfer)
  expect([reply.error, !!reply.isUncertain, transfer.Time]).toEqual([true, false, madeAt])
  disk.mockRestore()
  delete network.meddle
  await kill()
  expect(lists()).toEqual([['14'], []])
  const [again] = account().UnTransactions
  await partner(0).signMultiKeyTRXTxToSend(again!, PASSWORD)
  await settle(await send(again!))
})

/** Taps the button that completes it. Gives what the user is asked. */
function confirm(Trans: MultiKeyTransfer): () => string | undefined {
  const [ask, before] = [vi.fn<typeof Alert>(), Alert]
  install({ Alert: ask })
  onTestFinished(() => install({ Alert: before }))
  const page = Object.assign(new requestMultiKeyTRXSignPage({ Trans }), {
    didMount: true,
    waitFor: <T>(asked: Promise<T>, { limit = 60_000 } = {}) =>
      Promise.race([asked, pause(limit).then(() => Promise.reject(new Error('time is up')))]),
  })
  void page.confirmButtonClicked()
  return () => ask.mock.calls[0]?.[1]
}

test('whoever pays the same anew after a lost answer is asked', async () => {
  const transfer = await order(account(), '13')
  transfer.addHashSignedPair(await signatureOf(1, transfer))
  await partner(0).signMultiKeyTRXTxToSend(transfer, PASSWORD)
  network.meddle = (path, real) => (path.startsWith('/send') ? new Response(null, { status: 502 }) : real())
  expect(await sendPayment(transfer)).toMatchObject({ error: true, isUncertain: true })
  delete network.meddle

  const next = await order(account(), '13')
  const questions = confirm(next)
  await vi.waitFor(() => expect(questions()).toContain('may still arrive'), 4000)

  await send(transfer)
  account().removeCacheTx(next)
})

/** The order of a bill that another partner has paid meanwhile. */
async function orderOfPaid(amount: string): Promise<MultiKeyTransfer> {
  await account().getTransactionList(true)
  const [bill, twin] = [await order(account(), amount), await order(account(1), amount)]
  twin.addHashSignedPair(await signatureOf(2, twin))
  await partner(1).signMultiKeyTRXTxToSend(twin, PASSWORD)
  await send(twin)
  await tron.mine()
  return bill
}

test('whoever completes a payment that another partner has made meanwhile is asked, though a server stands still', async () => {
  const bill = await orderOfPaid('21')
  const { url, close } = await listen({
    '/still': (path) => (path === '/transactionlist' ? { code: 200, data: [] } : new Response(null, { status: 502 })),
  })
  const client = account().RunInNetwork!.Network as NorvikTRXNetwork
  const [goingOn] = client.requestUrl()
  onTestFinished(() => {
    AppConfig.NorvikChainNetworkUpdateInterval = 0
    client.ApiUrl = goingOn
    delete network.meddle
    close()
  })
  client.ApiUrl = [`${url}/still`, goingOn!]
  network.meddle = (_, real) => pause(100).then(real)
  AppConfig.NorvikChainNetworkUpdateInterval = 10_000
  await account().getTransactionList(true) // as its page does
  const questions = confirm(bill)
  await vi.waitFor(() => expect(questions()).toContain('was already sent to this address'), 4000)
  account().removeCacheTx(bill)
})

test('nor does a slow line keep the question back, on which the balances come first', async () => {
  const bill = await orderOfPaid('20')
  onTestFinished(() => void delete network.meddle)
  network.meddle = (_, real) => pause(2000).then(real)
  for (const coin of [account(), token()]) void coin.getBalance()
  const questions = confirm(bill)
  await vi.waitFor(() => expect(questions()).toContain('was already sent to this address'), 15_000)
  account().removeCacheTx(bill)
})

/** The second one. */
function askPartner(transfer: MultiKeyTransfer): Promise<string> {
  const { data } = scan(csWalletQRCoder.encodeMultiSigUnSignRequest(3, transfer))!
  return signAsPartner(partner(1), data, PASSWORD)
}

test('whoever is asked to sign a bill that the others have paid hears of it: nobody else may tell', async () => {
  const [bill, oneMore] = [await orderOfPaid('25'), await order(account(), '26')]
  for (const transfer of [bill, oneMore]) {
    expect(await askPartner(transfer)).toContain('was already sent to this address')
    account().removeCacheTx(transfer)
  }
})

test('a token order that the account can’t pay any more is not completed: it would fail, and cost its energy', async () => {
  await tron.pay(account().Address!, { coin: '30', token: '10' })
  token().expectNewBalance()
  await token().getBalance()
  const made = [await order(token(), token()._BalanceCache, '20'), await order(token(), '1', '20')]
  for (const transfer of made) transfer.addHashSignedPair(await signatureOf(1, transfer))
  const [first, second] = made as [MultiKeyTransfer, MultiKeyTransfer]
  await partner(0).signMultiKeyTRXTxToSend(first, PASSWORD)
  await send(first)
  const complete = () => partner(0).signMultiKeyTRXTxToSend(second, PASSWORD)
  await expect(complete(), 'behind one that waits').rejects.toThrow(_t('paymentETHPage.notEnoughBalance'))
  await tron.mine()
  await expect(complete()).rejects.toThrow(_t('paymentETHPage.notEnoughBalance'))
  await tron.pay(account().Address!, { coin: '0', token: '10' })
  await complete()
  token().removeCacheTx(second)
})

type RawData = ValueOf<typeof Raw>
const changed = (request: ReturnType<typeof requestOf>, change: (raw: RawData) => Partial<RawData>) => {
  const raw = Raw.decode(hexToBytes(request.hashUnSignPairs))
  return { ...request, hashUnSignPairs: bytesToHex(Raw.encode({ ...raw, ...change(raw) })) }
}

test('a partner refuses bytes that say something else than the request', async () => {
  const [coins, tokens] = [requestOf(await order(account(), '5')), requestOf(await order(token(), '5'))]
  expect(helper.readRequest(partner(1), coins)).toMatchObject({ coin: account(1), to: friend, amount: '5' })
  expect(helper.readRequest(partner(1), tokens)).toMatchObject({ coin: token(1), feeLimit: '100000000' })

  const own = partner(1).HoldingChainCoinTRX!.Address!
  const client = account().RunInNetwork!.Network!
  const ofOwnMoney = (await helper.createMultiKeyTransaction(own, friend, '5', client)).unSignData
  const otherToken = await helper.createMultiKeyTRC20Transaction(own, tokens.from, friend, '5', 20, client)
  const lies = {
    'another amount': { ...coins, amount: '4' },
    'another amount of the token': { ...tokens, amount: '4' },
    'another receiver': { ...tokens, to: own },
    'another contract': { ...tokens, hashUnSignPairs: otherToken.unSignData },
    'the partner’s own money': { ...coins, hashUnSignPairs: ofOwnMoney },
    'the owner’s permission': changed(coins, ({ contract }) => ({
      contract: [{ ...contract[0]!, Permission_id: 0n }],
    })),
    'two contracts': changed(coins, ({ contract }) => ({ contract: [...contract, ...contract] })),
    'a memo': changed(coins, () => ({ data: 'ab' })),
    'a fee limit that burns the account': changed(tokens, () => ({ fee_limit: 10n ** 10n })),
    'a bare hash': { ...coins, hashUnSignPairs: 'ab'.repeat(32) },
  }
  for (const [lie, request] of Object.entries(lies))
    await expect(partner(1).signMultiKeyTRXTxRaw(request, PASSWORD), lie).rejects.toThrow('something else than it says')

  // Also where the partner's own address was passed off as a shared account
  const asShared = { ...coins, from: own, hashUnSignPairs: ofOwnMoney }
  const forged = new MultiKeyTRX({ Address: own, WalletID: partner(1).WalletID })
  partner(1).insertCoinToWallet(forged)
  await expect(partner(1).signMultiKeyTRXTxRaw(asShared, PASSWORD)).rejects.toThrow(_t('MultiKeyTRX.notHeld'))
  partner(1).removeCoinFromWallet(forged)
})

const isExpired = (Trans: MultiKeyTransfer) => new requestMultiKeyTRXSignPage({ Trans })['isExpired']

test('a phone whose clock is days ahead collects signatures for a new transfer, and not once its time has run out', async () => {
  onTestFinished(() => void vi.useRealTimers())
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 10 * 86_400_000 })
  const transfer = await order(account(), '12')
  expect(isExpired(transfer)).toBe(false)
  transfer.addHashSignedPair(await signatureOf(1, transfer))
  await partner(0).signMultiKeyTRXTxToSend(transfer, PASSWORD)
  await send(transfer)
  const later = await order(account(), '12')
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 86_400_000 })
  expect(isExpired(later)).toBe(true)
  account().removeCacheTx(later)
})

test('the server refuses a repeated signer, a stranger and an expired transfer, which all stay waiting', async () => {
  const transfer = await order(account(), '11')
  const { raw_data } = Transaction.decode(hexToBytes(transfer.rawTransaction!))
  const first = await signatureOf(1, transfer)
  for (const key of [keyOf(1), stranger]) {
    const signature = [first, anotherSignature(key, transfer)]
    transfer.RawTxData = bytesToHex(Transaction.encode({ raw_data, signature }))
    expect(await sendPayment(transfer)).toMatchObject({ error: true, data: _t('sendTxPage.sendFail_OtherKeys') })
  }

  transfer.addHashSignedPair(first)
  await partner(0).signMultiKeyTRXTxToSend(transfer, PASSWORD)
  await (await tron.chain()).node.call('evm_increaseTime', 86_400)
  await tron.mine()
  expect(await sendPayment(transfer)).toMatchObject({ error: true, data: _t('sendTxPage.sendFail_TooLate') })
  expect(account().UnTransactions).toContain(transfer)

  expect(helper.isExpirationTx(transfer.rawTransaction!)).toBe(false)
  const clock = vi.spyOn(Date, 'now').mockReturnValue(Number(raw_data.expiration) + 1)
  expect(helper.isExpirationTx(transfer.rawTransaction!)).toBe(true)
  clock.mockRestore()
})

test('whoever takes TRX or the wallet away hears of its shared accounts, and of what waits there', async () => {
  const wallet = partner(0)
  const trx = wallet.HoldingChainCoinTRX!
  const waiting = await order(account(), '3')
  for (const hanging of [hangingOnCoin(trx, wallet.HoldingChainCoin), hangingOn(wallet.HoldingChainCoin)]) {
    expect(hanging.get('account')).toEqual([account()])
    expect(hanging.get('signatures')).toContain(account())
  }
  account().removeCacheTx(waiting)
  // The account itself may go
  expect([...hangingOnCoin(account(), wallet.HoldingChainCoin).keys()]).not.toContain('account')
})

test('the account’s USDT never stands in for the wallet’s own, carries its name, and leaves with it', async () => {
  const wallet = partner(0)
  const { TRC20TOKEN, MultiKeyTRC20TOKEN } = BlockchainDef.COIN_NAME
  wallet.moveHoldingChainCoin(token(), wallet.HoldingChainCoin[0]!)
  const receipt = { BelongToChain: 'Tron', ContractAddress: USDT } as never
  expect(new QRPaymentManager().paymentTokenForReceiptCode(wallet, receipt)).toMatchObject({ Contract: 'TRC20' })
  expect(walletHoldToken(wallet, TRC20TOKEN!, { ContractAddress: USDT })).toMatchObject({ Contract: 'TRC20' })
  expect(walletHoldToken(wallet, MultiKeyTRC20TOKEN!, { ContractAddress: USDT })).toBe(token())

  expect(token().ShowSymbol).toBe('USDT (MultiKeyTRC20)')
  account().MultiRename = 'Club'
  expect([account().ShowSymbol, token().ShowSymbol]).toEqual(['Club', 'Club'])

  const { WalletID } = wallet
  wallet.removeCoinFromWallet(account())
  expect([token(), token(1).Address]).toEqual([undefined, account(1).Address])
  const kinds = ['CoinMultiKeyTRX', 'CoinMultiKeyTRC20', 'TransactionMultiKeyTRX', 'TransactionMultiKeyTRC20'] as const
  await vi.waitFor(() => {
    for (const kind of kinds) expect(StoreMgr[`${kind}Mgr`].list({ WalletID }), kind).toEqual([])
  })
})

test('the TRX coin signs a hash as a TRON message', async () => {
  const coin = partner(0).HoldingChainCoinTRX!
  const signature = await partner(0).signMessageHashForToken(coin, 'ab'.repeat(32), PASSWORD)
  const v = Number.parseInt(signature.slice(128), 16)
  expect([31, 32]).toContain(v)
  const plain = `0x${signature.slice(0, 128)}${(v - 4).toString(16)}`
  expect(Trx.verifyMessageV2(new Uint8Array(32).fill(0xab), plain)).toBe(coin.Address)
})
