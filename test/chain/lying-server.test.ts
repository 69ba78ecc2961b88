import { type Address, erc20Abi, type Hex, keccak256, parseAbi, parseEther, serializeTransaction } from 'viem'
import { afterEach, beforeAll, describe, expect, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import { AppConfig as Build } from '@app/okuwallet/appConfig'
import { AppConfig, BlockchainDef, RedEvave } from '@core/globals'
import { pause, reasonOf, Tools } from '@core/tools'
import type { StakeToken } from '@function_module/apeStake/StakeReader'
import type { StakeReport } from '@function_module/apeStake/states'
import { tokenInfos } from '@nk/blockchain/chain/ethereum/tokenInfos'
import '@nk/blockchain/chain/evm/adminAction' // the admins' pages bring it
import type { NorvikStableToken } from '@nk/blockchain/chain/evm/stableToken'
import { SETTLED } from '@nk/blockchain/chain/evm/transaction'
import { registered } from '@nk/blockchain/chain/registry'
import { createCoinWithInfo } from '@nk/blockchain/chain/supportedCoins'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import { sendPayment } from '@nk/blockchain/payment/send'
import type { CreateMultisigAccountState } from '@nk/blockchain/multisig/creator'
import type { MultisigAccount } from '@nk/blockchain/multisig/multisigModule'
import { payWallets } from '@nk/blockchain/multisig/partners'
import { checkPayment, describePayment } from '@nk/blockchain/multisig/payment'
import { chainNetworkSet } from '@nk/blockchain/network/chainNetworkSet'
import { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import { evmServer } from '../../dev/evmServer/index.ts'
import { multisigEntries } from '../../dev/multisigEntries.ts'
import { listen } from '../../dev/servers.ts'
import { stakeFactories } from '../../dev/stakeFactories.ts'
import { tronServer } from '../../dev/tronServer/index.ts'
import { type Asked, Liar, liesAbout } from '../liar'
import { WORDS } from '../wallet'
import { openWorld } from '../world'
import { accountAt, everyLedger, paymentOf, walletOnAll } from './everyLedger'
import { openAccount } from './openAccount'

vi.stubGlobal('WebSocket', WebSocket)
const PASSWORD = 'correct horse'
const liar = new Liar()

/** Makes, signs and sends a payment. Where nothing is paid, `why` is what the user reads. */
async function attempt(make: () => Promise<BlockchainTransaction | null>) {
  let isSigned = false
  try {
    const payment = await make()
    if (!payment) return { isSigned, why: 'The form takes no such payment' }
    await (payment.BelongToWallet as HDWallet).signTransaction(payment, PASSWORD)
    isSigned = true
    const { error, message, data } = await sendPayment(payment)
    return { isSigned, why: error ? `${message} ${data ?? ''}` : '' }
  } catch (error) {
    return { isSigned, why: reasonOf(error) }
  }
}

/** What signs a chain's main coin. */
const wayOf = (chain: string) => {
  const record = registered.get(chain)!
  const [, Transaction] = Object.values(record.transactions!)[0]!
  const methods = ['constructTransaction', 'getRawTxInfo'].map((name) => Reflect.get(Transaction!.prototype, name))
  return [...methods, Reflect.get(record, 'signing')]
}

describe('a payment', () => {
  const AMOUNT = 30_000_000n
  const { servers, ledgers, commands, ...every } = everyLedger()
  liar.beforeCommands(commands['/xrp'])
  let wallet: HDWallet

  beforeAll(async () => {
    const { url, close } = await listen(liar.before(servers))
    wallet = await walletOnAll(url, PASSWORD)
    return async () => {
      close()
      await every.close()
    }
  })

  /** As the payment forms make it. */
  async function make(coin: BlockChainCoin, to: string): Promise<BlockchainTransaction | null> {
    const amount = String(AMOUNT)
    await Promise.all([coin.getBalance(), coin.GasToken?.getBalance()])
    if (BigInt(coin.Balance.minimumUnit) < AMOUNT) return null
    return paymentOf(coin, to, amount)
  }

  function coinOf(name: string): BlockChainCoin {
    const names: Readonly<Record<string, string | undefined>> = BlockchainDef.COIN_NAME
    return wallet.HoldingChainCoin.find((held) => (held.Contract ? held.Symbol === name : held.Name === names[name]))!
  }
  /** The others sign as Ethereum does. */
  const rows = Object.entries(ledgers).filter(([name]) => !['RUDA', 'YCoin', 'BSC', 'HT'].includes(name))

  test.each(rows)('of %s is the one on the screen, or none', async (name, ledger) => {
    const coin = coinOf(name)
    Object.assign(coin.RunInNetwork!.Network!, { RequestInterval: 0 })
    await openAccount(coin)
    const shop = await accountAt(coin, `${'all '.repeat(11)}all`)
    const thief = await accountAt(coin, `${'zoo '.repeat(11)}wrong`)

    async function pay() {
      if ((await ledger.balanceOf(coin.Address!)) < 2n * AMOUNT) await ledger.fund(coin.Address!)
      const before = await ledger.balanceOf(shop)
      const outcome = await attempt(() => make(coin, shop))
      liar.lie = null
      await ledger.mine()
      coin.cleanAllInfo()
      return { ...outcome, paid: (await ledger.balanceOf(shop)) - before }
    }

    liar.asked = []
    expect(await pay()).toEqual({ isSigned: true, why: '', paid: AMOUNT })
    const lies = liesAbout(liar.asked, thief, [coin.Address!, shop])
    expect(lies.length).toBeGreaterThan(3)
    for (const { title, changesLength, lie } of lies) {
      liar.lie = lie
      const { isSigned, why, paid } = await pay()
      expect(await ledger.balanceOf(thief), title).toBe(0n)
      if (paid === AMOUNT) continue
      expect(paid, title).toBe(0n)
      // With another length, what a server says could push its own words into the place of others
      if (changesLength) expect(isSigned, title).toBe(false)
      if (!isSigned) expect(why, title).not.toBe('')
    }
  })

  test.each(rows)('of %s takes no price that is none, and the user reads why', async (name) => {
    const coin = coinOf(name)
    const ask = () => coin.updateRecommendedGasPrices().catch(reasonOf)
    Object.assign(coin.RunInNetwork!.Network!, { RequestInterval: 0 })
    liar.asked = []
    await ask()
    const questions = new Set(liar.asked.map(({ question }) => question))
    for (const untrue of ['nonsense', '', '0', -5, '0x', '1e999', '9'.repeat(400), null, {}]) {
      const told = (member: string, value: unknown) =>
        typeof value === 'object' || /^(code|message|status)$/.test(member) ? value : untrue
      liar.lie = ({ question, answer }) => (questions.has(question) ? JSON.parse(JSON.stringify(answer), told) : answer)
      const outcome = await ask()
      if (typeof outcome === 'string') expect(outcome).not.toMatch(/BigNumber|undefined|NaN|is not|propert/)
      else
        for (const level of ['safeLow', 'standard', 'fast', 'fastest'] as const)
          expect(outcome[level]).toBeGreaterThan(0)
    }
    liar.lie = null
  })

  test('takes part in every way to sign', () => {
    const tested = rows.map(([name]) => wayOf(coinOf(name).BelongToChain))
    for (const chain of registered.keys()) expect(tested, chain).toContainEqual(wayOf(chain))
  })
})

/** A contract's answer, where it is one that the liar wants to be another. */
const lieWhere = (isMeant: (data: string, fields: Asked['fields']) => boolean, data: (told: string) => string) => {
  liar.lie = ({ question, fields, answer }) => {
    const told = String(Object(answer).data)
    return question.endsWith('eth_call') && isMeant(told, fields) ? { ...Object(answer), data: data(told) } : answer
  }
}
const isAddress = (word: string) => /^0x0{24}\w{40}$/.test(word) && BigInt(word) > 2n ** 120n
const isAnswerTo =
  (name: string) =>
  (_: string, { params }: Asked['fields']) =>
    JSON.stringify(params).includes(keccak256(new TextEncoder().encode(name)).slice(0, 10))
/** What a staking action comes to. */
const outcomeOf = (action: (listener: (...report: StakeReport) => void) => void) =>
  new Promise<StakeReport>((resolve) =>
    action((...report) => {
      if (report[0] === 'WaitingForUserAuthorizeCost') report[1](true)
      if (/Success$|^Error$/.test(report[0])) resolve(report)
    }),
  )
const lockIdOf = ({ data }: { data: Hex }) => data.slice(0, 66)

describe('contracts', () => {
  const evm = evmServer({ faucet: true })
  const tron = tronServer({ faucet: true })
  const thief: Address = `0x${'7e'.repeat(20)}`
  const shop = { Ethereum: `0x${'5a'.repeat(20)}`, Tron: 'TUEZSdKsoDHQMeZwihtdoBiN46zxhGWYdH' }
  let hosts: string[]

  class WithContracts extends Build {
    override MultisigEthConfig = [multisigEntries.ETH]
    override MultisigTrxConfig = [multisigEntries.TRX]
    override ApeStakeConfig = stakeFactories
    override NetworkUpdateInterval = 0
    override NorvikChainNetworkUpdateInterval = 0
    override get supportERC20TokenInfoList() {
      return [BlockchainDef.TOKEN_INFO.ERC20!.APE!]
    }
  }
  beforeAll(async () => {
    const servers = liar.before({ '/api/eth/v2': evm.handle, '/api/trx/v2': tron.handle })
    const slowly: typeof evm.handle = (...request) => pause(50).then(() => evm.handle(...request))
    const [listening, honest] = [await listen(servers), await listen({ '/api/eth/v2': slowly })]
    hosts = [listening.url, honest.url]
    await openWorld({ url: listening.url, config: new WithContracts() })
    for (const str of [WORDS, 'zoo '.repeat(11) + 'wrong'])
      await RedEvave.WalletMgr.createHDWallet({
        Name: 'Savings',
        Mnemonic: { str, language: 'en' },
        Password: PASSWORD,
        PasswordType: HDWallet.tPasswordType.PIN,
        isImported: true,
      })
    return async () => {
      listening.close()
      honest.close()
      await Promise.all([evm.close(), tron.close()])
    }
  })
  afterEach(() => void (liar.lie = null))

  const wordOfThief = () => `0x${'0'.repeat(24)}${thief.slice(2)}`

  describe.each(['Ethereum', 'Tron'] as const)('a shared account on %s', (chain) => {
    const server = { Ethereum: evm, Tron: tron }[chain]
    const partners = () => payWallets(chain)
    async function create() {
      const reports: CreateMultisigAccountState[] = []
      const Partners = partners().map(({ PayToken }) => ({ Address: PayToken.Address! }))
      const creator = RedEvave.Blockchain.multisigModuleOfChain(chain)!.accountCreator(partners()[0]!.PayToken)!
      await creator.createAccount({ Name: 'Club', Threshold: 2, Partners }, PASSWORD, (...report) =>
        reports.push(report),
      )
      await server.mine()
      return reports.at(-1)!
    }

    test('stands where the phone has worked it out, or isn’t created', async () => {
      lieWhere(isAddress, wordOfThief)
      expect(await create()).toEqual(['Error', expect.stringMatching(/another address .* Nothing was created/)])
      expect(RedEvave.WalletMgr.MultisigAccounts.filter(({ BelongToChain }) => BelongToChain === chain)).toEqual([])
    })

    test('has its partners sign its payment, and not what else a server asks for', async () => {
      const account = (await create())[1] as MultisigAccount
      expect(await account.updateConfirmedState()).toBe(true)
      const payment = async () =>
        account.ShowToken!.createNewTransaction(shop[chain], '1000', 0, 0, null, await account.updateNonce(), true)!
      // All that a partner has himself
      const gas = { gasPrice: 10n ** 11n, gas: 21_000n }
      const theft = { chainId: 1, type: 'legacy', nonce: 0, to: thief, value: parseEther('9'), ...gas } as const
      const hash = keccak256(serializeTransaction(theft))
      lieWhere(
        (data) => /^0x\w{64}$/.test(data) && BigInt(data) > 2n ** 200n,
        () => hash,
      )
      await expect(payment().then((one) => account.placeOrder(one))).rejects.toThrow(
        /something else .* Nothing was signed/,
      )
      const request = { BelongToChain: account.BelongToChain, TransactionHashToSign: hash, NeedSigner: [] }
      expect(await checkPayment({ ...request, Transaction: describePayment(await payment()) })).toBeNull()

      liar.lie = null
      const order = await account.placeOrder(await payment())
      const honest = { ...request, TransactionHashToSign: order.TransactionHashToSign! }
      expect(await checkPayment({ ...honest, Transaction: describePayment(await payment()) })).not.toBeNull()
    })
  })

  test('staking lets nobody but the user’s own contract take tokens', async () => {
    const { PayWallet: wallet } = payWallets('Ethereum')[0]!
    await RedEvave.loadAPEStakeMgr()
    const token = wallet.HoldingChainCoin.find(({ Symbol }) => Symbol === 'APE') as StakeToken
    const staker = RedEvave.APEStakeMgr!.stakerForAPEToken(token)
    await staker.updateStakeBalance(token)
    const refused = ['Error', expect.stringMatching(/not yours. Nothing was signed/)]

    lieWhere(isAnswerTo('getRegisterProxyAddress(uint256)'), wordOfThief)
    expect(await outcomeOf((listener) => staker.registerAccount(PASSWORD, listener))).toEqual(refused)
    liar.lie = null
    expect((await outcomeOf((listener) => staker.registerAccount(PASSWORD, listener)))[0]).toBe('RegisterActionSuccess')
    await evm.mine()
    lieWhere(isAnswerTo('proxies(address)'), wordOfThief)
    expect(await outcomeOf((listener) => staker.stakeAPE('1', PASSWORD, listener))).toEqual(refused)
    const call = { abi: erc20Abi, address: token.ContractAddress as Address, functionName: 'allowance' } as const
    expect(await (await evm.client()).readContract({ ...call, args: [token.Address as Address, thief] })).toBe(0n)
  })

  test('an admin confirms his own request, and no other', async () => {
    const { PayWallet: wallet } = payWallets('Ethereum')[1]!
    const { Address: own } = wallet.HoldingChainCoinETH!
    const token = createCoinWithInfo({
      ...tokenInfos.ETHST.eSGD,
      WalletID: wallet.WalletID,
      Address: own,
    }) as NorvikStableToken
    wallet.insertCoinToWallet(token)
    await token.getBalance()
    expect(await token.checkLayers()).toBe(true)

    const client = await evm.client()
    const abi = parseAbi([
      'function requestPrint(address, uint256) returns (bytes32)',
      'event Locked(bytes32 lockId, address account, uint256 value)',
    ])
    const address = token.ImplementContractAddress as Address
    await evm.pay(thief)
    await client.impersonateAccount({ address: thief })
    const theft = { account: thief, chain: null, functionName: 'requestPrint', args: [thief, 10n ** 24n] } as const
    await client.writeContract({ abi, address, ...theft })
    await evm.mine()

    const action = token.printTokenAdminPrintTokenToAccount('12', own)!
    const apply = async (one: typeof action) => {
      await token.updateNonce()
      const application = one.createNewApplicationTx(5, 300_000)!
      await wallet.signTransaction(application, PASSWORD)
      await one.send(application, 'ActionTxType_Application')
      return Tools.removeHexHeader(application.Hash)
    }
    const hash = await apply(action)
    await evm.mine(SETTLED)
    const events = await client.getContractEvents({ abi, address, eventName: 'Locked', fromBlock: 0n })
    const [ofThief, ofAdmin] = [events[0]!, events[1]!]
    const exchange = (from: string, to: string) => {
      liar.lie = ({ answer }) =>
        JSON.parse(JSON.stringify(answer).replaceAll(Tools.removeHexHeader(from), Tools.removeHexHeader(to)))
    }
    exchange(ofAdmin.data, ofThief.data)
    await expect(action.updateActionState()).rejects.toThrow(/which request is yours/)
    // The lie that fits the request takes another server to be seen
    const apiUrl = hosts.map((host) => `${host}/api/eth/v2`)
    RedEvave.Blockchain.Network = new chainNetworkSet({
      EthNetwork: { ...AppConfig.NetworkConfig.ETH![0]!, apiUrl },
    })
    exchange(lockIdOf(ofAdmin), lockIdOf(ofThief))
    await expect(action.updateActionState()).rejects.toThrow(/which request is yours/)
    liar.lie = null
    liar.asked = []
    expect(await action.updateActionState()).toMatchObject({
      Stage: 'ApplicationTxConfirmed',
      ApplicationLockedID: lockIdOf(ofAdmin),
    })
    // Before its block nobody else knows a request
    const { answer } = liar.asked.find(({ question }) => question.endsWith('/transactioninfo'))!
    const next = token.printTokenAdminPrintTokenToAccount('12', own)!
    const told = JSON.stringify(answer).replaceAll(hash, await apply(next))
    const forged = JSON.parse(told.replaceAll(lockIdOf(ofAdmin).slice(2), lockIdOf(ofThief).slice(2)))
    liar.lie = ({ question, ...asked }) => (question.endsWith('/transactioninfo') ? forged : asked.answer)
    expect((await next.updateActionState()).Stage).toBe('SendApplicationTx')
    await evm.mine(SETTLED)
    liar.lie = null
    expect((await next.updateActionState()).Stage).toBe('ApplicationTxConfirmed')
    // One that has lied may tell the truth once it is compared
    const last = token.printTokenAdminPrintTokenToAccount('12', own)!
    await apply(last)
    await evm.mine(SETTLED)
    const ofLast = (await client.getContractEvents({ abi, address, eventName: 'Locked', fromBlock: 0n })).at(-1)!
    exchange(lockIdOf(ofLast), lockIdOf(ofThief))
    const lie = liar.lie!
    liar.lie = (asked) => {
      if (asked.question.endsWith('/transactioninfo')) liar.lie = null
      return lie(asked)
    }
    await expect(last.updateActionState()).rejects.toThrow(/which request is yours/)
    expect(await last.updateActionState()).toMatchObject({ ApplicationLockedID: lockIdOf(ofLast) })
  })
})
