import { readdirSync, readFileSync } from 'node:fs'
import { bytesToHex, hexToBytes } from '@noble/hashes/utils.js'
import { HDKey } from '@scure/bip32'
import { Transaction as BitcoinTransaction } from '@scure/btc-signer'
import { createElement, type ReactElement, type ReactNode } from 'react'
import { renderToStaticMarkup } from 'react-dom/server'
import {
  decodeFunctionData,
  encodeFunctionData,
  erc20Abi,
  formatEther,
  formatUnits,
  type Hex,
  maxUint256,
  parseEther,
  parseGwei,
  parseTransaction,
  serializeTransaction,
  toHex,
} from 'viem'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { PaymentOrderPage } from '@app/base/pages/dcExchange/PaymentOrderPage'
import { claimOrder } from '@app/base/pages/exchange/claimOrder'
import { T2TDExchangeWithClaimListPage } from '@app/base/pages/exchange/T2TDExchangeWithClaimListPage'
import { ConfirmMultisigPage } from '@app/base/pages/multisigDAduriToken/ConfirmMultisigPage'
import { CollectDAduriMultisigTxSignPage } from '@app/base/pages/multisigDAduriToken/paymentSignPages'
import { RequestMultiSigBTCSignPage } from '@app/base/pages/multisigKeys/requestPages'
import { PaymentETHPage } from '@app/base/pages/payment/PaymentETHPage'
import type { SendTransactionPage } from '@app/base/pages/payment/SendTransactionPage'
import { PrintTokenPage } from '@app/base/pages/stableToken/forms'
import { signAndSendAction } from '@app/base/pages/stableToken/v2/execute'
import { PaymentURETHPage } from '@app/base/pages/ur/PaymentURETHPage'
import { EthTxPopView } from '@app/base/pages/webPages/panels/EthTxPopView'
import { pages, type RouteName } from '@app/base/routes'
import { BasePage } from '@app/base/ui/BasePage'
import { callLines } from '@app/base/ui/Address'
import { formatFee, shortAddress } from '@app/base/ui/figures'
import { UIMgr } from '@app/base/ui/navigation/navigation'
import { OfflineWalletModule, type URRequest } from '@coldwallet/ur/offlineWallet'
import { type AlertButton, AppConfig, BlockchainDef, install, RedEvave } from '@core/globals'
import { ActionFeedback } from '@function_module/apeStake/pages/ActionFeedback'
import type { StakeToken } from '@function_module/apeStake/StakeReader'
import { decodeServerCodeString, type PaymentOrder } from '@function_module/dcExchange/codec'
import { paymentRows } from '@function_module/dcExchange/paymentRows'
import { T2TDexExchangeTag } from '@function_module/exchange'
import type { ExchangePair } from '@function_module/exchange/pairs'
import { dataOf } from '@function_module/exchange/ServiceClient'
import { signExchangePayment } from '@function_module/exchange/signExchangePayment'
import { BitcoinUtil } from '@nk/blockchain/chain/bitcoin/BitcoinUtil'
import type { TransactionMultiSigBTC } from '@nk/blockchain/chain/bitcoin/coin/TransactionMultiSigBTC'
import { MultiSigBTCHelper } from '@nk/blockchain/chain/bitcoin/MultiSigBTCHelper'
import { tokenInfos } from '@nk/blockchain/chain/ethereum/tokenInfos'
import type { NorvikStableToken } from '@nk/blockchain/chain/evm/stableToken'
import type { NorvikStableTokenV2 } from '@nk/blockchain/chain/evm/stableTokenV2/token'
import { createCoinWithInfo } from '@nk/blockchain/chain/supportedCoins'
import { encodeWif } from '@nk/blockchain/chain/utxo/address'
import type { UtxoCoin } from '@nk/blockchain/chain/utxo/UtxoCoin'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import type { MultisigAccount } from '@nk/blockchain/multisig/multisigModule'
import { payWallets } from '@nk/blockchain/multisig/partners'
import { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import { furtherEvmServers } from '../../dev/evmServer/further.ts'
import { multisigEntries } from '../../dev/multisigEntries.ts'
import { listen } from '../../dev/servers.ts'
import { stakeFactories } from '../../dev/stakeFactories.ts'
import { signRequestParts } from '../../dev/urWallet.ts'
import { openExchange } from '../exchange'
import { Liar } from '../liar'
import { send } from '../send'
import { PASSWORD, WORDS } from '../wallet'
import { openWorld } from '../world'
import { BuildWithTokens, paths } from './furtherEvm'

/** What the buttons of the drawn pages do. */
const buttons = vi.hoisted((): (() => void)[] => [])
vi.mock('antd-mobile', () => ({
  Button: ({ onClick, children }: { onClick(): void; children: ReactNode }) => (buttons.push(onClick), children),
}))
vi.stubGlobal('window', globalThis)

class Build extends BuildWithTokens {
  override MultisigEthConfig = [multisigEntries.ETH]
  override ApeStakeConfig = stakeFactories

  constructor() {
    super(['Bitcoin', 'Ethereum', 'Ethereum_Test', 'Tron', 'DOVUruv'])
  }
  override get supportERC20TokenInfoList() {
    return [...super.supportERC20TokenInfoList, BlockchainDef.TOKEN_INFO.ERC20!.APE!]
  }
}

const shop: Hex = `0x${'5a'.repeat(20)}`
const thief: Hex = `0x${'7e'.repeat(20)}`
/** All that a thief needs, and its amount is 0 ETH. */
const takesAll = encodeFunctionData({ abi: erc20Abi, functionName: 'approve', args: [thief, maxUint256] })
const liar = new Liar()
const further = furtherEvmServers({ faucet: true })
const { servers, ...chains } = openExchange(afterAll)
const testChain = paths.Ethereum_Test
let url: string
let wallet: HDWallet

beforeAll(async () => {
  const listening = await listen({
    ...liar.before({ ...servers, [testChain]: further.servers[testChain]! }),
    '/site': async (_, { data = '' }) => {
      const client = await chains.ethereum.client()
      for (const { txRawData } of JSON.parse(data).data.tx)
        await client.sendRawTransaction({ serializedTransaction: txRawData })
      return { status: true }
    },
  })
  url = listening.url
  await openWorld({ url, config: new Build() })
  RedEvave.WalletMgr.WalletAccounts.length = 0
  await RedEvave._wakeupT2TDExchangeMgr()
  for (const str of [WORDS, 'zoo '.repeat(11) + 'wrong'])
    await RedEvave.WalletMgr.createHDWallet({
      Name: 'Mine',
      Mnemonic: { str, language: 'en' },
      Password: PASSWORD,
      PasswordType: 'Passphrase',
    })
  wallet = RedEvave.WalletMgr.WalletAccounts[0] as HDWallet
  const coins = wallet.HoldingChainCoin.filter(({ isGasToken }) => isGasToken)
  await Promise.all(coins.map((coin) => coin.getBalance()))
  return async () => {
    listening.close()
    await further.close()
  }
})

// What the user reads, and what is signed meanwhile

let looks: (string | Promise<string>)[]
let signed: Pick<BlockchainTransaction, 'RawTxData' | 'InputCrystals'>[]
function begin(): void {
  looks = []
  signed = []
  // As in a jam, or in the words of a liar
  liar.lie = ({ question, answer }) =>
    /gasprice/i.test(question) ? JSON.parse(JSON.stringify(answer).replace(/\d{8,}/, String(parseGwei('700')))) : answer
}
beforeEach(async () => {
  await chains.ethereum.mine()
  begin()
  AppConfig.NetworkUpdateInterval = AppConfig.NorvikChainNetworkUpdateInterval = 0
  install({
    Alert(title: string, message = '', answers: AlertButton[] = []) {
      looks.push(title, message)
      answers.at(-1)?.onPress?.()
    },
  })
  const [sign, signRequest] = [HDWallet.prototype.signTransaction, OfflineWalletModule.signTransaction]
  vi.spyOn(HDWallet.prototype, 'signTransaction').mockImplementation(async function (this: HDWallet, ...request) {
    const result = await sign.apply(this, request)
    signed.push(request[0])
    return result
  })
  vi.spyOn(OfflineWalletModule, 'signTransaction').mockImplementation(async (...request) => {
    signed.push({ RawTxData: bytesToHex(request[2].tx!) })
    return signRequest(...request)
  })
  vi.spyOn(UIMgr, 'pushScene').mockImplementation((name, params) => void looks.push(draw(name, Object(params))))
  return () => vi.restoreAllMocks()
})

/** A page that nobody has opened, whose questions are all answered with yes. */
function phone<Page extends BasePage>(page: Page): Page {
  return Object.assign(page, {
    didMount: true,
    refreshPage() {},
    lookSoon() {},
    runInCurrentScene: (run: () => void) => run(),
    async passwordPrompt(_: string, message = '') {
      looks.push(message)
      return PASSWORD
    },
    setState(change: unknown, done?: () => void) {
      page.state = { ...page.state, ...(typeof change === 'function' ? change(page.state, page.props) : change) }
      done?.()
    },
  })
}
/** The page that shows what has been signed. */
async function draw(name: RouteName, params: { Transaction?: BlockchainTransaction }): Promise<string> {
  if (!params.Transaction || !(name in pages)) return ''
  const Page = (await pages[name as 'sendTransaction']()) as typeof SendTransactionPage
  const page = phone(new Page(params))
  page.state = { WillSendTransaction: params.Transaction }
  return renderToStaticMarkup(page.renderPage())
}

/** What the user must have read of a signed transaction, in its own words. */
function factsOf({ RawTxData, InputCrystals }: (typeof signed)[number], isOwnCall: boolean): string[] {
  const raw = RawTxData!.replace(/^0x/, '')
  if (InputCrystals) {
    const payment = BitcoinTransaction.fromRaw(hexToBytes(raw), { allowUnknownInputs: true })
    const outputs = Array.from({ length: payment.outputsLength }, (_, n) => payment.getOutput(n).amount!)
    const spent = BigInt(InputCrystals.length) * COIN
    return [outputs[0]!, spent - outputs.reduce((sum, amount) => sum + amount)].map((sat) => formatUnits(sat, 8))
  }
  const { to, value = 0n, data = '0x', gas = 0n, ...price } = parseTransaction(`0x${raw}`)
  const facts = [formatFee(formatEther(gas * (price.gasPrice ?? price.maxFeePerGas ?? 0n)))]
  if (isOwnCall) return facts
  if (value > 0n) facts.push(to!, formatEther(value))
  if (data === takesAll) facts.push(`may then take all ${shortAddress(to!)}`, thief)
  if (!data.startsWith('0xa9059cbb')) return data === '0x' ? facts : [...facts, ...callLines(data)]
  const [receiver, amount] = decodeFunctionData({ abi: erc20Abi, data }).args as [Hex, bigint]
  return [...facts, formatUnits(amount, 6), receiver]
}

// The ways

/** What the faucet gives an address, in satoshis. */
const COIN = 100_000_000n - 546n
const eth = () => wallet.HoldingChainCoinETH!
function exchangerOf(pair: ExchangePair) {
  const offered = RedEvave.AppT2TDExchangeMgr!.AllExchanger.filter((one) => one.ExchangeTag === T2TDexExchangeTag[pair])
  return offered.find(({ asDefault }) => asDefault) ?? offered[0]!
}

/** Calls that the phone makes up itself: their pages name them, and the cost is all that somebody else can change. */
const ownCalls: Record<string, () => Promise<unknown>> = {
  async 'function_module/apeStake/StakeTask.ts'() {
    await RedEvave.loadAPEStakeMgr()
    const token = wallet.HoldingChainCoin.find(({ Symbol }) => Symbol === 'APE') as StakeToken
    const staker = RedEvave.APEStakeMgr!.stakerForAPEToken(token)
    await staker.updateStakeBalance(token)
    const feedback = new ActionFeedback(phone(new BasePage({})), token)
    await new Promise<void>((resolve) =>
      staker.registerAccount(PASSWORD, (...report) => {
        feedback.onActionStateChangeUniversal(...report)
        if (/Success$|^Error$/.test(report[0])) resolve()
      }),
    )
  },

  async '@nk/blockchain/multisig/creator.ts'() {
    const Partners = [eth().Address!, shop].map((Address) => ({ Address }))
    const page = phone(new ConfirmMultisigPage({ accountConfig: { PayToken: eth(), Partners, Threshold: 2 } }))
    page.state.tag = 'Club'
    await page.onConfirmButtonClicked()
  },

  async 'app/base/pages/multisigDAduriToken/SignatureCollectionPage.tsx'() {
    const partners = payWallets('Ethereum')
    const Partners = partners.map(({ PayToken }) => ({ Address: PayToken.Address! }))
    const creator = RedEvave.Blockchain.multisigModuleOfChain('Ethereum')!.accountCreator(eth())!
    let account!: MultisigAccount
    await creator.createAccount({ Name: 'Team', Threshold: 2, Partners }, PASSWORD, (...[, made]) => {
      if (typeof made === 'object') account = made
    })
    await chains.ethereum.mine()
    expect(await account.updateConfirmedState()).toBe(true)
    await chains.ethereum.pay(account.Address)
    const nonce = await account.updateNonce()
    const payment = account.ShowToken!.createNewTransaction(shop, '1000', 0, 0, null, nonce, true)!
    const txOrder = await account.placeOrder(payment)
    for (const { PayWallet, PayToken } of partners)
      txOrder.recordPartnerSign(await txOrder.signOrderWithWallet(PayWallet, PayToken, PASSWORD))
    begin()
    await phone(new CollectDAduriMultisigTxSignPage({ txOrder }))._sendOrderWithWallet(partners[0]!)
  },

  async 'app/base/pages/exchange/claimOrder.ts'() {
    const exchanger = exchangerOf('OKU_to_Erc20OKU')
    await exchanger.updateExchangeRate()
    const coin = exchanger.paymentTokenInWallet(wallet) as UtxoCoin
    await coin.getBalance()
    const target = { address: exchanger.LockAddress[0]!, value: '100000000' }
    const transaction = await coin.createNewTransaction([target], 2)
    const order = await signExchangePayment({ exchanger, wallet, transaction }, PASSWORD)
    await dataOf((done) => order.sendOrder(done))
    await send(transaction)
    await Promise.all([chains.oku.mine(), chains.ethereum.mine()])
    const [claimable] = await RedEvave.AppT2TDExchangeMgr!.getAllUnfinishedClaimOrderList(wallet)
    begin()
    await claimOrder(phone(new BasePage({})), claimable!, wallet, () => {})
  },

  async 'app/base/pages/stableToken/BaseActionSignPage.tsx'() {
    const info = { ...tokenInfos.ETHST.eSGD, WalletID: wallet.WalletID, Address: eth().Address }
    const token = createCoinWithInfo(info) as NorvikStableToken
    wallet.insertCoinToWallet(token)
    await token.getBalance()
    expect(await token.checkLayers()).toBe(true)
    const form = phone(new PrintTokenPage({ token, actionType: 'PrintTokenAdmin_PrintToken' }))
    form.state = { ...form.state, inputAddress: shop, inputAmount: '12' }
    await form['goOn']()
  },

  async 'app/base/pages/stableToken/v2/execute.ts'() {
    const token = wallet.HoldingChainCoin.find(({ Version }) => Version === 2) as NorvikStableTokenV2
    await token.getBalance()
    await token.SupplyAdmin.checkAdminRoleData()
    const action = token.SupplyAdmin.printTokenAction(shop, '5000000')!
    action.ActionTx = await action.createActionTx()!.updatePreSendInfos()
    await signAndSendAction(phone(new BasePage({})), wallet, action)
    const read = (await Promise.all(looks)).join('\n').toLowerCase()
    for (const fact of ['amount to print: 5 ', shop]) expect(read).toContain(fact)
  },
}

const payments: Record<string, () => Promise<unknown>> = {
  async 'app/base/pages/payment/signing.tsx'() {
    const form = phone(new PaymentETHPage({ token: eth() }))
    const call = {
      moreOptionSwitchOn: true,
      selectGasPrice: '3',
      selectGasLimit: '90000',
      customContractData: takesAll,
    }
    form.state = { ...form.state, inputAddress: shop, inputAmount: '0.1234', ...call }
    await form['goOn']()
  },

  async 'function_module/exchange/signExchangePayment.ts'() {
    const page = phone(new T2TDExchangeWithClaimListPage({}))
    const form = page['form']
    form.CurrentWallet = wallet
    form.setCurrentExchange(exchangerOf('USDTErc20_to_OKU'))
    await page._updateData()
    form.type('payment', '10.75')
    await page.onExchangeButtonClicked()
  },

  /** A site names the fee and the call. */
  async 'app/base/pages/dcExchange/PaymentOrderPage.tsx'() {
    const fee = { gasPrice: String(parseGwei('2000')), gasLimit: 30_000 }
    const tx = [{ index: 0, chain: 'ETH', to: shop, val: String(parseEther('0.2345')), inputData: takesAll, ...fee }]
    const order = JSON.stringify({ act: 'tx', data: { orderID: 'o', cbUrl: `${url}/site`, tx } })
    const paymentData = decodeServerCodeString(order) as PaymentOrder
    const page = phone(new PaymentOrderPage({ paymentWallet: wallet, paymentData }))
    page.state = { rows: await paymentRows(wallet, paymentData.Txs) }
    looks.push(renderToStaticMarkup(page.renderPage()))
    await page['sign']()
  },

  /** A page names the fee and the call. */
  async 'app/base/pages/webPages/panels/TxPanel.tsx'() {
    const ContractData = takesAll.slice(2) // sites may leave out the 0x
    const fee = { GasPrice: toHex(parseGwei('3000')), GasLimit: '100000' }
    const txInfo = { Token: eth(), ToAddress: shop, Amount: String(parseEther('0.3456')), ContractData, ...fee }
    const panel = { currentWallet: wallet, asker: { host: 'site.example', title: '' }, changedAt: null, txInfo }
    const page = phone(new BasePage({}))
    const { type: Provider } = page.render() as ReactElement
    const actions = { callback() {}, onNeedPopViewOut() {}, isOpen: () => true }
    const drawn = createElement(EthTxPopView, { ...panel, ...actions })
    looks.push(renderToStaticMarkup(createElement(Provider, { value: page }, drawn)))
    buttons.at(-1)!()
  },

  /** The code of another wallet names all. */
  async 'app/base/pages/ur/PaymentURETHPage.tsx'() {
    const fee = { gas: 21_000n, maxFeePerGas: parseGwei('4000'), maxPriorityFeePerGas: 1n }
    const unsigned = serializeTransaction({ chainId: 1, to: shop, value: parseEther('0.4567'), data: takesAll, ...fee })
    const [code] = await signRequestParts(eth().Address!, unsigned)
    const txInfo: URRequest = (await OfflineWalletModule.decoderScanData(code!)).data!
    const page = phone(new PaymentURETHPage({ token: eth(), wallet, txInfo }))
    page['change']({ inputAmount: page['toWholeCoins'](txInfo.Amount!) })
    page.setInputAddress(txInfo.ToAddress)
    looks.push(renderToStaticMarkup(page.renderPage()))
    page.onNextButtonClicked()
  },

  async 'app/base/pages/multisigKeys/requestPages.tsx'() {
    const partner = HDKey.fromMasterSeed(new Uint8Array(32).fill(1))
    const own = wallet.HDNodeForCoin(wallet.HoldingChainCoinBTC!, PASSWORD)!
    const PublicKeys = [own, partner].map(({ publicKey }) => ({ publicKey: bytesToHex(publicKey!), tag: 'partner' }))
    const keys = PublicKeys.map(({ publicKey }) => publicKey).toSorted()
    const Address = BitcoinUtil.multisigAddressFromPubs(keys, 2)!
    const RedeemScript = bytesToHex(BitcoinUtil.redeemScriptFromPubs(keys, 2)!)
    const info = { Address, WalletID: wallet.WalletID, Tag: 'ops', RedeemScript, PublicKeys }
    const coin = MultiSigBTCHelper.createCoinWithInfo(info)!
    wallet.insertCoinToWallet(coin, true)
    await coin.getBalance()
    const target = { address: '1BvBMSEYstWetqTFn5Au4m4GFg7xJaNVN2', value: 31_234 }
    const Trans = (await coin.createNewTransaction([target], 9)) as TransactionMultiSigBTC
    Trans.hashSignedPairs.push(
      MultiSigBTCHelper.signInputHash(encodeWif(partner.privateKey!, 0x80), Trans.hashUnSignPairs),
    )
    await phone(new RequestMultiSigBTCSignPage({ Trans })).confirmButtonClicked()
  },
}

test.each([
  ...Object.entries(payments).map((way) => [...way, false] as const),
  ...Object.entries(ownCalls).map((way) => [...way, true] as const),
])('%s signs what the user has read, however high the fee', async (_, go, isOwnCall) => {
  await go()
  await vi.waitFor(() => expect(signed, looks.map(String).join('\n')).toHaveLength(1), 30_000)
  await vi.waitFor(async () => {
    const read = (await Promise.all(looks)).join('\n').toLowerCase()
    for (const fact of factsOf(signed[0]!, isOwnCall)) expect(read).toContain(fact.toLowerCase())
  }, 5000)
})

test('every place that signs a transaction is among them', () => {
  const src = new URL('../../src/', import.meta.url)
  const files = readdirSync(src, { recursive: true, encoding: 'utf8' }).filter((file) =>
    /(?<!\.test)\.tsx?$/.test(file),
  )
  const signs = /\.signTransaction\(|(?<!\.|async )\bsignWithPassword\(/
  const found = files.filter((file) => signs.test(readFileSync(new URL(file, src), 'utf8')))
  expect(found.toSorted()).toEqual(Object.keys({ ...payments, ...ownCalls }).toSorted())
})
