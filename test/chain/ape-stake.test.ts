import { type Address, decodeFunctionData, erc20Abi, getAddress, type Hex, parseEther, parseTransaction } from 'viem'
import { english, generateMnemonic } from 'viem/accounts'
import { afterAll, afterEach, beforeAll, describe, expect, onTestFinished, test, vi } from 'vitest'
import { BlockchainDef, RedEvave, StoreMgr } from '@core/globals'
import { apeStaker } from '@function_module/apeStake/apeStaker'
import { apeStakeMgr } from '@function_module/apeStake/apeStakeMgr'
import type { StakeToken } from '@function_module/apeStake/StakeReader'
import type { StakeListener, StakeReport } from '@function_module/apeStake/states'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import { contract } from '../../dev/contracts/index.ts'
import { place } from '../../dev/contracts/place.ts'
import { furtherWires } from '../../dev/evmServer/furtherWires.ts'
import { evmServer } from '../../dev/evmServer/index.ts'
import { failure } from '../../dev/replies.ts'
import { listen, type Server } from '../../dev/servers.ts'
import { stakeFactories } from '../../dev/stakeFactories.ts'
import { restart } from '../restart'
import { thinkLonger } from '../thinkLonger'
import { openWorld } from '../world'
import { BuildOf, createWallet, Password } from './furtherEvm'

class StakingBuild extends BuildOf {
  override ApeStakeConfig = stakeFactories
  override get supportERC20TokenInfoList() {
    return [BlockchainDef.TOKEN_INFO.ERC20!.APE!]
  }
  override get supportERC20TokenTestInfoList() {
    return [BlockchainDef.TOKEN_INFO.ERC20_Test!.Mock!]
  }
}

const factory = stakeFactories.StakeFactoryContractAddress
const evm = evmServer({ faucet: true })
const testChain = evmServer({ faucet: true, wire: furtherWires['/api/ethg/v2'] })

type Fault = (real: () => Promise<unknown>) => unknown
/** What happens to the next broadcasts, one each. */
const faults: Fault[] = []
const sound: Fault = (real) => real()
const refused: Fault = () => failure('pool is full')
const neverArrives: Fault = () => new Response('<html>Welcome to our hotspot')
const denied: Fault = (real) => real().then(() => failure('pool is full'))
let isCutOff = false
/** Nor does the server answer when the payment is looked up. */
const answerLost: Fault = (real) => real().then(() => ((isCutOff = true), neverArrives(real)))
/** What has reached the server. */
const broadcasts: ReturnType<typeof parseTransaction>[] = []

const handle: Server = (path, fields, headers) => {
  const real = async () => evm.handle(path, fields, headers)
  if (path !== '/sendRawTransactione') {
    const isLost = isCutOff && path === '/transactioninfo'
    if (isLost) isCutOff = false
    return isLost ? neverArrives(real) : real()
  }
  broadcasts.push(parseTransaction(fields.signedTransactionData as Hex))
  return (faults.shift() ?? sound)(real)
}

async function wakeUp() {
  await RedEvave.loadAPEStakeMgr()
  for (const chain of [BlockchainDef.CHAIN_NAME.Ethereum, BlockchainDef.CHAIN_NAME.Ethereum_Test])
    Object.assign(RedEvave.Blockchain.getNetworkOfChain(chain)!.Network!, { RequestInterval: 0 })
}
beforeAll(async () => {
  const { url, close } = await listen({ '/api/eth/v2': handle, '/api/ethg/v2': testChain.handle })
  await openWorld({ url, config: new StakingBuild(['Ethereum', 'Ethereum_Test']) })
  await wakeUp()
  return close
})
afterAll(() => Promise.all([evm.close(), testChain.close()]))
afterEach(() => {
  faults.length = 0
  vi.restoreAllMocks()
})

const ape = (whole: string) => String(parseEther(whole))
const stakerOf = (wallet: WalletAccount, symbol = 'APE') =>
  RedEvave.APEStakeMgr!.stakerForAPEToken(wallet.HoldingChainCoin.find(({ Symbol }) => Symbol === symbol) as StakeToken)

type Action = (staker: apeStaker, listener: StakeListener) => void
const register: Action = (staker, listener) => staker.registerAccount(Password, listener)
const mistyped: Action = (staker, listener) => staker.registerAccount('wrong', listener)
const claim: Action = (staker, listener) => staker.claimAPE(Password, listener)
const stake =
  (amount: string): Action =>
  (staker, listener) =>
    staker.stakeAPE(amount, Password, listener)
const withdraw =
  (amount: string): Action =>
  (staker, listener) =>
    staker.withdrawAPE(amount, Password, listener)

/** Asked each time. */
const COST = 'WaitingForUserAuthorizeCost'

/** Runs an action to its end, with the same answer to every question. An approval is mined at once. */
async function run(staker: apeStaker, action: Action, isAgreed = false) {
  const reports: StakeReport[] = []
  const before = broadcasts.length
  await new Promise<void>((end) =>
    action(staker, (...report) => {
      if (report[0] === COST) return report[1](true)
      if (report[0] !== reports.at(-1)?.[0] || report[0] === 'SyncingBalance') reports.push(report)
      if (report[0] === 'CheckStakeTokenApproved') void Promise.all([evm.mine(), testChain.mine()])
      if (typeof report[1] === 'function') report[1](isAgreed)
      if (/Success$|^Error$|^UserCancel$/.test(report[0])) end()
    }),
  )
  const states = reports.map(([state]) => state)
  const questions = states.filter((state) => state.startsWith('Waiting'))
  return { reports, states, questions, last: reports.at(-1)!, sent: broadcasts.slice(before) }
}

/** A new wallet with 10 ETH and 1000 APE that has done these actions, and what the node says of it. */
async function newUser(...done: Action[]) {
  const wallet = await createWallet(generateMnemonic(english))
  const staker = stakerOf(wallet)
  await staker.updateStakeBalance(staker.StakeToken)
  for (const action of done) {
    expect((await run(staker, action)).last[0]).toMatch(/Success$/)
    await evm.mine()
  }
  const [client, { abi }] = await Promise.all([evm.client(), contract('StakeFactory')])
  const address = staker.UserAddress as Address
  const token = { abi: erc20Abi, address: staker.StakeToken.ContractAddress as Address }
  const read = (functionName: string) => client.readContract({ abi, address: factory, functionName, args: [address] })
  const proxy = async () => ((await read('proxies')) as string).toLowerCase() as Address
  return {
    wallet,
    staker,
    client,
    address,
    proxy,
    position: () => read('getApeCoinStake') as Promise<Record<'deposited' | 'unclaimed' | 'rewards24hr', bigint>>,
    held: () => client.readContract({ ...token, functionName: 'balanceOf', args: [address] }),
    allowance: async () => client.readContract({ ...token, functionName: 'allowance', args: [address, await proxy()] }),
    /** As from another wallet app. */
    async setAllowance(amount: bigint) {
      await client.impersonateAccount({ address })
      const args = [await proxy(), amount] as const
      await client.writeContract({ ...token, account: address, chain: null, functionName: 'approve', args })
      await evm.mine()
    },
    async takeIndexes(count: number) {
      const call = await place(client, 'StakeFactory', factory)
      await call('takeIndexes', address, count)
      await evm.mine()
    },
  }
}
type User = Awaited<ReturnType<typeof newUser>>

const road = (name: string) => [
  'SyncingBalance',
  ...['SyncingBeforeSend', 'Signing', 'Sending', 'Sended'].map((step) => `${step}${name}Tx`),
]
const approval = [
  'SyncingBalance',
  'SyncingBeforeSendApprovalTx',
  'SigningStakeTokenApprovalTx',
  'SendingStakeTokenApprovalTx',
  'SendedStakeTokenApprovalTx',
]

describe.each([
  ['known by its code', stakeFactories],
  ['that the factory names', { ...stakeFactories, StakeProxyCode: '' }],
])('one user with a proxy %s, from the registration to the withdrawal', (_, config) => {
  let user: User
  beforeAll(async () => {
    const before = RedEvave.APEStakeMgr
    RedEvave.APEStakeMgr = new apeStakeMgr(config)
    user = await newUser()
    return () => void (RedEvave.APEStakeMgr = before)
  })

  const cases: {
    name: string
    before?(): Promise<unknown>
    action: Action
    states: string[]
    transactions: number
    after?(): Promise<unknown>
  }[] = [
    {
      name: 'register without a proxy, whose first index is taken',
      before: () => user.takeIndexes(1),
      action: register,
      states: [
        'SyncingBalance',
        'SyncingBalance',
        'SyncingBeforeSendRegisterAccountTx',
        'SigningRegisterAccountTx',
        'SendingRegisterTx',
        'SendedRegisterTx',
        'RegisterActionSuccess',
      ],
      transactions: 1,
      async after() {
        const { staker } = user
        expect(broadcasts.at(-1)).toMatchObject({ to: factory })
        expect(staker.Flag_isWaitingRegisterActionResult).toBe(true)
        expect((await staker.updateUserStakeInfos()).StakeContractAddress).toBe(await user.proxy())
        expect(staker.Flag_isWaitingRegisterActionResult).toBe(false)
        expect(String(await staker._callStakeContract('owner')).toLowerCase()).toBe(user.address)
      },
    },
    {
      name: 'register once more',
      action: register,
      states: ['SyncingBalance', 'RegisterActionSuccess'],
      transactions: 0,
    },
    {
      name: 'stake the whole allowance',
      before: () => user.setAllowance(parseEther('600')),
      action: stake(ape('600')),
      states: [...road('StakeToken'), 'StakeTokenSuccess'],
      transactions: 1,
      after: async () => expect(await user.held()).toBe(parseEther('400')),
    },
    {
      name: 'stake more than is allowed: the proxy may take just that',
      action: stake(ape('25')),
      states: [
        ...approval,
        'CheckStakeTokenApproved',
        'CheckedStakeTokenApproved',
        ...road('StakeToken').slice(1),
        'StakeTokenSuccess',
      ],
      transactions: 2,
      async after() {
        const [{ data }] = broadcasts.slice(-2) as [{ data: Hex }]
        const args = [getAddress(await user.proxy()), parseEther('25')]
        expect(decodeFunctionData({ abi: erc20Abi, data })).toEqual({ functionName: 'approve', args })
        expect([await user.allowance(), (await user.position()).deposited]).toEqual([0n, parseEther('625')])
      },
    },
    {
      name: 'claim a day later',
      async before() {
        await user.client.increaseTime({ seconds: 86_400 })
        await evm.mine()
        const { deposited, unclaimed, rewards24hr } = await user.position()
        expect(await user.staker.updateUserStakeInfos()).toMatchObject({
          DepositedAmount: String(deposited),
          UnclaimedAmount: String(unclaimed),
          Reward24Hour: String(rewards24hr),
        })
      },
      action: claim,
      states: [...road('ClaimToken'), 'ClaimTokenSuccess'],
      transactions: 1,
      after: async () => expect(await user.held()).toBeGreaterThan(parseEther('376.3')),
    },
    {
      name: 'withdraw the whole deposit',
      action: withdraw(ape('625')),
      states: [...road('Withdraw'), 'WithdrawSuccess'],
      transactions: 1,
      after: async () => expect(await user.held()).toBeGreaterThan(parseEther('1001.3')),
    },
  ]

  test.each(cases)('$name', async ({ before, action, states, transactions, after }) => {
    await before?.()
    const result = await run(user.staker, action)
    expect(result.states).toEqual(states)
    expect(result.sent).toHaveLength(transactions)
    expect([user.staker.CurrentTaskPassword, user.staker.StakeToken.GasToken!.Transactions]).toEqual([null, []])
    await evm.mine()
    await after?.()
  })
})

test('an action that cannot work says why and sends nothing', async () => {
  const user = await newUser()
  const fails = async (action: Action, message: string, staker = user.staker) => {
    const { last, sent } = await run(staker, action)
    expect([last, sent]).toEqual([['Error', message], []])
  }
  const noProxy = 'NULL stake account, check it and try again.'
  await fails(stake('1'), `stake token error: ${noProxy}`)
  await fails(claim, `claim token error: ${noProxy}`)
  await fails(withdraw('1'), `withdraw token error: ${noProxy}`)
  const homeless = new apeStaker({ FactoryContractAddress: '', Token: user.staker.StakeToken })
  await fails(claim, 'claim token error: null stake factory contract address', homeless)
  await user.takeIndexes(10)
  await fails(register, 'register stake account error: call factory getRegisterProxyAddress fail')
  await user.takeIndexes(9)
  await fails(mistyped, 'register stake account error: Incorrect password')

  await run(user.staker, register)
  await evm.mine()
  await fails(claim, 'claim token error: unclaimed value is zero')
  await fails(withdraw('1'), 'withdraw token error: Not enough deposited amount to withdraw')
  await fails(stake(ape('1000.000000000000000001')), 'stake token error: insufficient balance')
  await user.client.setBalance({ address: user.address, value: 10n ** 16n - 1n })
  await fails(stake(ape('1000')), 'stake token error: insufficient balance')
  await user.client.setBalance({ address: user.address, value: 10n ** 16n })
  expect((await run(user.staker, stake(ape('1000')))).last).toEqual(['StakeTokenSuccess'])
  await evm.mine()
  await fails(withdraw('1'), 'withdraw token error: insufficient balance')
})

test('an observed address has a driver of its own, which reads and does not act', async () => {
  const { wallet, staker, address, proxy } = await newUser(register, stake(ape('5')))
  const tokenList = [{ Name: 'Ethereum ETH' }, { ...BlockchainDef.TOKEN_INFO.ERC20!.APE }].map((coin) => ({
    ...coin,
    Address: address,
  }))
  const observer = stakerOf(await RedEvave.WalletMgr.createOBWallet({ name: 'Watched', tokenList }))
  expect(observer).not.toBe(staker)
  expect(stakerOf(wallet)).toBe(staker)
  expect(await observer.updateUserStakeInfos()).toMatchObject({
    StakeContractAddress: await proxy(),
    DepositedAmount: ape('5'),
  })
  for (const action of [register, stake('1'), claim, withdraw('1')])
    expect((await run(observer, action)).reports).toEqual([['Error', 'unsupported wallet type']])
})

test('the test chain’s token stakes at the second factory', async () => {
  const staker = stakerOf(await createWallet(generateMnemonic(english)), 'Mock')
  expect(await staker.updateUserStakeInfos()).toEqual({ StakeContractAddress: null, ApprovedAmount: '0x0' })
  for (const action of [register, stake(ape('7'))]) {
    expect((await run(staker, action)).sent).toEqual([]) // nothing on the main chain
    await testChain.mine()
  }
  await staker.updateStakePoolInfos()
  expect([staker.ServerFeePercentage, staker.PoolInfos]).toEqual([
    '0.05',
    { TotalStakeAmount: ape('1000007'), PossibleRewardPerHour: ape('100'), StartTime: 17e11, StopTime: 4e12 },
  ])
})

async function isRegistering(staker: apeStaker) {
  await staker.updateUserStakeInfos()
  return staker.Flag_isWaitingRegisterActionResult
}
test('a registration that the chain has dropped is awaited for a minute, also by a restarted app, and can be done anew', async () => {
  const { wallet, staker, client, proxy } = await newUser()
  await run(staker, register)
  const { pending } = await client.getTxpoolContent()
  for (const { hash } of Object.values(pending).flatMap((ofSender) => Object.values(ofSender)))
    await client.dropTransaction({ hash })
  expect(await isRegistering(staker)).toBe(true)

  await restart()
  await RedEvave.Blockchain.initDelay()
  await wakeUp()
  const again = stakerOf(RedEvave.walletWithID(wallet.WalletID)!)
  expect(await isRegistering(again)).toBe(true)
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 120_000 })
  onTestFinished(() => void vi.useRealTimers())
  expect(await isRegistering(again)).toBe(false)
  expect((await run(again, register)).last).toEqual(['RegisterActionSuccess'])
  await evm.mine()
  expect([await isRegistering(again), again.UserInfos.StakeContractAddress]).toEqual([false, await proxy()])
})

test('a refused approval leaves the tokens where they are, and a nonce that the wallet knows wins over a lower one', async () => {
  const { staker, position } = await newUser(register)
  staker.StakeToken.GasToken!.Nonce = 3
  faults.push(refused)
  const { last, sent } = await run(staker, stake(ape('1')))
  expect(sent).toMatchObject([{ nonce: 3 }])
  expect(last[1]).toMatch(/^stake token error: approval action fail: send tx fail: .*pool is full/)
  expect(await run(staker, stake(ape('1')))).toMatchObject({ questions: [], sent: [{ nonce: 1 }, { nonce: 2 }] })
  await evm.mine()
  expect((await position()).deposited).toBe(parseEther('1'))
})

test('the user may look for the password as long as they like, and think about each fee', async () => {
  const { staker } = await newUser(register)
  const think = thinkLonger(600_000)
  const last = await new Promise<StakeReport>((end) =>
    staker.stakeAPE(
      ape('10'),
      () => think(Password),
      (...report) => {
        if (report[0] === 'CheckStakeTokenApproved') void evm.mine()
        if (report[0] === COST) void think(true).then(report[1])
        if (/Success$|^Error$/.test(report[0])) end(report)
      },
    ),
  )
  expect(last).toEqual(['StakeTokenSuccess'])
})

/** Gives what makes the next action run out of time. */
function watchdog(): () => void {
  const { calls } = vi.spyOn(globalThis, 'setTimeout').mock
  return () => calls.find(([, ms]) => ms === 600_000)![0]()
}

describe('tokens never move twice unasked', () => {
  const ten = stake(ape('10'))
  const unclear = ['Error', expect.stringMatching(/^The network gave no clear answer/), { isUncertain: true }]
  const repeat = ['WaitingForUserAuthorizeRepeat']

  test.each([
    ['stake', ten, '120', [sound, answerLost]],
    ['withdrawal', withdraw(ape('10')), '80', [answerLost]],
  ])('after the lost answer of a %s that was mined', async (_, action, deposited, answers) => {
    const { staker, position } = await newUser(register, stake(ape('100')))
    faults.push(...answers)
    expect((await run(staker, action)).last).toEqual(unclear)
    await evm.mine()
    const declined = await run(staker, action)
    expect(declined).toMatchObject({ questions: repeat, last: ['UserCancel'], sent: [] })
    expect(declined.reports.at(-2)![2]).toMatchObject({ earlier: { Amount: ape('10') } })

    faults.push(refused)
    await run(staker, action, true)
    expect((await run(staker, action, true)).questions).toEqual(repeat)
    await evm.mine()
    expect((await position()).deposited).toBe(parseEther(deposited))
    expect((await run(staker, action)).questions).toEqual([])
    await evm.mine()
  })

  test('one that never arrived is replaced under its own nonce, without a question', async () => {
    const { staker, position } = await newUser(register)
    faults.push(sound, neverArrives)
    const lost = await run(staker, ten)
    const again = await run(staker, ten)
    expect([lost.last, again.last, again.questions]).toEqual([unclear, ['StakeTokenSuccess'], []])
    expect(again.sent[0]!.nonce).toBe(lost.sent[1]!.nonce)
    await evm.mine()
    expect((await position()).deposited).toBe(parseEther('10'))
  })

  test('one that the server refuses after its node has taken it has succeeded', async () => {
    const { staker, position } = await newUser(register, stake(ape('100')))
    faults.push(denied)
    expect((await run(staker, withdraw(ape('10')))).last).toEqual(['WithdrawSuccess'])
    await evm.mine()
    expect((await position()).deposited).toBe(parseEther('90'))
  })

  test.each([
    ['whose answer was lost', [sound, answerLost]],
    ['whose success was told', []],
  ])('one that still waits, %s, is not pushed aside unasked, and can be handed in again', async (_, answers) => {
    const { staker, position } = await newUser(register)
    faults.push(...answers)
    await run(staker, ten)
    expect(await run(staker, stake('1'))).toMatchObject({ questions: ['WaitingForUserAuthorizeReplace'], sent: [] })
    expect((await run(staker, ten, true)).last).toEqual(['StakeTokenSuccess'])
    await evm.mine()
    expect((await position()).deposited).toBe(parseEther('10'))
  })

  test('nothing leaves that the phone cannot note', async () => {
    const { staker } = await newUser(register, ten)
    const { save } = StoreMgr.AppAsyncStore
    vi.spyOn(StoreMgr.AppAsyncStore, 'save').mockImplementation((record) =>
      record.key.startsWith('ApeStake') ? Promise.reject(new DOMException('Full', 'QuotaExceededError')) : save(record),
    )
    expect(await run(staker, withdraw('1'))).toMatchObject({
      last: ['Error', expect.stringContaining('is full')],
      sent: [],
    })
  })

  test('an action that has timed out signs nothing, and leaves the next one alone', async () => {
    const { wallet, staker, position, setAllowance } = await newUser(register)
    await setAllowance(parseEther('20'))
    const signing = vi.spyOn(wallet, 'signTransaction')
    const timeUp = watchdog()
    const heard: StakeReport[] = []
    await new Promise<void>((timedOut) =>
      ten(staker, (...report) => {
        heard.push(report)
        if (report[0] === 'SyncingBeforeSendStakeTokenTx') queueMicrotask(timeUp)
        if (report[0] === 'Error') timedOut()
      }),
    )
    const next = run(staker, stake(ape('3')))
    expect((await run(staker, claim)).reports).toEqual([['Error', 'last action is doing']])
    expect((await next).states).toEqual([...road('StakeToken'), 'StakeTokenSuccess'])
    expect(heard.slice(2)).toEqual([['Error', 'stake timeout']])
    expect(signing).toHaveBeenCalledOnce()
    await evm.mine()
    expect((await position()).deposited).toBe(parseEther('3'))
  })

  test('a time-out during the broadcast is no refusal, and its late success clears nothing', async () => {
    const { staker, setAllowance } = await newUser(register)
    await setAllowance(parseEther('20'))
    const timeUp = watchdog()
    faults.push((real) => real().finally(timeUp))
    expect((await run(staker, ten)).last).toEqual(['Error', 'stake timeout', { isUncertain: true }])
    await evm.mine()
    expect(await run(staker, ten)).toMatchObject({ questions: repeat, sent: [] })
  })

  test('after the app was killed during the broadcast', async () => {
    const { wallet, staker, position, setAllowance } = await newUser(register)
    await setAllowance(parseEther('20'))
    await new Promise((arrived) => {
      faults.push((real) => real().then(() => new Promise(() => arrived(null))))
      ten(staker, (...report) => void (report[0] === COST && report[1](true)))
    })
    await evm.mine()
    await restart()
    await RedEvave.Blockchain.initDelay()
    await wakeUp()
    await StoreMgr.readHistories()
    expect(await run(stakerOf(RedEvave.walletWithID(wallet.WalletID)!), ten)).toMatchObject({
      questions: repeat,
      sent: [],
    })
    expect((await position()).deposited).toBe(parseEther('10'))
  })
})
