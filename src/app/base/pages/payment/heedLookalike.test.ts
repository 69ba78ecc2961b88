/*
 * Drives heedLookalike with made-up histories and checks whether a payment goes on or raises a
 * question first. The histories lie in coins of one shared wallet that beforeAll sets up; tests
 * replace them before they pay, and what one leaves behind the next one finds, so their order
 * matters. Since the mocked Alert presses the refusing button, a result of false means that a
 * question was put. The later tests click through the pages for external wallets, admins and
 * partners, to show that these ask as well.
 */
import { getAddress } from 'viem'
import { beforeAll, expect, test, vi } from 'vitest'
import { type AlertButton, AppSetting, BlockchainDef, install, RedEvave, StoreMgr } from '@core/globals'
import { BitcoinBTC } from '@nk/blockchain/chain/bitcoin/coin/BitcoinBTC'
import { OmniToken } from '@nk/blockchain/chain/bitcoin/coin/OmniToken'
import { TransactionOmni } from '@nk/blockchain/chain/bitcoin/coin/TransactionOmni'
import { coinFromStore, createCoinWithInfo, kindNameOfCoin } from '@nk/blockchain/chain/supportedCoins'
import { TransactionETH } from '@nk/blockchain/chain/ethereum/index'
import type { NorvikDAduriToken } from '@nk/blockchain/chain/evm/token'
import { TransactionBTC } from '@nk/blockchain/chain/utxo/TransactionBTC'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import type { MultisigAccount } from '@nk/blockchain/multisig/multisigModule'
import { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import { OBWallet } from '@nk/blockchain/wallet/WatchedWallet'
import { OfflineWalletModule } from '@coldwallet/ur/offlineWallet'
import { openStores } from '@store/storeMgr'
import { filled } from '../../../../../test/filled'
import { everyChain, openWorld } from '../../../../../test/world'
import { CoSignerPage } from '../multisigDAduriToken/CoSignerPage'
import { CreateMultisigDAduriTokenPage } from '../multisigDAduriToken/CreateMultisigDAduriTokenPage'
import { CreateMultiKeyTRXPage } from '../multisigKeys/tronPages'
import { ChangeAdminPage } from '../stableToken/forms'
import { SignDAduriMultisigAdminActionPage } from '../stableToken/v2/signPages'
import { PaymentURETHPage } from '../ur/PaymentURETHPage'
import { noteSignedReceiver } from '../ur/signedReceivers'
import { heedLookalike as heed } from './heedLookalike'
import { PaymentETHPage } from './PaymentETHPage'

vi.mock('antd-mobile', () => ({})) // its styles need a bundler
vi.mock('../../ui/kitSetup', () => ({}))

const own = '0x4e5b2e1dc63f6b91cb6cd759936495434c7e972f'
/**
 * Shares 5afe at the front and c0de at the end with the thief's; only the 32 digits between them
 * differ.
 */
const friend = `0x5afe${'11'.repeat(16)}c0de`
const thief = `0x5afe${'99'.repeat(16)}c0de`
/**
 * Presses the first button, the refusing one, at once, so that an unexpected question ends in
 * false and not in a test that hangs. The mockClear calls below forget the questions but keep this
 * answer.
 */
const ask = vi.fn((_title: string, _question?: string, [no]: AlertButton[] = []) => no?.onPress?.())
/**
 * Takes the place of a page's waitFor, without a busy text or a limit: the work comes back as it
 * is.
 */
const waitFor = <T>(work: Promise<T>) => work
const heedLookalike = (payment: BlockchainTransaction) => heed({ waitFor }, payment)
let eth: NorvikDAduriToken
let usdt: NorvikDAduriToken
let matic: NorvikDAduriToken
/** Of a contract that the build doesn't know: it may be a thief's own. */
let found: NorvikDAduriToken

beforeAll(async () => {
  const { wallet } = await openWorld({ config: everyChain() })
  install({ Alert: ask })
  // Puts each coin into the same wallet at the same address, so that the histories of eth, usdt,
  // matic and found all belong to one user.
  const hold = (info: object) => {
    const coin = createCoinWithInfo({ ...info, WalletID: wallet.WalletID, Address: own, Balance: '9000000' })!
    wallet.insertCoinToWallet(coin)
    return coin as BlockChainCoin as NorvikDAduriToken
  }
  eth = hold({ Name: BlockchainDef.COIN_NAME.ETH })
  matic = hold({ Name: BlockchainDef.COIN_NAME.MATIC })
  usdt = hold(BlockchainDef.TOKEN_INFO.ERC20!.USDT!)
  const [Contract, ContractAddress] = ['ERC20', `0x${'be'.repeat(20)}`]
  found = hold({ Contract, ContractAddress, Name: 'Pebble', Symbol: 'PBL', Decimal: 0 })
})

test('an address that only looks like one that was paid is not paid without a question', async () => {
  const pay = (to: string) => heedLookalike(usdt.createNewTransaction(to, '5', 1, 21_000)!)
  // What strangers can list: money from there, and nothing to there
  usdt.Transactions = [
    usdt.createNewTransaction(thief, '0')!,
    Object.assign(usdt.createNewTransaction(own, '1')!, { FromAddress: thief }),
  ]
  // Neither a payment of 0 to the thief nor money from him is enough to raise a question about the
  // friend's address.
  expect(await pay(friend)).toBe(true)
  eth.Transactions = [eth.createNewTransaction(friend, '7')!]
  // getAddress gives the checksum form in mixed case, while the history has the address in lower
  // case. Compared letter by letter, the friend's would pass for a lookalike of itself.
  expect(await pay(getAddress(friend))).toBe(true)
  expect(ask).not.toHaveBeenCalled()
  // A thief's may share fewer characters than lists show
  for (const alike of [thief, `0x5a77${'99'.repeat(16)}c0de`]) {
    // The second address has only 5a and c0de in common with the friend's, which is still enough
    // for a question. The pattern also fixes the order in the text: first the known address, then
    // the one about to be paid.
    expect(await pay(alike)).toBe(false)
    expect(ask.mock.lastCall?.[1]).toMatch(new RegExp(`${friend}.*${alike}`))
  }
  // Many people like the same ends, and YChain writes Ethereum's addresses in its own way
  const payee = { ToAddress: `0xych${'77'.repeat(18)}c0de` }
  usdt.Transactions.push(Object.assign(usdt.createNewTransaction(friend, '7')!, payee))
  for (const other of [`0x${'77'.repeat(18)}c0de`, `0x${'99'.repeat(18)}c0de`])
    expect(await pay(other), other).toBe(true)
})

/**
 * Time tells which payment came first, and isLocalSendTx those made here from those that only a
 * server reports.
 */
const paidEth = (to: string, Time: number, isLocalSendTx = true) =>
  Object.assign(eth.createNewTransaction(to, '7')!, { Time, isLocalSendTx })
const payEth = (to: string) => heedLookalike(eth.createNewTransaction(to, '5', 1, 21_000)!)

test('whoever has paid the lookalike once is warned of it, and not of the one that was paid first', async () => {
  ask.mockClear()
  usdt.Transactions = []
  // The friend's payment at 1 is the earliest, so his address counts as the right one, although
  // the thief's was paid at 2. Were the latest payment other than his own to decide, the friend
  // would be asked about too.
  eth.Transactions = [paidEth(friend, 3), paidEth(thief, 2), paidEth(friend, 1)]
  expect([await payEth(friend), await payEth(thief)]).toEqual([true, false])
  expect(ask).toHaveBeenCalledOnce()
})

test('nor can a server that lies make the thief’s address the right one by a payment that never was', async () => {
  usdt.Transactions = []
  for (const isMadeHere of [true, false]) {
    ask.mockClear()
    eth.Transactions = [paidEth(friend, 2, isMadeHere), paidEth(thief, 1, false)]
    // The thief's payment has the earlier Time but wasn't made here, so it can't settle which
    // address is right. Even a payment to the friend that was made here doesn't spare him the
    // question: both are asked about, in words that accuse neither.
    expect([await payEth(thief), await payEth(friend)]).toEqual([false, false])
    for (const [, question] of ask.mock.calls) expect(question).toMatch('One of them may be')
  }
})

test('nor is one of two alike that have both sent money, and may wait for a refund', async () => {
  ask.mockClear()
  const pay = (to: string) => heedLookalike(usdt.createNewTransaction(to, '5', 1, 21_000)!)
  const from = (FromAddress: string) => Object.assign(usdt.createNewTransaction(own, '1')!, { FromAddress })
  // Neither has been paid, and receipts don't tell which of the two is genuine. So each is asked
  // about, with the other one named first.
  usdt.Transactions = [from(thief), from(friend)]
  eth.Transactions = []
  expect([await pay(thief), await pay(friend)]).toEqual([false, false])
  expect(ask.mock.calls.map(([, question]) => question)).toEqual([
    expect.stringMatching(`${friend}.*${thief}`),
    expect.stringMatching(`${thief}.*${friend}`),
  ])
  // Nor where the thief has sent nothing, which costs him less
  usdt.Transactions = [usdt.createNewTransaction(thief, '0')!, from(friend)]
  // The payment of 0 earns the thief's address nothing, so the friend's, from which money came, is
  // the only one known.
  expect([await pay(thief), await pay(friend)]).toEqual([false, true])
  eth.Transactions = [eth.createNewTransaction(friend, '7')!]
  expect(await pay(friend)).toBe(true)
})

test('nor one that looks like who has got or sent a token that came by itself', async () => {
  ask.mockClear()
  usdt.Transactions = eth.Transactions = []
  const pay = (to: string) => heedLookalike(found.createNewTransaction(to, '5', 1, 21_000)!)
  const [payment, receipt] = [found.createNewTransaction(friend, '7')!, found.createNewTransaction(own, '7')!]
  const bait = Object.assign(found.createNewTransaction(own, '1')!, { FromAddress: thief })
  // With the histories of eth and usdt empty, only that of found can tell of the friend. A receipt
  // from him is enough to make the thief's address suspect, and so is the payment to him that
  // replaces it below.
  found.Transactions = [bait, Object.assign(receipt, { FromAddress: friend })]
  expect(await pay(thief)).toBe(false)
  found.Transactions = [bait, payment]
  expect([await pay(thief), await pay(friend)]).toEqual([false, true])
  // What its contract alone says of this wallet's payments would make the thief's address the right one
  found.Transactions = [Object.assign(found.createNewTransaction(thief, '7')!, { isLocalSendTx: false })]
  expect(await pay(friend)).toBe(true)
})

test('nor one that looks like who was paid by another wallet, from whose history it may come', async () => {
  ask.mockClear()
  usdt.Transactions = found.Transactions = eth.Transactions = []
  const other = new HDWallet({ UID: '0other', Name: 'Other' })
  const observed = new OBWallet({ UID: '0observed', Name: 'Savings' })
  const Address = `0x${'22'.repeat(20)}`
  // This wallet pays from an address of its own, so its history can reach the check only by way of
  // the lists of wallets and accounts.
  const coin = createCoinWithInfo({ Name: BlockchainDef.COIN_NAME.ETH, WalletID: other.WalletID, Address })!
  coin.Transactions = [new TransactionETH({ FromAddress: Address, ToAddress: friend, Amount: '7' })]
  const { WalletMgr } = RedEvave
  const pay = (to: string) => heedLookalike(eth.createNewTransaction(to, '5', 1, 21_000)!)
  for (const wallet of [other, observed]) {
    wallet.HoldingChainCoin = [coin]
    // The list is shared with the other tests, so each wallet is taken off again after its turn.
    // Left there, its payment to the friend would go on deciding later results.
    WalletMgr.WalletAccounts.push(wallet)
    expect([await pay(thief), await pay(friend)]).toEqual([false, true])
    WalletMgr.WalletAccounts.pop()
  }
  // Multisig accounts are kept in a list of their own, which has to be searched too. An ordinary
  // wallet will do as an entry here, as it holds the coin with the payment.
  WalletMgr.MultisigAccountMgr.MultisigAccounts = [other as object as MultisigAccount]
  expect([await pay(thief), await pay(friend)]).toEqual([false, true])
  WalletMgr.MultisigAccountMgr.MultisigAccounts = []
})

test('nor one that looks like another wallet of the phone, which itself is paid without a question', async () => {
  ask.mockClear()
  const savings = new HDWallet({ UID: '0savings', Name: 'Savings' })
  // The friend's address is now that of another wallet of the user's. That outweighs even a
  // payment to the thief in the history of eth.
  const coin = createCoinWithInfo({ Name: BlockchainDef.COIN_NAME.ETH, WalletID: savings.WalletID, Address: friend })!
  coin.Transactions = [new TransactionETH({ FromAddress: thief, ToAddress: friend, Amount: '1' })]
  savings.HoldingChainCoin = [coin]
  eth.Transactions = [paidEth(thief, 1)] // once it has happened
  RedEvave.WalletMgr.WalletAccounts.push(savings)
  expect([await payEth(thief), await payEth(friend)]).toEqual([false, true])
  RedEvave.WalletMgr.WalletAccounts.pop()
  // Whoever observes an address may have it from a thief's code
  ask.mockClear()
  // The reverse: here the thief's address is the one in a wallet. As that is merely observed, it
  // doesn't count as the user's own, and the payment to the friend decides.
  const observed = new OBWallet({ UID: '0observed', Name: 'Gift' })
  observed.HoldingChainCoin = [
    createCoinWithInfo({ Name: BlockchainDef.COIN_NAME.ETH, WalletID: '0observed', Address: thief })!,
  ]
  eth.Transactions = [paidEth(friend, 1)]
  RedEvave.WalletMgr.WalletAccounts.push(observed)
  expect([await payEth(thief), await payEth(friend)]).toEqual([false, true])
  RedEvave.WalletMgr.WalletAccounts.pop()
})

test('nor one that looks like who was paid on another chain', async () => {
  ask.mockClear()
  eth.Transactions = usdt.Transactions = found.Transactions = []
  const pay = (to: string) => heedLookalike(matic.createNewTransaction(to, '5', 1, 21_000)!)
  matic.Transactions = [Object.assign(matic.createNewTransaction(own, '1')!, { FromAddress: thief })]
  // So far no history has an address that the thief's resembles, so it is paid without a question.
  // Once eth has paid the friend, matic must ask, since the same address can be used on both
  // chains.
  expect(await pay(thief)).toBe(true)
  eth.Transactions = [eth.createNewTransaction(friend, '7')!]
  expect([await pay(thief), await pay(friend)]).toEqual([false, true])
  eth.Transactions = matic.Transactions = []
})

test('nor is one that looks like what was paid long ago, after a restart', async () => {
  ask.mockClear()
  usdt.Transactions = []
  const receipt = { FromAddress: thief, ToAddress: own, Amount: '1' }
  const payment = { FromAddress: own, ToAddress: friend, Amount: '7' }
  // The times fall from 1000 to 701: 299 receipts from the thief are newer than the single payment
  // to the friend. A check that saw only the newest rows would miss it and let the thief's address
  // pass.
  eth.Transactions = Array.from({ length: 300 }, (_, n) => {
    return new TransactionETH({
      ...(n < 299 ? receipt : payment),
      Hash: `0x${n}`,
      Time: 1000 - n,
      WalletID: eth.WalletID!,
    })
  })
  for (const one of eth.Transactions) one.saveToDataBase()
  eth.saveToDataBase()
  const again = coinFromStore(kindNameOfCoin(eth)!, eth.DBKey!) as NorvikDAduriToken
  // Takes the place of the wallet's whole list, so that no history still in memory can answer
  // instead of the saved one. From here on eth, usdt, matic and found are no longer in that list,
  // and the tests below start from this state.
  eth.BelongToWallet!.HoldingChainCoin = [again]
  expect(await heedLookalike(again.createNewTransaction(thief, '5', 1, 21_000)!)).toBe(false)
})

test.each([
  ['1Coffee111Paid', '1Coffee999Paid'],
  ['bc1qqy111wpqu', 'bc1pqy999999wpqu'], // of another kind, which has longer ones
])('nor is one that looks like %s, which Bitcoin’s server lists without its outputs', async (shop, fake) => {
  const home = '1Home'
  const btc = new BitcoinBTC({ Address: home })
  // Names its receiver in ToAddress alone, whereas payTo below names one in OutputCrystals alone.
  // The check has to understand both forms to compare them.
  btc.Transactions = [new TransactionBTC({ FromAddress: home, ToAddress: shop, Amount: '7', Coin: btc })]
  const payTo = (OwnerAddress: string) => {
    const OutputCrystals = JSON.stringify([{ OwnerAddress, Satoshis: '5' }])
    return heedLookalike(new TransactionBTC({ FromAddress: home, OutputCrystals, Coin: btc }))
  }
  expect(await payTo(shop)).toBe(true)
  // In the second case the fourth character, q or p, tells the kind of address, and the lengths
  // differ as well. What still matches is the qy after it and the wpqu at the end.
  expect(await payTo(fake)).toBe(false)
})

test('nor is the second one of a payment to several, once the user has agreed to the first', async () => {
  ask.mockClear()
  const btc = new BitcoinBTC({ Address: '1Home' })
  const paid = ['1Coffee111Paid', '1Market111Paid']
  btc.Transactions = paid.map(
    (ToAddress) => new TransactionBTC({ FromAddress: '1Home', ToAddress, Amount: '7', Coin: btc }),
  )
  const outputs = ['1Coffee999Paid', '1Market999Paid'].map((OwnerAddress) => ({ OwnerAddress, Satoshis: '5' }))
  const payment = new TransactionBTC({ FromAddress: '1Home', OutputCrystals: JSON.stringify(outputs), Coin: btc })
  // Agrees to the first question only; the next one meets the usual refusal. If the check stopped
  // after one yes, it would return true and the count would be 1.
  ask.mockImplementationOnce((_title, _question, [, yes] = []) => yes?.onPress?.())
  expect(await heedLookalike(payment)).toBe(false)
  expect(ask).toHaveBeenCalledTimes(2)
})

test('nor is any of the addresses whose coins a stranger has sent, where each looks like one of a friend’s', async () => {
  const btc = new BitcoinBTC({ Address: '1Home' })
  const from = (Time: number, ...owners: string[]) => {
    // All owners go into InputCrystals, while FromAddress names just the first. So 1Market999Paid
    // and 1Market111Paid can be found only by reading the inputs.
    const [InputCrystals, OutputCrystals] = [owners, ['1Home']].map((all) =>
      JSON.stringify(all.map((OwnerAddress) => ({ OwnerAddress, Satoshis: '600' }))),
    )
    return new TransactionBTC({
      FromAddress: owners[0],
      ToAddress: '1Home',
      InputCrystals,
      OutputCrystals,
      Time,
      Coin: btc,
    })
  }
  btc.Transactions = [from(2, '1Coffee999Paid', '1Market999Paid'), from(1, '1Coffee111Paid', '1Market111Paid')]
  for (const fake of ['1Coffee999Paid', '1Market999Paid'])
    expect(await heedLookalike(new TransactionBTC({ FromAddress: '1Home', ToAddress: fake, Coin: btc })), fake).toBe(
      false,
    )
})

test('nor one of two that have sent tokens on Bitcoin, whose amounts are told in another way', async () => {
  const [home, payer, fake] = ['1Home', '1Coffee111Paid', '1Coffee999Paid']
  const omni = new OmniToken({ ...BlockchainDef.TOKEN_INFO.OMNI!.USDT!, Address: home })
  // The amount stands in OmniTokenAmount. A check that read Amount alone would find none in these
  // receipts.
  const payment = (FromAddress: string, ToAddress: string) =>
    new TransactionOmni({ FromAddress, ToAddress, OmniTokenAmount: '7', Coin: omni })
  omni.Transactions = [payment(fake, home), payment(payer, home)]
  expect(await heedLookalike(payment(home, payer))).toBe(false)
})

test('nor does an external wallet get a signature for one', async () => {
  const wallet = eth.BelongToWallet!
  eth.Transactions = [eth.createNewTransaction(friend, '7')!]
  const sign = vi.fn()
  // Builds a new page for each request and forgets the questions so far, while sign stays the
  // same. Its single call after the friend's turn therefore also proves that neither request
  // before it got a signature.
  const next = (ToAddress: string, more = {}) => {
    ask.mockClear()
    const txInfo = { fromAddress: own, chainId: 1, ToAddress, Amount: '5', tx: new Uint8Array(1), ...more }
    const page = filled(new PaymentURETHPage({ token: eth, wallet, txInfo }), { inputAddress: ToAddress })
    Object.assign(page, { waitFor, _createAndSignTransaction: sign }).onNextButtonClicked()
  }
  next(thief)
  await vi.waitFor(() => expect(ask).toHaveBeenCalled())
  // The form shows the contract's address here, and the thief's stands only in Receiver, which has
  // to be asked about too.
  next(found.ContractAddress!, { Receiver: thief })
  await vi.waitFor(() => expect(ask).toHaveBeenCalled())
  next(friend)
  await vi.waitFor(() => expect(sign).toHaveBeenCalledOnce())
  expect(ask).not.toHaveBeenCalled()
  // What that wallet has paid before stands in no history here
  const [shop, fake] = ['11', '99'].map((digits) => `0xabcd${digits.repeat(16)}beef`)
  // Awaited, so that the shop's address is on record before the fake one is paid, which shares
  // abcd and beef with it.
  await noteSignedReceiver(shop!)
  next(fake!)
  await vi.waitFor(() => expect(ask.mock.lastCall?.[1]).toMatch(`Your history has the address ${shop}`))
  const exchange = vi.spyOn(RedEvave, 'AppT2TDExchangeMgr', 'get')
  // The friend's address went through without a question above. Now it is one at which the
  // exchange is paid, and heedExchange asks; it reads the manager anew at each call, so replacing
  // the getter is enough.
  exchange.mockReturnValue({ isPaidAt: (address: string) => address === friend } as never)
  next(friend)
  await vi.waitFor(() => expect(ask).toHaveBeenCalled())
  exchange.mockRestore()
})

test('an external wallet is asked about a dear fee, and pays no token to its own contract', async () => {
  const wallet = eth.BelongToWallet!
  // Empty histories keep questions about lookalikes out, so that those counted below are about the
  // fee.
  for (const coin of wallet.HoldingChainCoin) coin.Transactions = []
  const request = { fromAddress: own, chainId: 1, tx: new Uint8Array(1), Amount: '5', GasLimit: '21000' }
  const page = (token: NorvikDAduriToken, inputAmount: string, gwei: number, inputAddress = friend) => {
    // The nine zeros turn gwei into wei. With 21,000 gas, 30 gwei come to 0.00063 ETH, and 471,000
    // gwei to 9.891 ETH, far more than the 0.05 ETH paid with it.
    const price = { MaxFeePerGas: `${gwei}000000000`, TxContractType: 'TRANSFER' } as const
    const txInfo = { ...request, ...price, ToAddress: inputAddress }
    return filled(new PaymentURETHPage({ token, wallet, txInfo }), { inputAddress, inputAmount })
  }
  // With these prices mostPriceOf gives 250 gwei for Ethereum: five times fast is only 1.5, which
  // BUSY lifts to 250, still under the cap of 1000. The two prices tried below, 30 and 471,000,
  // lie well on either side.
  const prices = { safeLow: 0.1, standard: 0.2, fast: 0.3, fastest: 0.4, updateTime: 0 }
  vi.spyOn(RedEvave.RecommendedGasPricesHelper, 'lastHeard').mockReturnValue(prices)
  for (const [form, isDear] of [
    [page(eth, '0.25', 30), false],
    [page(eth, '0.05', 471_000), true],
    [page(usdt, '5', 30), false],
    [page(usdt, '5', 471_000), true],
  ] as const) {
    const sign = vi.fn()
    ask.mockClear()
    Object.assign(form, { waitFor, _createAndSignTransaction: sign }).onNextButtonClicked()
    // Waits for the expected call first, as the click goes on in the background; only then does
    // the absence of the other one mean anything. The dear payment of ETH is both above its amount
    // and far above the usual, yet it must raise one question, not two.
    await vi.waitFor(() => expect(isDear ? ask : sign).toHaveBeenCalledOnce())
    expect(isDear ? sign : ask).not.toHaveBeenCalled()
  }
  const { ContractAddress } = usdt
  expect([friend, ContractAddress!].map((to) => page(usdt, '5', 30, to).isInputsValid())).toEqual([true, false])
  // Nor one that no wallet here lists
  const toUnlisted = (ToAddress: string) => {
    const transfer = {
      ...request,
      ContractAddress: found.ContractAddress!,
      ToAddress,
      TxContractType: 'TRANSFER',
    } as const
    // The page gets the transfer as a call, with eth as its token, and found isn't in the wallet's
    // list by now. Still the contract of found must be refused as the receiver of its own token.
    const txInfo = OfflineWalletModule.asCall(transfer)
    return filled(new PaymentURETHPage({ token: eth, wallet, txInfo }), { inputAddress: txInfo.ToAddress })
  }
  expect([friend, found.ContractAddress!].map((to) => toUnlisted(to).isInputsValid())).toEqual([true, false])
})

test('nor do new tokens, or a role, whether an admin types it or a partner asks for it', async () => {
  eth.Transactions = [paidEth(friend, 1)]
  // These two empty calls replace what the pages go on to after the check, so reaching one means
  // that the address was let through.
  const goesOn = vi.spyOn(PaymentETHPage.prototype, 'onNextButtonClicked').mockReturnValue()
  const signs = vi.spyOn(CoSignerPage.prototype, 'onSignOrderButtonClicked').mockReturnValue()
  const type = (inputAddress: string) => {
    const page = filled(new ChangeAdminPage({ token: eth as never, actionType: 'ProxyAdmin_ChangeAdmin' }), {
      inputAddress,
    })
    Object.assign(page, { waitFor }).onNextButtonClicked()
  }
  const request = (ToAddress: string) => {
    const page = filled(new SignDAduriMultisigAdminActionPage({ requestInfo: null }), {
      match: { action: { BelongToToken: eth, ToAddress } } as never,
    })
    Object.assign(page, { waitFor }).onSignOrderButtonClicked(null as never)
  }
  for (const [give, taken] of [
    [type, goesOn],
    [request, signs],
  ] as const) {
    ask.mockClear()
    give(thief)
    await vi.waitFor(() => expect(ask).toHaveBeenCalledOnce())
    give(friend)
    await vi.waitFor(() => expect(taken).toHaveBeenCalledOnce())
    // Still one question after both turns: the friend's address raised none, and the single step
    // onward was his.
    expect(ask).toHaveBeenCalledOnce()
  }
})

test('nor does the owner of one become a partner', async () => {
  const [known, alike] = ['TUEZSdKsoDHQMeZwihtdoBiN46zxhGWYdH', 'TUE1111111111111111111111111111111WYdH']
  const payer = 'TJRabPrwbZy45sbavfcjinPJC18kjpRTv8'
  const trx = createCoinWithInfo({ Name: BlockchainDef.COIN_NAME.TRX, WalletID: eth.WalletID, Address: payer })!
  eth.BelongToWallet!.insertCoinToWallet(trx)
  eth.Transactions = [paidEth(friend, 1)]
  // Each kind of page needs a known payee in its own address format: the history of eth has the
  // friend for the contract's owners, and that of trx has this one for the keys on TRON.
  trx.Transactions = [trx.newTransaction({ FromAddress: payer, ToAddress: known, Amount: '7', Time: 1 })!]
  const ofContract = (Address: string) => {
    const page = new CreateMultisigDAduriTokenPage({ token: eth as never })
    return filled(page, { rows: [{ Address: own }, { Address }] as never })
  }
  const onTron = (key: string) => {
    const page = new CreateMultiKeyTRXPage({ pageParams: { coin: trx, wallet: eth.BelongToWallet!, address: own } })
    return filled(page, {
      rows: [
        { key: own, tag: '' },
        { key, tag: '' },
      ],
    })
  }
  for (const [create, thiefs, friends] of [
    [ofContract, thief, friend],
    [onTron, alike, known],
  ] as const) {
    ask.mockClear()
    // Serves as both pushPage and passwordPrompt, whichever the page turns to next. For two
    // addresses, one question and one call here mean that one was stopped and the other went on.
    const goesOn = vi.fn(async () => null)
    for (const address of [thiefs, friends])
      await Object.assign(create(address), {
        waitFor,
        pushPage: goesOn,
        passwordPrompt: goesOn,
      }).createAddressButtonClicked()
    expect([ask.mock.calls.length, goesOn.mock.calls.length]).toEqual([1, 1])
  }
})

test('nor once an update of the app has taken the payment to the other off the history', async () => {
  ask.mockClear()
  const { WalletID } = eth
  const oku = createCoinWithInfo({ Name: BlockchainDef.COIN_NAME.OKU, WalletID, Address: 'okusim1own' })!
  const [known, alike] = ['okusim1known0000', 'okusim1alike0000']
  const payment = { ToAddress: known, FromAddress: oku.Address, isLocalSendTx: true }
  const dust = { ToAddress: oku.Address, FromAddress: alike }
  // Only the last row, with n = 39 and Time 961, is the payment to the known address; the 39 newer
  // ones are receipts from the one that looks like it.
  oku.Transactions = Array.from({ length: 40 }, (_, n) => {
    const row = { Hash: `0c${n}`, Time: 1000 - n, Amount: '7', ReceiptStatus: 1, BlockNumber: 1, ConfirmBlock: 9 }
    return oku.newTransaction({ ...row, ...(n === 39 ? payment : dust) })!
  })
  for (const one of oku.Transactions) one.saveToDataBase()
  oku.saveToDataBase()
  // Makes the coin come back from the store with an empty list, as the next expectation confirms.
  // The check must know of the payment all the same, so it can't rely on the Transactions in
  // memory.
  AppSetting.setting.LastRunAppVersion = 'the one before'
  const updated = coinFromStore(kindNameOfCoin(oku)!, oku.DBKey!)!
  expect(updated.Transactions).toEqual([])
  const pay = (ToAddress: string) =>
    heedLookalike(updated.newTransaction({ FromAddress: oku.Address, ToAddress, Amount: '5' })!)
  expect([await pay(alike), await pay(known)]).toEqual([false, true])
  expect(ask.mock.calls.map(([, question]) => question)).toEqual([expect.stringMatching(`${known}.*${alike}`)])
})

test('nor does one get past a long history of another wallet that is still being read after a start', async () => {
  ask.mockClear()
  const paid = (n: number) => ({ Hash: `0x5${n}`, Time: 1000 - n, WalletID: usdt.WalletID, ReceiptStatus: 1 })
  usdt.Transactions = Array.from({ length: 500 }, (_, n) =>
    Object.assign(usdt.createNewTransaction(friend, '7')!, paid(n)),
  )
  for (const one of usdt.Transactions) one.saveToDataBase()
  usdt.saveToDataBase()
  // The new StoreMgr reads what has been stored, so the writes must have ended before it opens;
  // otherwise rows could be lacking.
  await StoreMgr.flushed()
  install({ StoreMgr: await openStores() })
  usdt.BelongToWallet!.HoldingChainCoin = [coinFromStore(kindNameOfCoin(usdt)!, usdt.DBKey!)!]
  // The payer has another address and is put into no wallet, so the friend is known only from the
  // saved rows of usdt. The test doesn't wait for those 500 to be read: heedLookalike has to, or
  // the thief's address would pass.
  const Coin = createCoinWithInfo({ Name: BlockchainDef.COIN_NAME.ETH, Address: `0x${'22'.repeat(20)}` })!
  const payment = new TransactionETH({ FromAddress: Coin.Address!, ToAddress: thief, Amount: '5', Coin })
  expect(await heedLookalike(payment)).toBe(false)
})

test('a chain whose file can’t be opened stops no payment of another one', async () => {
  // Taken before the spy replaces it, since the mock hands the other names on to the real open and
  // would call itself otherwise. Bound, because open needs indexedDB as its this.
  const open = indexedDB.open.bind(indexedDB)
  const opening = vi.spyOn(indexedDB, 'open').mockImplementation((name, version) => {
    if (name === 'polygonDB') throw new DOMException('Internal error', 'UnknownError')
    return open(name, version)
  })
  install({ StoreMgr: await openStores() })
  opening.mockRestore()
  const { WalletID } = eth
  const held = ['ETH', 'MATIC'] as const
  // MATIC is held beside ETH, so that the wallet also has a coin of the chain whose store failed
  // to open. That must neither throw nor raise a question when ETH is paid to the friend.
  eth.BelongToWallet!.HoldingChainCoin = held.map((name) =>
    createCoinWithInfo({ Name: BlockchainDef.COIN_NAME[name], WalletID, Address: own })!,
  )
  expect(await payEth(friend)).toBe(true)
})
