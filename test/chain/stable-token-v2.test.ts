import { type AbiFunction, type Address, toFunctionSignature } from 'viem'
import { beforeAll, expect, test, vi } from 'vitest'
import { PaymentETHPage } from '@app/base/pages/payment/PaymentETHPage'
import { addAppEventListener, APP_EVENT } from '@core/events'
import { BlockchainDef, RedEvave, StoreMgr } from '@core/globals'
import { type nstAdminAction, NSTV2AdminActionStage as stages } from '@nk/blockchain/chain/evm/stableTokenV2/action'
import { nstBurnTokenAction } from '@nk/blockchain/chain/evm/stableTokenV2/actions'
import { NorvikStableTokenAbiV2, tFrozenState, ZERO_ADDRESS } from '@nk/blockchain/chain/evm/stableTokenV2/contract'
import type { NorvikStableTokenV2 } from '@nk/blockchain/chain/evm/stableTokenV2/token'
import { SETTLED } from '@nk/blockchain/chain/evm/transaction'
import { coinsOfChain } from '@nk/blockchain/chain/offeredCoins'
import { findTokens } from '@nk/blockchain/wallet/discovery'
import type { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import { contract } from '../../dev/contracts/index.ts'
import { restart } from '../restart'
import { BuildWithTokens, createWallet, openFurtherChains, Password, signAndSend } from './furtherEvm'

vi.mock('antd-mobile', () => ({})) // its styles need a bundler
vi.stubGlobal('window', globalThis)

const chain = 'Ethereum Test Chain'
const stranger: Address = `0x${'c0'.repeat(20)}`
const evm = openFurtherChains(['Ethereum_Test'], { faucet: true }, BuildWithTokens)('Ethereum_Test')

const tokenOf = ({ WalletID }: { WalletID: string | null }) =>
  RedEvave.walletWithID(WalletID)!.HoldingChainCoin.find(({ Version }) => Version === 2) as NorvikStableTokenV2
const walletOf = (token: NorvikStableTokenV2) => token.BelongToWallet as HDWallet
const readRoles = ({ ContractOwnerAdmin, SupplyAdmin, FrozenAdmin }: NorvikStableTokenV2) =>
  Promise.all([ContractOwnerAdmin, SupplyAdmin, FrozenAdmin].map((role) => role.checkAdminRoleData()))

/** The first to ask gets the three roles. Each has 1000 tokens of 6 decimals. */
let admin: NorvikStableTokenV2
let holder: NorvikStableTokenV2
beforeAll(async () => {
  ;[admin, holder] = [tokenOf(await createWallet()), tokenOf(await createWallet('zoo '.repeat(11) + 'wrong'))]
  for (const token of [admin, holder]) await token.getBalance()
})

async function onChain(functionName: string, ...args: unknown[]): Promise<unknown> {
  const [node, { abi }] = await Promise.all([evm.client(), contract('StableTokenV2')])
  return node.readContract({ abi, address: admin.ContractAddress as Address, functionName, args })
}

/** With a gas limit of its own, so that what the contract refuses is mined too. */
async function sendAction(action: nstAdminAction | null, nonce?: number) {
  const transaction = await action!.createActionTx({ gasLimit: 300_000 })!.updatePreSendInfos(false)
  transaction.Nonce = nonce ?? transaction.Nonce
  action!.ActionTx = transaction
  await walletOf(action!.BelongToToken).signTransaction(transaction, Password)
  return action!.send()
}
async function run(action: nstAdminAction | null, outcome: string = stages.ActionTxConfirmed): Promise<void> {
  expect(await sendAction(action)).toMatchObject({ error: false })
  await evm.mine(SETTLED)
  expect((await action!.updateActionState()).Stage).toBe(outcome)
}
async function pay(token: NorvikStableTokenV2, to: string, amount: string): Promise<number> {
  const transfer = await signAndSend(token.createNewTransaction(to, amount, 1, 100_000)!, false)
  await evm.mine()
  return (await transfer.updateTransactionInfo()).ReceiptStatus
}

const shapes = (abi: readonly { type: string }[]) =>
  abi
    .filter((entry): entry is AbiFunction => entry.type === 'function')
    .map((entry) => `${toFunctionSignature(entry)} ${entry.outputs.map(({ type }) => type)}`)

test('the contract has every function that the wallet knows, and tells who has its roles', async () => {
  expect(shapes((await contract('StableTokenV2')).abi)).toEqual(expect.arrayContaining(shapes(NorvikStableTokenAbiV2)))
  expect(admin.ContractOwnerAdmin.pauseContractAction()).toBeNull() // not read yet
  await Promise.all([admin, holder].map(readRoles))
  const roles = [admin, holder].map((one) => [one.isContractOwnerAdmin, one.isSupplyAdmin, one.isFrozenAdmin])
  expect(roles).toEqual([
    [true, true, true],
    [false, false, false],
  ])
  expect([holder.SupplyAdmin.printTokenAction(stranger, '1'), admin.SupplyAdmin.acceptChangeAdminAction()]).toEqual([
    null,
    null,
  ])
  expect(admin.SupplyAdmin.printTokenAction('nobody', '1')!.createActionTx()).toBeNull()
  expect(admin.FrozenAdmin.setFrozenAccountAction(stranger, 'thawed' as never)!.createActionTx()).toBeNull()
})

test('a paused contract moves nothing until it is resumed', async () => {
  await run(admin.ContractOwnerAdmin.pauseContractAction())
  expect(await holder.customizedInfoRefresh()).toMatchObject({
    isContractPaused: true,
    canPayment: false,
    canReceive: false,
  })
  expect(await pay(holder, stranger, '1')).toBe(BlockchainDef.TX_RECEIPT_STATUS.FAIL)
  await run(admin.ContractOwnerAdmin.resumeContractAction())
  expect(await holder.customizedInfoRefresh()).toMatchObject({ canPayment: true, canReceive: true })
})

test('the owner sends on what was paid to the contract', async () => {
  expect(await pay(holder, holder.ContractAddress!, '2500000')).toBe(BlockchainDef.TX_RECEIPT_STATUS.ACCEPT)
  expect((await admin.checkContractAddressBalance()).defaultUnit).toBe('2.5')
  const action = admin.ContractOwnerAdmin.sendTokenTo(stranger, '2500000')!
  expect(action.actionInfoForMultisigQRCode()).toMatchObject({ AimAddress: stranger, Amount: '2.5', Symbol: 'LUSD2' })
  await run(action)
  expect(await onChain('balanceOf', stranger)).toBe(2_500_000n)
})

test.each([
  ['FrozenIn', true, false],
  ['FrozenOut', false, true],
  ['None', true, true],
  ['FrozenAll', false, false],
] as const)('an address that is %s may pay: %s, receive: %s', async (state, canPayment, canReceive) => {
  await run(admin.FrozenAdmin.setFrozenAccountAction(holder.Address!, tFrozenState[state]))
  expect(await holder.customizedInfoRefresh()).toMatchObject({ canPayment, canReceive })
  const { ACCEPT, FAIL } = BlockchainDef.TX_RECEIPT_STATUS
  expect(await pay(holder, admin.Address!, '0')).toBe(canPayment ? ACCEPT : FAIL)
})

test('the payment form refuses a frozen target, and signs for another', async () => {
  await admin.GasToken!.getBalance()
  const form = new PaymentETHPage({ token: admin } as never)
  vi.spyOn(form, 'waitFor').mockImplementation(async (asked) => asked)
  const alerted = vi.spyOn(form, 'showAlert').mockImplementation(() => {})
  const signed = vi.spyOn(form, '_createAndSignTransaction').mockImplementation(() => {})
  const next = (inputAddress: string) => {
    form.state = { ...form.state, inputAddress, inputAmount: '1', selectFeeRate: 2 }
    form.onNextButtonClicked()
  }
  next(holder.Address!)
  await vi.waitFor(() => expect(alerted).toHaveBeenCalledOnce(), 30_000)
  expect([signed.mock.calls, admin.FrozenState]).toEqual([[], tFrozenState.None])
  next(stranger)
  await vi.waitFor(() => expect(signed).toHaveBeenCalledOnce(), 30_000)
})

test('a frozen address is wiped, and no other', async () => {
  const wipe = admin.FrozenAdmin.wipeAccountAction(holder.Address!, '7500000')!
  expect(wipe.actionInfoForMultisigQRCode()).toEqual({
    Admin: 'NKSTV2AdminRole_FrozenAdmin',
    ActionType: 'NSTAction_WipeAccountAction',
    AimAddress: holder.Address,
    Amount: '7.5',
    Symbol: holder.Symbol,
  })
  await run(wipe)
  expect(await onChain('balanceOf', holder.Address)).toBe(990_000_000n)
  await run(admin.FrozenAdmin.setFrozenAccountAction(holder.Address!, tFrozenState.None))
  await run(admin.FrozenAdmin.wipeAccountAction(holder.Address!, '1'), stages.ActionTxContractFail)
})

test('an action that the network refuses leaves no trace', async () => {
  const action = admin.SupplyAdmin.printTokenAction(stranger, '1')!
  const before = [StoreMgr.EthTestSTV2AdminActionMgr.list(), StoreMgr.EthTestSTV2AdminActionTxMgr.list()]
  expect(await sendAction(action, 0)).toMatchObject({ error: true })
  expect([action.Stage, admin.SupplyAdmin.Actions]).toEqual([stages.Initialization, []])
  expect([StoreMgr.EthTestSTV2AdminActionMgr.list(), StoreMgr.EthTestSTV2AdminActionTxMgr.list()]).toEqual(before)
})

test('a print and both burns outlast a restart, and are settled at eight confirmations', async () => {
  const announced = vi.fn<(action: nstAdminAction) => void>()
  const listener = addAppEventListener(APP_EVENT.NKSTV2TokenAdminDidNewAction, announced)
  const supply = BigInt(await admin.checkTotalAmount())
  await run(admin.SupplyAdmin.burnTokenAction('30'))
  const sent = [admin.SupplyAdmin.printTokenAction(stranger, '500')!, holder.STHolder.burnTokenAction('4')!]
  for (const action of sent) await sendAction(action)
  expect(announced).toHaveBeenCalledTimes(3)
  listener.remove()

  await restart()
  await StoreMgr.readHistories()
  ;[admin, holder] = [tokenOf(admin), tokenOf(holder)]
  expect(admin).toMatchObject({
    Symbol: 'LUSD2',
    Decimal: 6,
    TokenTotalAmount: String(supply),
    TxType: 'ERC20 Test Tx',
  })
  expect(admin.SupplyAdmin.Actions).toMatchObject([{ ToAddress: stranger, Amount: '500' }, { Amount: '30' }])
  // Not asked yet, but known from before: its page stays within reach
  expect([admin, holder].map(({ FrozenAdmin }) => FrozenAdmin)).toMatchObject([
    { holderIsAdmin: false, holderWasAdmin: true },
    { holderIsAdmin: false, holderWasAdmin: false },
  ])
  const waiting = [admin.SupplyAdmin.Actions[0]!, holder.STHolder.Actions[0]!]
  expect(waiting[1]).toBeInstanceOf(nstBurnTokenAction)
  const settle = async (blocks: number) => {
    await evm.mine(blocks)
    return Promise.all(waiting.map(async (action) => (await action.updateActionState()).Stage))
  }
  expect(await settle(SETTLED - 1)).toEqual([stages.SendActionTx, stages.SendActionTx])
  expect([admin.openEnds, holder.openEnds]).toEqual([['request'], ['request']])
  expect(await settle(1)).toEqual([stages.ActionTxConfirmed, stages.ActionTxConfirmed])
  expect(await admin.checkTotalAmount()).toBe(String(supply + 466n))
  expect(await onChain('balanceOf', holder.Address)).toBe(989_999_996n)
})

test('an action isn’t over before a server tells what became of it', async () => {
  const action = (await admin.SupplyAdmin.checkAdminRoleData()).printTokenAction(stranger, '6')!
  await sendAction(action)
  await evm.mine(SETTLED)
  const client = admin.RunInNetwork!.Network!
  const real = client.getTransaction.bind(client)
  const untold = { ReceiptStatus: BlockchainDef.TX_RECEIPT_STATUS.PENDING, ContractStatus: '' }
  vi.spyOn(client, 'getTransaction').mockImplementationOnce((hash, answer) =>
    real(hash, (reply) => answer({ ...reply, data: { ...reply.data, ...untold } })),
  )
  const look = async () => (await action.updateActionState()).Stage
  expect([await look(), await look()]).toEqual([stages.SendActionTx, stages.ActionTxConfirmed])
})

test('a role changes hands once its delay is over, unless the request is cancelled', async () => {
  const [old, heir] = [await admin.SupplyAdmin.checkAdminRoleData(), holder.SupplyAdmin]
  await run(old.requestChangeAdminAction(holder.Address!, 60))
  await run((await heir.checkAdminRoleData()).cancelChangeAdminRequestAction())
  expect(await heir.checkAdminRoleData()).toMatchObject({ PendingSchedule: 0, holderIsPendingAdmin: false })

  await run(old.requestChangeAdminAction(holder.Address!))
  await heir.checkAdminRoleData()
  expect([holder.isPendingSupplyAdmin, heir.PendingSchedule! > Date.now() / 1000 + 86_000]).toEqual([true, true])
  await run(heir.acceptChangeAdminAction(), stages.ActionTxContractFail)
  await (await evm.client()).increaseTime({ seconds: 86_400 })
  await run(heir.acceptChangeAdminAction())
  await Promise.all([admin, holder].map(readRoles))
  expect([admin.isSupplyAdmin, holder.isSupplyAdmin]).toEqual([false, true])
})

test('a renounced role is nobody’s', async () => {
  const role = admin.FrozenAdmin
  const request = role.requestRenounceAdminAction()!
  expect(request).toMatchObject({ isRenounceAdminAction: true, ChangeToAddress: ZERO_ADDRESS, Delay: 86_400 })
  await run(request)
  await (await evm.client()).increaseTime({ seconds: 86_400 })
  await run((await role.checkAdminRoleData()).acceptRenounceAdminAction())
  expect((await role.checkAdminRoleData()).isAdminHadRenounced).toBe(true)
  expect(role.wipeAccountAction(stranger, '1')).toBeNull()
})

test('the catalogue keeps both versions apart, and the token is not found again as a plain one', async () => {
  const { TokenInfoMgr } = RedEvave.Blockchain
  const added = {
    Contract: admin.Contract,
    ContractAddress: stranger,
    Symbol: 'NEW',
    Decimal: 0,
    Version: 2,
    Network: 'Goerli',
  }
  const offered = () =>
    coinsOfChain(chain, walletOf(admin)).filter(({ CouldDelete }: object & { CouldDelete?: true }) => CouldDelete)
  TokenInfoMgr.checkAndAddSupportToken(added)
  expect(StoreMgr.EthTestSupportStableTokenV2Mgr.list()).toMatchObject([{ Symbol: 'NEW', Decimal: 0, Version: 2 }])
  expect(offered()).toMatchObject([{ Symbol: 'NEW', constructor: admin.constructor }])
  TokenInfoMgr.deleteSupportToken({ Contract: admin.Contract, ContractAddress: stranger })
  expect(offered()).toEqual([])
  expect((await findTokens(walletOf(admin), chain)).map(({ Symbol }) => Symbol)).not.toContain('LUSD2')
})

test('with the token go its roles, their actions and transactions', async () => {
  await restart()
  await StoreMgr.readHistories()
  for (const token of [tokenOf(admin), tokenOf(holder)]) walletOf(token).removeCoinFromWallet(token)
  const { EthTestStableTokenV2Mgr, EthTestSTV2AdminMgr, EthTestSTV2AdminActionMgr, EthTestSTV2AdminActionTxMgr } =
    StoreMgr
  for (const store of [
    EthTestStableTokenV2Mgr,
    EthTestSTV2AdminMgr,
    EthTestSTV2AdminActionMgr,
    EthTestSTV2AdminActionTxMgr,
  ])
    await vi.waitFor(() => expect(store.list()).toEqual([]))
})
