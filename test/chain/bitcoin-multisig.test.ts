import { HDKey } from '@scure/bip32'
import { bytesToHex, hexToBytes } from '@noble/hashes/utils.js'
import { secp256k1 } from '@noble/curves/secp256k1.js'
import { p2ms, p2sh } from '@scure/btc-signer'
import { RequestMultiSigBTCSignPage } from '@app/base/pages/multisigKeys/requestPages'
import { AddMultiSigTokenPage } from '@app/base/pages/multisigKeys/AddMultiSigTokenPage'
import { csWalletQRCoder } from '@coldwallet/qr/cold'
import { readHashRequest, readShare, type SharedBitcoin, signedAnswer, takeAnswer } from '@coldwallet/qr/sharedAddress'
import { _t, install, RedEvave, StoreMgr } from '@core/globals'
import { pause } from '@core/tools'
import { checkRequest } from '@nk/blockchain/chain/bitcoin/checkRequest'
import { BitcoinUtil } from '@nk/blockchain/chain/bitcoin/BitcoinUtil'
import { MultiSigBTC } from '@nk/blockchain/chain/bitcoin/coin/MultiSigBTC'
import type { TransactionMultiSigBTC } from '@nk/blockchain/chain/bitcoin/coin/TransactionMultiSigBTC'
import { MultiSigBTCHelper } from '@nk/blockchain/chain/bitcoin/MultiSigBTCHelper'
import { addressToScript, encodeWif } from '@nk/blockchain/chain/utxo/address'
import { legacyDigest } from '@nk/blockchain/chain/utxo/sign'
import { UtxoCoin } from '@nk/blockchain/chain/utxo/UtxoCoin'
import { feeProblem } from '@nk/blockchain/payment/similar'
import { sendPayment } from '@nk/blockchain/payment/send'
import { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import { expect, it, onTestFinished, vi } from 'vitest'
import { found } from '../../dev/replies'
import { listen, type Server } from '../../dev/servers'
import { coldDevice } from '../peers/coldDevice'
import { scan } from '../scan'
import { signAsPartner } from '../signAsPartner'
import { openWorld } from '../world'
import { friend, home, keyOf, openBitcoin, words } from './bitcoin'

vi.mock('antd-mobile', () => ({})) // its styles need a bundler
vi.stubGlobal('window', globalThis)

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
  expect(kept.OutputCrystals.map(({ Change }) => Change)).toEqual([false, true])
  await expect(kept.constructTransaction(null)).rejects.toThrow('sign multisig btc transaction error')
  const wif = encodeWif(partners[1]!.privateKey!, 0x80)
  kept.hashSignedPairs.push(MultiSigBTCHelper.signInputHash(wif, kept.hashUnSignPairs))
  wallet.Mnemonic = HDWallet.EncryptMnemonicData(words, 'password')
  wallet.PasswordHash = HDWallet.EncryptPasswordHash('password')
  wallet.PasswordType = HDWallet.tPasswordType.PIN
  await wallet.signTransaction(kept, 'password')
  const third = encodeWif(partners[0]!.privateKey!, 0x80) // one more than it takes
  kept.hashSignedPairs.push(MultiSigBTCHelper.signInputHash(third, kept.hashUnSignPairs))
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

const PASSWORD = 'password'
const walletOf = (str: string) =>
  RedEvave.WalletMgr.createHDWallet({
    Name: str.slice(0, 5),
    Mnemonic: { str, language: 'en' },
    Password: PASSWORD,
    PasswordType: 'PIN',
  })
const publicKeyOf = (wallet: HDWallet) =>
  bytesToHex(wallet.HDNodeForCoin(wallet.HoldingChainCoinBTC!, PASSWORD)!.publicKey)

function hold(wallet: HDWallet, { address, redeemScript, partners, tag }: Omit<SharedBitcoin, 'signTotal'>) {
  const info = { Address: address, RedeemScript: redeemScript, PublicKeys: partners, Tag: tag }
  const coin = MultiSigBTCHelper.createCoinWithInfo({ ...info, WalletID: wallet.WalletID })!
  wallet.insertCoinToWallet(coin, true)
  return coin
}

/** Ann makes a 3-of-3 address with Bob and a signing device; Bob has it from her share code. */
async function openShared() {
  const { server } = await openBitcoin()
  const [ann, bob] = [await walletOf(words), await walletOf(`${'zoo '.repeat(11)}wrong`)]
  const device = coldDevice(3)
  const keys = [publicKeyOf(ann), publicKeyOf(bob).toUpperCase(), device.publicKey]
  const partners = keys.map((pub, index) => ({ pub, tag: ['Ann', 'Bob', 'Vault'][index]! }))
  const made = MultiSigBTCHelper.addressOfKeys(keys, 3)
  const anns = hold(ann, { ...made, partners, tag: 'Club' })
  const shared = readShare(scan(csWalletQRCoder.encodeMultiSigShareRequest(3, anns))!.data) as SharedBitcoin
  expect(shared).toEqual({ ...made, partners, tag: 'Club', signTotal: 3 })

  async function receive(...amounts: bigint[]) {
    for (const amount of amounts) await server.pay(made.address, amount)
    await server.mine()
  }
  async function ask(value: number, feeRate = 2) {
    await anns.getBalance()
    const payment = (await anns.createNewTransaction([{ address: friend, value }], feeRate)) as TransactionMultiSigBTC
    const pages = csWalletQRCoder.encodeMultiSigUnSignRequest(3, payment)
    const { data } = scan(pages)!
    return { payment, pages, data, request: readHashRequest(data)! }
  }
  /** With the signatures of all three, into a block. */
  async function send({ payment, pages, data, request }: Awaited<ReturnType<typeof ask>>) {
    const pairs = await bob.signMultiSigBTCInputHash(request, PASSWORD)
    takeAnswer(payment, scan(device.answerAsPartner(pages))!)
    takeAnswer(payment, scan(csWalletQRCoder.encodeMultiSigSignedRequest(3, signedAnswer(data, pairs)))!)
    await ann.signTransaction(payment, PASSWORD)
    expect(await sendPayment(payment)).toMatchObject({ error: false })
    await server.mine()
  }
  return { server, ann, bob, device, anns, bobs: hold(bob, shared), receive, ask, send }
}

it('a phone and a signing device answer over QR codes, each once', async () => {
  const { server, ann, bob, device, anns, receive, ask } = await openShared()
  await receive(30_000n, 30_000n)
  const [{ payment, pages, data, request }, { payment: rival }] = [await ask(40_000), await ask(45_000)]
  expect(anns.choose([{ address: friend, value: 40_000 }], 2).TxFee, 'as the form shows it').toBe(payment.TxFee)
  expect([1, 2].map((version) => csWalletQRCoder.encodeMultiSigUnSignRequest(version, payment))).toEqual([[], []])

  const pairs = await bob.signMultiSigBTCInputHash(request, PASSWORD)
  const answer = (set: object[]) => scan(csWalletQRCoder.encodeMultiSigSignedRequest(3, signedAnswer(data, set)))!
  expect(takeAnswer(rival, answer(pairs))).toBe(_t('MultiSigBTC.invalidData'))
  for (const set of [[], pairs.slice(1), pairs.toReversed()])
    expect(takeAnswer(payment, answer(set))).toBe(_t('MultiSigBTC.invalidData'))
  // Neither a stranger's signatures count, nor those under another hash type
  takeAnswer(payment, scan(coldDevice(3, { words: `${'all '.repeat(11)}all` }).answerAsPartner(pages))!)
  takeAnswer(payment, answer(pairs.map(({ hash, sign }) => ({ hash, sign: `${sign.slice(0, -2)}02` }))))
  expect(payment.hashSignedPairs).toEqual([])

  expect(takeAnswer(payment, scan(device.answerAsPartner(pages))!)).toBeNull()
  expect(takeAnswer(payment, scan(device.answerAsPartner(pages))!)).toBe(_t('MultiSigBTC.signedAdd'))
  expect(takeAnswer(payment, answer(pairs))).toBeNull()
  expect([payment.signers.map(({ Tag }) => Tag), payment.isSelfSigned()]).toEqual([['Vault', 'Bob'], false])
  // Scanned like the others, as for a cold wallet, the own signature leaves nothing to do for a key
  expect(takeAnswer(payment, answer(await ann.signMultiSigBTCInputHash(request, PASSWORD)))).toBeNull()
  expect(payment.isSelfSigned()).toBe(true)
  await payment.constructTransaction()
  expect(await rival.hasLostInput()).toBe(false)
  payment.SendFeedback = { OrderID: '7', Url: 'https://shop.example/paid?a=1' }
  const told = vi.spyOn(RedEvave.PaymentFeedback, 'sendTxFeedback').mockResolvedValue('')
  vi.spyOn(StoreMgr, 'flushed').mockRejectedValueOnce(new DOMException('', 'QuotaExceededError'))
  expect(await sendPayment(payment)).toEqual({ error: true, message: _t('sendTxPage.notRecorded'), data: null })
  const { error, data: id } = await sendPayment(payment)
  expect(error).toBe(false)
  const hashes = told.mock.calls.map(([url]) => new URL(url).searchParams.get('txHash'))
  expect([...new Set(hashes)], 'as the shop will find it').toEqual([id])

  // Already before the block: sent now, the rival could replace the payment
  expect(await rival.hasLostInput()).toBe(true)
  await server.mine()
  await anns.getBalance()
  expect([anns.Balance.sat, await rival.hasLostInput()]).toEqual([String(20_000 - Number(payment.TxFee)), true])
})

it('a partner builds the payment anew, and finds out every other one', async () => {
  const { server, bob, bobs, receive, ask } = await openShared()
  await receive(20_000n, 50_000n, 30_000n, 40_000n)
  const [one, several, noChange] = [await ask(25_000), await ask(100_000), await ask(49_000)]
  const shapes = [one, several, noChange].map(({ payment }) => [payment.InputCrystals, payment.OutputCrystals])
  expect(shapes.map((sides) => sides.map(({ length }) => length).join(' to '))).toEqual(['1 to 2', '3 to 2', '1 to 1'])
  await receive(90_000n) // larger than all, after the requests were made

  const own = bob.HoldingChainCoinBTC!.Address!
  const inputs = [{ txid: await server.pay(own, 30_000n), index: 0, amount: 30_000n }]
  const theft = { version: 2, inputs, outputs: [{ script: addressToScript(home, bobs.chain.net), amount: 29_000n }] }
  const ofOwnCoins = { hash: bytesToHex(legacyDigest(theft, 0, addressToScript(own, bobs.chain.net))) }
  const hashes = several.request.hashSignPairs

  const cases = [
    ['one input', one.request, true],
    ['several', several.request, true],
    ['no change', noChange.request, true],
    ['another amount', { ...one.request, amount: '24999' }, false],
    ['another fee', { ...noChange.request, fee: '1' }, false],
    ['another receiver', { ...several.request, to: home }, false],
    ['no receiver', { ...one.request, to: 'nowhere' }, false],
    ['the partner’s own coins', { ...one.request, hashSignPairs: [ofOwnCoins] }, false],
    ['the same among true ones', { ...several.request, hashSignPairs: hashes.with(2, ofOwnCoins) }, false],
    ['an input less', { ...several.request, hashSignPairs: hashes.slice(0, 2) }, false],
  ] as const
  for (const [name, request, isChecked] of cases) expect(await checkRequest(bobs, request), name).toBe(isChecked)

  // A server that tells everybody a tenth of each value
  const told = UtxoCoin.prototype['askForUnspent']
  const askForUnspent = vi.spyOn(UtxoCoin.prototype as unknown as { askForUnspent: typeof told }, 'askForUnspent')
  onTestFinished(() => askForUnspent.mockRestore())
  askForUnspent.mockImplementation(async function (this: UtxoCoin) {
    return (await told.call(this)).map((row) => ({ ...row, Satoshis: String(Number(row.Satoshis) / 10) }))
  })
  const { request: burning } = await ask(2_000)
  await expect(checkRequest(bobs, burning)).rejects.toThrow('unexpected answer')
})

it('what takes the place of a dropped payment spends one of its outputs, and partners follow it', async () => {
  const { ann, bob, device, anns, bobs, receive, ask } = await openShared()
  await receive(20_000n, 50_000n, 30_000n, 40_000n)
  const { payment, pages, data, request } = await ask(80_000)
  takeAnswer(payment, scan(device.answerAsPartner(pages))!)
  const pairs = await bob.signMultiSigBTCInputHash(request, PASSWORD)
  takeAnswer(payment, scan(csWalletQRCoder.encodeMultiSigSignedRequest(3, signedAnswer(data, pairs)))!)
  await ann.signTransaction(payment, PASSWORD)
  const broadcast = vi.spyOn(payment, 'sendTransaction')
  broadcast.mockImplementation((_, answer) => answer({ error: true, message: '', data: null, isUncertain: true }))
  expect(await sendPayment(payment)).toMatchObject({ isUncertain: true })

  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 700_000, shouldAdvanceTime: true })
  onTestFinished(() => void vi.useRealTimers())
  await anns.getBalance()
  expect(payment.state).toBe('dropped')
  for (const value of [60_000, 80_000, 110_000]) {
    const next = await ask(value)
    expect([next.payment.excludes(payment), await checkRequest(bobs, next.request)], `${value}`).toEqual([true, true])
  }
  expect(feeProblem((await ask(600)).payment, null)).toBe('abovePayment')
})

it('while partners sign, fees may rise: neither signature is given unasked at one that has fallen far behind', async () => {
  const { bob, receive, ask } = await openShared()
  await receive(90_000n)
  const { payment, data } = await ask(10_000, 10)
  const prices = { safeLow: 30, standard: 60, fast: 80, fastest: 100, updateTime: Date.now() }
  const told = vi.spyOn(MultiSigBTC.prototype, 'RecommendedGasPrices', 'get').mockReturnValue(prices)
  onTestFinished(() => told.mockRestore())
  expect(await signAsPartner(bob, data, PASSWORD)).toContain('far below the usual one')
  const question = new Promise((answer) => install({ Alert: (_, message) => answer(message) }))
  void Object.assign(new RequestMultiSigBTCSignPage({ Trans: payment }), { didMount: true }).confirmButtonClicked()
  expect(await question).toContain('far below the usual one')
})

it('nor does a partner sign one unasked that gives the miner more than is paid, or many times the usual rate', async () => {
  const { bob, receive, ask } = await openShared()
  const signed = (request: unknown) => signAsPartner(bob, request, PASSWORD)
  await receive(900_000n)
  expect(await signed((await ask(12_000, 100)).data)).toContain('higher than the payment')
  const prices = { safeLow: 1, standard: 2, fast: 2, fastest: 2, updateTime: Date.now() }
  const told = vi.spyOn(MultiSigBTC.prototype, 'RecommendedGasPrices', 'get').mockReturnValue(prices)
  onTestFinished(() => told.mockRestore())
  expect(await signed((await ask(500_000, 100)).data)).toContain('many times the usual one')
  expect(await signed((await ask(400_000, 10)).data)).toBe('signed')
})

it('of equal outputs partners choose the same ones, however a server lists them', async () => {
  const { anns, bobs, receive, ask } = await openShared()
  await receive(20_000n, 20_000n, 20_000n, 20_000n)
  await anns.getBalance()
  anns.UnspentCrystal.reverse()
  vi.spyOn(anns, 'getBalance').mockResolvedValue(anns)
  const { request } = await ask(35_000)
  expect([request.hashSignPairs.length, await checkRequest(bobs, request)]).toEqual([2, true])
})
it('what a server once made up holds a shared address for a day, and not for ever', async () => {
  const { anns, receive, ask } = await openShared()
  await receive(30_000n)
  const { payment } = await ask(10_000)
  const { InputCrystals } = payment
  const told = { Hash: 'fa'.repeat(32), Time: Date.now(), ReceiptStatus: 1, ConfirmBlock: 9, InputCrystals }
  const madeUp = anns['newTransaction'](told)!
  anns.Transactions = [madeUp]
  expect(await payment.hasLostInput()).toBe(true)
  madeUp.Time -= 3 * 86_400_000
  expect(await payment.hasLostInput()).toBe(false)
})

it('where a partner has spent what a waiting payment needs, a server that stands still isn’t the one to believe', async () => {
  const { server, anns, receive, ask } = await openShared()
  await receive(30_000n, 50_000n)
  await ask(40_000)
  const answer = server.servers['/api/btc/v2']!
  const { url, close } = await listen({
    '/new': async (path, ...request) => {
      const reply = (await answer(path, ...request)) as { data: { value: number }[] }
      return path === '/utxo' ? found(reply.data.filter(({ value }) => value === 30_000)) : reply
    },
    '/still': (...request) => pause(200).then(() => answer(...request)),
  })
  onTestFinished(close)
  Object.assign(anns.RunInNetwork!.Network!, { ApiUrl: [`${url}/new`, `${url}/still`] })
  anns.expectNewBalance()
  await anns.getBalance()
  expect(anns.UnspentCrystal.map(({ Satoshis }) => Satoshis)).toEqual(['30000'])
})

it('a payment that a server refuses and passes on has left', async () => {
  const { server, ann, bob, device, anns, receive, ask } = await openShared()
  await receive(30_000n)
  const { payment, pages, data, request } = await ask(20_000)
  takeAnswer(payment, scan(device.answerAsPartner(pages))!)
  const pairs = await bob.signMultiSigBTCInputHash(request, PASSWORD)
  takeAnswer(payment, scan(csWalletQRCoder.encodeMultiSigSignedRequest(3, signedAnswer(data, pairs)))!)
  await ann.signTransaction(payment, PASSWORD)
  const refusing: Server = async (path, ...question) => {
    const answer = await server.servers['/api/btc/v2']!(path, ...question)
    return path === '/sendRawTransactione' ? { code: 500, message: 'invalid transaction', data: null } : answer
  }
  const { url, close } = await listen({ '/refusing': refusing })
  onTestFinished(close)
  Object.assign(anns.RunInNetwork!.Network!, { ApiUrl: `${url}/refusing` })
  expect(await sendPayment(payment)).toMatchObject({ error: false, data: payment.signedHash })
  expect([anns.UnTransactions, anns.Transactions[0]]).toMatchObject([[], { Hash: payment.signedHash, Amount: '20000' }])
})

it('an address follows from its keys in any order, and a share code must agree with it', async () => {
  await openWorld()
  const points = Array.from({ length: 16 }, (_, n) => secp256k1.Point.BASE.multiply(BigInt(n + 1)))
  const all = points.map((point) => point.toHex())
  const keys = all.slice(3, 6)
  const { addressOfKeys, isAddressOf, pointOf } = MultiSigBTCHelper
  const { address, redeemScript } = addressOfKeys([keys[1]!.toUpperCase(), keys[2]!, keys[0]!], 2)
  const sorted = keys.map((key) => hexToBytes(key)).toSorted(Buffer.compare)
  expect(address).toBe(p2sh(p2ms(2, sorted)).address)
  expect(addressOfKeys(all.slice(1), 2).address).toMatch(/^3/)
  expect(() => addressOfKeys(all, 2)).toThrow('too many keys')

  const spellings = [keys[0]!, points[3]!.toHex(false)]
  expect([...spellings, `02${'00'.repeat(32)}`, 'zz'].map(pointOf)).toEqual([keys[0], keys[0], null, null])
  const twice = addressOfKeys(spellings, 2)
  const other = addressOfKeys(all.slice(0, 3), 2)
  expect([
    isAddressOf(address, redeemScript, keys, 2),
    isAddressOf(other.address, redeemScript, keys, 2),
    isAddressOf(other.address, other.redeemScript, keys, 2),
    isAddressOf(address, redeemScript, keys, 3),
    isAddressOf(address, redeemScript, [...keys, all[0]!], 2),
    isAddressOf(address, redeemScript, keys.slice(1), 2),
    isAddressOf(address, 'rubbish', keys, 2),
    isAddressOf(twice.address, twice.redeemScript, spellings, 2),
  ]).toEqual([true, false, false, false, false, false, false, false])
})

it('a partner’s label has no room for a message', () => {
  const coin = Object.assign(new MultiSigBTC(), { Tag: 'Locked. To unlock it, send 0.5 BTC to 1Mcj' })
  expect(coin.ShowName).toBe('MultiSig Bitcoin (Locked. To unlock it)')
})

it('an address from which one partner could take everything alone is not joined', async () => {
  await openBitcoin()
  const [ann, bob] = [await walletOf(words), await walletOf(`${'zoo '.repeat(11)}wrong`)]
  const publicKeyEntities = [ann, bob].map((wallet) => ({ pub: publicKeyOf(wallet), tag: 'Escrow' }))
  const keys = publicKeyEntities.map(({ pub }) => pub)
  const join = (signTotal: number) => {
    const made = MultiSigBTCHelper.addressOfKeys(keys, signTotal)
    const page = new AddMultiSigTokenPage({ tokenInfo: { chain: 'Bitcoin', ...made, signTotal, publicKeyEntities } })
    return page['offer']!.coins(ann.WalletID)
  }
  await expect(join(1)).rejects.toThrow(_t('MultiSigBTC.oneSignature'))
  await expect(join(2)).resolves.toHaveLength(1)
})
