import type { Address, Hex } from 'viem'
import { beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import { _t, RedEvave, StoreMgr } from '@core/globals'
import { multisigWalletQRCoder } from '@coldwallet/qr/multisig'
import type { NorvikDAduriMainToken } from '@nk/blockchain/chain/evm/coin'
import { type nstAdminAction, NSTV2AdminActionStage as stages } from '@nk/blockchain/chain/evm/stableTokenV2/action'
import { type AdminSignRequest, checkAdminAction } from '@nk/blockchain/chain/evm/stableTokenV2/check'
import { tFrozenState } from '@nk/blockchain/chain/evm/stableTokenV2/contract'
import { NorvikStableTokenV2 } from '@nk/blockchain/chain/evm/stableTokenV2/token'
import { SETTLED } from '@nk/blockchain/chain/evm/transaction'
import type { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import { contract } from '../../dev/contracts/index.ts'
import { multisigEntries } from '../../dev/multisigEntries.ts'
import { restart } from '../restart'
import { BuildWithTokens, createWallet, openFurtherChains, Password } from './furtherEvm'

const chain = 'Ethereum Test Chain'
const stranger: Address = `0x${'c0'.repeat(20)}`
class Build extends BuildWithTokens {
  override MultisigTestnetEthConfig = [multisigEntries.ETH_Test]
}
const evm = openFurtherChains(['Ethereum_Test'], {}, Build)('Ethereum_Test')

// Read anew each time: a restart builds other objects
const account = () => RedEvave.WalletMgr.MultisigAccounts[0]!
const token = () => account().HoldingChainCoin.find(({ Version }) => Version === 2) as NorvikStableTokenV2
const coinOf = (wallet: HDWallet) => wallet.mainTokenOfChain(chain) as NorvikDAduriMainToken

async function onChain(functionName: string, ...args: unknown[]): Promise<unknown> {
  const [node, { abi }] = await Promise.all([evm.client(), contract('StableTokenV2')])
  return node.readContract({ abi, address: token().ContractAddress as Address, functionName, args })
}
async function cheat(functionName: string, ...args: unknown[]): Promise<void> {
  const [node, { abi }] = await Promise.all([evm.client(), contract('StableTokenV2')])
  const [bank] = await node.getAddresses()
  const address = token().ContractAddress as Address
  await node.writeContract({ account: bank!, chain: null, abi, address, functionName, args })
  await evm.mine()
}
async function readRoles(): Promise<void> {
  const { ContractOwnerAdmin, SupplyAdmin, FrozenAdmin } = token()
  for (const role of [ContractOwnerAdmin, SupplyAdmin, FrozenAdmin]) await role.checkAdminRoleData()
}

/** A 2-of-2 account without any coins has the three roles. */
beforeAll(async () => {
  const coins = [await createWallet(), await createWallet('zoo '.repeat(11) + 'wrong')].map(coinOf)
  await evm.pay(coins[0]!.Address!)
  const Partners = coins.map(({ Address }, i) => ({ Address: Address!, Tag: `tag ${i}` }))
  await RedEvave.Blockchain.multisigModuleOfChain(chain)!
    .accountCreator(coins[0]!)!
    .createAccount({ Name: 'Board', Threshold: 2, Partners }, Password, () => {})
  const bytecode = (await contract('StableTokenV2')).code
  await (await evm.client()).setCode({ address: token().ContractAddress as Address, bytecode })
  await cheat('appoint', account().Address)
  await readRoles()
})

function place(action: nstAdminAction | null): Promise<nstAdminAction> {
  action!.ActionTx = action!.createActionTx()
  return action!.placeOrder()
}
/** Both partners sign, and the first pays. The action doesn't know yet. */
async function execute({ ActionTxSigOrder: order }: nstAdminAction): Promise<string> {
  const partners = order!.getPartnerWallets()
  for (const { PartnerWallet, PartnerToken } of order!.hadSigned.length > 0 ? [] : partners)
    order!.recordPartnerSign(await order!.signOrderWithWallet(PartnerWallet, PartnerToken, Password))
  const exec = await order!.createExecTransaction(coinOf(partners[0]!.PartnerWallet))
  await partners[0]!.PartnerWallet.signTransaction(exec, Password)
  return (await order!.sendExecTransaction(exec)).Hash
}
async function settle(action: nstAdminAction): Promise<string> {
  await evm.mine(SETTLED)
  return (await action.updateActionState()).Stage
}
async function run(made: nstAdminAction | null): Promise<void> {
  const action = await place(made)
  action.hadSendExecTransaction(await execute(action))
  expect(await settle(action)).toBe(stages.ActionTxConfirmed)
}
async function startAgain(): Promise<void> {
  await restart()
  await StoreMgr.readHistories()
  Object.assign(RedEvave.Blockchain.getNetworkOfChain(chain)!.Network!, { RequestInterval: 0 })
  await readRoles()
}

/** As a partner's phone reads it. */
function requestOf(action: nstAdminAction, lie: AdminSignRequest['AdminAction'] = {}): AdminSignRequest {
  const { BelongToChain, TransactionHashToSign, NeedSigner } = action.ActionTxSigOrder!
  expect(multisigWalletQRCoder.encodeMultisigAdminActionSignRequestCode(1, action)).not.toEqual([])
  const AdminAction = { ...action.actionInfoForMultisigQRCode(), ...lie }
  return { BelongToChain, TransactionHashToSign: TransactionHashToSign!, NeedSigner, AdminAction }
}

test('a print is stored under the hash to sign, outlasts a restart, and then goes by its execution', async () => {
  const placed = await place(token().SupplyAdmin.printTokenAction(stranger, '500'))
  const toSign = placed.ActionTxSigOrder!.TransactionHashToSign!
  expect(await place(token().SupplyAdmin.printTokenAction(stranger, '500'))).toBe(placed)
  expect(StoreMgr.EthTestSTV2AdminActionTxMgr.list()).toMatchObject([{ Hash: toSign }])

  await startAgain()
  const [action] = token().SupplyAdmin.Actions as [nstAdminAction]
  expect(action).toMatchObject({ Stage: stages.WaitingSignTx, isMultisigActionExecuted: false })
  expect(account().TransactionOrders).toEqual([])
  const Hash = await execute(action)
  action.hadSendExecTransaction(Hash)
  expect(StoreMgr.EthTestSTV2AdminActionTxMgr.list()).toMatchObject([{ Hash }])
  expect(account().MultisigTxOrderDBMgr.list()).toMatchObject([{ TxKey: Hash, Tag: 'nkstv2 action tx' }])
  expect(await settle(action)).toBe(stages.ActionTxConfirmed)
  expect(await onChain('balanceOf', stranger)).toBe(500n)
})

test('an action whose execution went out just before the app ended follows it after the next start', async () => {
  await execute(await place(token().SupplyAdmin.printTokenAction(stranger, '20')))
  await startAgain()
  expect(await settle(token().SupplyAdmin.Actions[0]!)).toBe(stages.ActionTxConfirmed)
  expect(await onChain('balanceOf', stranger)).toBe(520n)
})

test('an action whose execution the chain has lost says so after a restart, and is sent again with its signatures', async () => {
  const action = await place(token().SupplyAdmin.printTokenAction(stranger, '40'))
  const hash = await execute(action)
  action.hadSendExecTransaction(hash)
  const node = await evm.client()
  await node.dropTransaction({ hash: hash as Hex })
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 121_000, shouldAdvanceTime: true })
  onTestFinished(() => void vi.useRealTimers())
  await startAgain()

  const lost = token().SupplyAdmin.Actions[0]!
  expect(await lost.updateActionState()).toMatchObject({ Stage: stages.SendActionTx, isExecLost: true })
  lost.hadSendExecTransaction(await execute(lost))
  expect([await settle(lost), lost.isExecLost]).toEqual([stages.ActionTxConfirmed, false])
  expect(await onChain('balanceOf', stranger)).toBe(560n)
})

test('a holder’s burn stays one after a restart, for its order may have to carry it out again', async () => {
  const { ActionTx } = await place(token().STHolder.burnTokenAction('7'))
  await startAgain()
  const action = token().STHolder.Actions[0]!
  action.hadSendExecTransaction(`0x${'ab'.repeat(32)}`)
  expect(action.ActionTxSigOrder!.Transaction!.ContractData).toBe(ActionTx!.ContractData)
  action.discard()
})

test('after a failed execution the same action is carried out with the signatures that it has', async () => {
  const node = await evm.client()
  const address = token().ContractAddress as Address
  const bytecode = (await node.getCode({ address })) as Hex
  const action = await place(token().SupplyAdmin.printTokenAction(stranger, '3'))
  action.hadSendExecTransaction(await execute(action))
  await node.setCode({ address, bytecode: '0x60006000fd' })
  expect(await settle(action)).toBe(stages.ActionTxContractFail)
  await node.setCode({ address, bytecode })

  await startAgain()
  const again = await place(token().SupplyAdmin.printTokenAction(stranger, '3'))
  expect(again.ActionID).toBe(action.ActionID)
  again.hadSendExecTransaction(await execute(again))
  expect(again.ActionTx).toMatchObject({ ConfirmBlock: 0, BlockNumber: 0 })
  expect(await settle(again)).toBe(stages.ActionTxConfirmed)
  expect(await onChain('balanceOf', stranger)).toBe(563n)
})

type Make = (of: NorvikStableTokenV2) => nstAdminAction | null
test.each<[string, Make, AdminSignRequest['AdminAction']]>([
  ['print', (of) => of.SupplyAdmin.printTokenAction(stranger, '2500001'), { Amount: '2.5' }],
  ['print', (of) => of.SupplyAdmin.printTokenAction(stranger, '1'), { Amount: 'a lot' }],
  ['print', (of) => of.SupplyAdmin.printTokenAction(stranger, '1'), { AimAddress: true }],
  ['burn', (of) => of.SupplyAdmin.burnTokenAction('7'), { Admin: 'NKSTV2AdminRole_TokenHolder' }],
  ['burn of its own', (of) => of.STHolder.burnTokenAction('7'), { Amount: '0.0000071' }],
  ['pause', (of) => of.ContractOwnerAdmin.pauseContractAction(), { ActionType: 'NSTAction_ResumeContractAction' }],
  ['resume', (of) => of.ContractOwnerAdmin.resumeContractAction(), { Admin: 'constructor' }],
  ['send', (of) => of.ContractOwnerAdmin.sendTokenTo(stranger, '9'), { AimAddress: `0x${'c1'.repeat(20)}` }],
  [
    'freeze',
    (of) => of.FrozenAdmin.setFrozenAccountAction(stranger, tFrozenState.FrozenAll),
    { SetFrozenState: tFrozenState.None },
  ],
  ['wipe', (of) => of.FrozenAdmin.wipeAccountAction(stranger, '563'), { AimAddress: `0x${'c1'.repeat(20)}` }],
  ['wipe of a part', (of) => of.FrozenAdmin.wipeAccountAction(stranger, '1'), { Amount: '0.000563' }],
  ['change', (of) => of.FrozenAdmin.requestChangeAdminAction(stranger, 600), { Delay: 604_800 }],
  ['renounce', (of) => of.FrozenAdmin.requestRenounceAdminAction(), { Admin: 'NKSTV2AdminRole_SupplyAdmin' }],
])('a partner recognises a %s, but not what is told otherwise', async (_, make, lie) => {
  const action = await place(make(token()))
  const match = await checkAdminAction(requestOf(action))
  expect(match).toMatchObject({ account: account().Address, nonce: 4 })
  expect(match!.action.actionDataForDB()).toBe(action.actionDataForDB())
  expect(await checkAdminAction(requestOf(action, lie))).toBeNull()
  action.discard()
})

test('where the token has other decimals, no amount is ordered or recognised; a pause needs none', async () => {
  const held = token()
  const request = requestOf(await place(held.SupplyAdmin.printTokenAction(stranger, '8')))
  const told = vi.spyOn(NorvikStableTokenV2.prototype, 'checkDecimals')
  told.mockImplementation(async function (this: NorvikStableTokenV2) {
    this.Decimal = 9
  })
  onTestFinished(() => {
    told.mockRestore()
    held.Decimal = 6
  })
  const corrected = _t('sendTxPage.decimalsCorrected').replace('{}', held.Symbol)
  await expect(checkAdminAction(request)).rejects.toThrow(corrected)
  await place(held.ContractOwnerAdmin.pauseContractAction())
  await expect(place(held.SupplyAdmin.printTokenAction(stranger, '9'))).rejects.toThrow(corrected)
})

test('a cancellation shows what the contract has pending', async () => {
  await run(token().FrozenAdmin.requestChangeAdminAction(stranger, 600))
  const role = await token().FrozenAdmin.checkAdminRoleData()
  const cancel = await place(role.cancelChangeAdminRequestAction())
  const match = await checkAdminAction(requestOf(cancel, { AimAddress: account().Address, Schedule: 1 }))
  expect(match!.action).toMatchObject({ ChangeToAddress: stranger, Schedule: role.PendingSchedule })
})

test('with the account go the orders of its actions', async () => {
  await startAgain()
  await RedEvave.WalletMgr.deleteWalletAccount(account())
  await RedEvave.WalletMgr.sweep()
  const { EthTestSTV2AdminActionMgr, EthTestSTV2AdminActionTxMgr, EthereumTestnetMultisigTxOrderMgr } = StoreMgr
  for (const store of [EthTestSTV2AdminActionMgr, EthTestSTV2AdminActionTxMgr, EthereumTestnetMultisigTxOrderMgr])
    expect(store.list()).toEqual([])
})
