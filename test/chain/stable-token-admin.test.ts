import { type Address, erc20Abi, type Hex, parseAbi, parseUnits } from 'viem'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { nextStep, viewOf } from '@app/base/pages/stableToken/actions'
import { AppConfig, install, RedEvave, StoreMgr } from '@core/globals'
import { tokenInfos } from '@nk/blockchain/chain/ethereum/tokenInfos'
import { type NSTAdminAction, NSTAdminActionTools, sweepHash } from '@nk/blockchain/chain/evm/adminAction'
import { signatureParts } from '@nk/blockchain/chain/evm/signedOutside'
import { type NorvikStableToken, roles } from '@nk/blockchain/chain/evm/stableToken'
import { SETTLED } from '@nk/blockchain/chain/evm/transaction'
import { createCoinWithInfo } from '@nk/blockchain/chain/supportedCoins'
import type { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import { signHash } from '@nk/blockchain/wallet/messages'
import { tronServer } from '../../dev/tronServer/index.ts'
import { stableToken as tSGD } from '../../dev/tronServer/stableToken.ts'
import { restart } from '../restart'
import { send } from '../send'
import { openEthereum } from './ethereum'

vi.mock('antd-mobile', () => ({})) // its styles need a bundler

const Password = 'correct horse'
const stranger = `0x${'c0'.repeat(20)}` as Address
const { eSGD } = tokenInfos.ETHST
const units = (amount: string) => String(parseUnits(amount, 18))

const tron = tronServer({ faucet: true })
const evm = openEthereum({ faucet: true }, { '/api/trx/v2': tron.handle })
afterAll(() => tron.close())

const Alert = vi.fn()
const walletOf = (token: NorvikStableToken) => token.BelongToWallet as HDWallet

async function hold(wallet: HDWallet, info: { BelongToChain: string }): Promise<NorvikStableToken> {
  const { Address } = [wallet.mainTokenOfChain(info.BelongToChain)].flat()[0]!
  const token = createCoinWithInfo({ ...info, WalletID: wallet.WalletID, Address }) as NorvikStableToken
  wallet.insertCoinToWallet(token)
  await token.getBalance()
  expect(await token.checkLayers()).toBe(true)
  return token
}
const newWallet = (str: string) =>
  RedEvave.WalletMgr.createHDWallet({ Name: str, Mnemonic: { str, language: 'en' }, Password, PasswordType: 'PIN' })

let token: NorvikStableToken
let holder: NorvikStableToken
beforeAll(async () => {
  install({ Alert })
  AppConfig.NorvikChainNetworkUpdateInterval = 0
  token = await hold(await newWallet('abandon '.repeat(11) + 'about'), eSGD)
  holder = await hold(await newWallet('zoo '.repeat(11) + 'wrong'), eSGD)
})

/** Signs and sends the action's next transaction. */
async function sendStep(action: NSTAdminAction, step: 'Application' | 'Confirm', gasLimit = 300_000) {
  await action.Token.updateNonce()
  const transaction = action[`createNew${step}Tx`](5, gasLimit, 0)!
  await walletOf(action.Token).signTransaction(transaction, Password)
  return action.send(transaction, `ActionTxType_${step}`)
}
async function settle(action: NSTAdminAction, blocks = SETTLED) {
  await (action.Token.isTronChainToken ? tron : evm).mine(blocks)
  return (await action.updateActionState()).Stage
}
async function run(action: NSTAdminAction, step: 'Application' | 'Confirm') {
  expect(await sendStep(action, step)).toMatchObject({ error: false })
  return settle(action)
}

/** The same token after a restart. */
const again = ({ WalletID }: NorvikStableToken) =>
  RedEvave.walletWithID(WalletID)!.HoldingChainCoinOfContract('ETHStableToken')[0] as NorvikStableToken
const records = () =>
  structuredClone([
    StoreMgr.ESTAdminActionMgr.list(),
    StoreMgr.CoinETHStableTokenMgr.list(),
    StoreMgr.TransactionESTActionV2Mgr.list(),
  ])
const address = eSGD.ContractAddress as Address
const supply = async () =>
  String(await (await evm.client()).readContract({ abi: erc20Abi, address, functionName: 'totalSupply' }))
const balanceOf = async (owner: string | null) =>
  String(
    await (
      await evm.client()
    ).readContract({ abi: erc20Abi, address, functionName: 'balanceOf', args: [owner as Address] }),
  )

test('the contracts tell who holds the roles, and nobody else gets an action', () => {
  expect(roles.map((role) => [token.isAdmin(role), holder.isAdmin(role)])).toEqual(roles.map(() => [true, false]))
  expect(holder).toMatchObject({ TokenTotalAmount: units('2000'), ProxyAdmin: token.Address, TxType: 'ERC20 Tx' })
  expect(holder.printTokenAdminBurnToken('1')).toBeNull()
  expect(Alert).toHaveBeenCalledExactlyOnceWith('Not Authorized', 'You are not authorized to do this action.')
})

test('a print waits for eight confirmations, survives a restart, and is then confirmed', async () => {
  const applied = token.printTokenAdminPrintTokenToAccount(units('12.5'), stranger)!
  expect(applied.createNewConfirmTx(5, 300_000)).toBeNull()
  await sendStep(applied, 'Application')
  expect(await settle(applied, SETTLED - 1)).toBe('SendApplicationTx')
  expect(JSON.parse(StoreMgr.ESTAdminActionMgr.get(applied.ActionID)!.ActionData)).toEqual({
    ToAddress: stranger,
    Amount: units('12.5'),
  })

  await restart()
  ;[token, holder] = [again(token), again(holder)]
  expect(token.PrintTokenAdminActions).toMatchObject([{ ActionID: applied.ActionID, PrintAmount: units('12.5') }])
  const action = token.PrintTokenAdminActions[0]!
  expect(await settle(action, 1)).toBe('ApplicationTxConfirmed')
  expect([await supply(), token.openEnds]).toEqual([units('2000'), ['request']])

  expect(await run(action, 'Confirm')).toBe('ConfirmTxConfirmed')
  expect([await supply(), await balanceOf(stranger)]).toEqual([units('2012.5'), units('12.5')])
  expect([token.PrintTokenAdminActions.length, token.ActionTx.length, token.Transactions.length]).toEqual([1, 2, 0])
  expect(token.openEnds).toEqual([])
})

test('a burn is one transaction; one that reverts ends as failed', async () => {
  expect(await run(token.printTokenAdminBurnToken(units('100'))!, 'Confirm')).toBe('ConfirmTxConfirmed')
  expect(await run(token.printTokenAdminBurnToken(units('901'))!, 'Confirm')).toBe('ConfirmTxContractFail')
  expect(await balanceOf(token.Address)).toBe(units('900'))
})

test('an application that reverts ends the action', async () => {
  const action = token.storeAdminSetImplementContractAddress(`0x${'0'.repeat(40)}`)!
  expect(await run(action, 'Application')).toBe('ApplicationTxContractFail')
})

test('a sweep moves the account of the holder who signed, and no other', async () => {
  const sign = await walletOf(holder).signMessageHashForToken(holder, sweepHash(holder), Password)
  const [r, s, v] = [sign.slice(0, 64), sign.slice(64, 128), sign.slice(128)].map((part) => `0x${part}`)
  const consent = { address: holder.Address!, sign, r: r!, s: s!, v: v! }
  const sweep = (account: string, signature = consent) =>
    token.sweepAccountAdminSweepAccount(account, token.Address!, signature)!

  expect(sweep(holder.Address!, { ...consent, v: '' }).createNewSweepTx(5, 300_000)).toBeNull()
  expect(sweep(holder.Address!, { ...consent, r: 'z'.repeat(64) }).createNewSweepTx(5, 300_000)).toBeNull()
  expect(await run(sweep(stranger), 'Confirm')).toBe('ConfirmTxContractFail')
  expect(await run(sweep(holder.Address!), 'Confirm')).toBe('ConfirmTxConfirmed')
  expect([await balanceOf(holder.Address), await balanceOf(token.Address)]).toEqual(['0', units('1900')])
})

test('a role changes hands; a transaction that the node refuses leaves no trace', async () => {
  const action = token.proxyAdminChangeAdmin(holder.Address!)!
  for (const [step, stage] of [
    ['Application', 'ApplicationTxConfirmed'],
    ['Confirm', 'ConfirmTxConfirmed'],
  ] as const) {
    const before = records()
    expect(await sendStep(action, step, 1)).toMatchObject({ error: true, isUncertain: false })
    expect(records()).toEqual(before)
    expect(await run(action, step)).toBe(stage)
  }
  const abi = parseAbi(['function custodian() view returns (address)'])
  expect((await (await evm.client()).readContract({ abi, address, functionName: 'custodian' })).toLowerCase()).toBe(
    holder.Address,
  )
  await Promise.all([token.checkProxyAdmin(), holder.checkProxyAdmin()])
  expect([token.isProxyAdmin, holder.isProxyAdmin, token.isStoreAdmin]).toEqual([false, true, true])
})

test('a transaction that never arrived fails no refresh, and is handed in again as it was', async () => {
  await token.updateNonce()
  const [before, first] = [await supply(), token.printTokenAdminBurnToken(units('1'))!]
  const lost = first.createNewBurnTx(5, 300_000, 0)!
  await walletOf(token).signTransaction(lost, Password)
  lost.sendTransaction = (_, answer) => answer({ error: true, message: '', data: null, isUncertain: true })
  await first.send(lost, 'ActionTxType_Confirm')

  await restart()
  ;[token, holder] = [again(token), again(holder)]
  const action = token.PrintTokenAdminActions[0]!
  for (const [age, look] of [
    [0, 'waiting'],
    [600_000, 'lost'],
  ] as const) {
    action.ConfirmTx!.Time = Date.now() - age
    expect([await settle(action), viewOf(action).look]).toEqual(['SendConfirmTx', look])
  }
  const probe = vi.spyOn(action.ConfirmTx!, 'readDetails').mockRejectedValueOnce(new Error('server down'))
  await expect(action.updateActionState()).rejects.toThrow('No answer')
  probe.mockRestore()

  const pushPage = vi.fn()
  nextStep({ pushPage } as never, action)!.run()
  const { txType, Transaction } = pushPage.mock.lastCall![1]
  expect(await action.send(Transaction, txType)).toMatchObject({ error: false, data: lost.Hash })
  expect([await settle(action), action.lostTx]).toEqual(['ConfirmTxConfirmed', null])
  expect(BigInt(before) - BigInt(await supply())).toBe(BigInt(units('1')))
})

test('a confirmation whose place another transaction took can be made again', async () => {
  const before = BigInt(await supply())
  const action = token.printTokenAdminPrintTokenToAccount(units('3'), token.Address!)!
  expect(await run(action, 'Application')).toBe('ApplicationTxConfirmed')
  await sendStep(action, 'Confirm')
  // The same words on another phone outbid it
  const { Nonce } = action.ConfirmTx!
  const rival = token.GasToken!.createNewTransaction(token.Address!, '7', 500, 21_000, null, Nonce, true)!
  await walletOf(token).signTransaction(rival, Password)
  await (await evm.client()).sendRawTransaction({ serializedTransaction: rival.RawTxData as Hex })
  await evm.mine(SETTLED)
  expect(await action.send(action.ConfirmTx!, 'ActionTxType_Confirm'), 'once more').toMatchObject({ error: true })
  expect(await settle(action)).toBe('ApplicationTxConfirmed')
  expect(await run(action, 'Confirm')).toBe('ConfirmTxConfirmed')
  expect(BigInt(await supply()) - before).toBe(BigInt(units('3')))
})

test('the sweep admin cannot be changed, and unknown types make no action', () => {
  const action = NSTAdminActionTools.actionFromInfo({
    ActionType: 'SweepAccountAdmin_ChangeAdmin',
    Token: token,
    ToAddress: stranger,
  })!
  expect([action.createNewApplicationTx(5, 1), action.createNewConfirmTx(5, 1)]).toEqual([null, null])
  expect([null, {}, { ActionType: 'toString' }].map(NSTAdminActionTools.actionFromInfo)).toEqual([null, null, null])
})

test('the token is sent like a plain one, and a red packet pays in the coin', async () => {
  await Promise.all([token.getBalance(), token.updateNonce()])
  const { Nonce } = token
  const payments = [
    token.createNewTransaction(stranger, units('0.5'), 5, 300_000)!,
    token.newRedPacketTransactionWithInfo(stranger, '1000', 5, 300_000, 'abcd', Nonce + 1)!,
  ]
  for (const payment of payments) {
    await walletOf(token).signTransaction(payment, Password)
    await send(payment)
  }
  await evm.mine()
  const node = await evm.client()
  expect([await balanceOf(stranger), await node.getBalance({ address: stranger })]).toEqual([units('13'), 1000n])
  expect(StoreMgr.TransactionERC20V2Mgr.getLocal()).toHaveLength(2)
})

test('a plain token has nothing of this in its code and export', () => {
  const usdt = createCoinWithInfo({ ...tokenInfos.ERC20.USDT, Address: stranger })!
  expect(usdt.isNorvikDAduriStableToken).toBe(false)
  expect(JSON.stringify([usdt.QRCodeDescribeObj, usdt.migrationInfo()])).not.toMatch(/version|proxy/i)
  expect(token.QRCodeDescribeObj).toMatchObject({ version: 1, storeContractAddress: eSGD.StoreContractAddress })
  expect(token.migrationInfo()).toMatchObject({ Version: 1, StoreAdmin: token.Address })
})

test('its actions and their transactions leave with the token', async () => {
  walletOf(token).removeCoinFromWallet(token)
  await vi.waitFor(() =>
    expect([StoreMgr.ESTAdminActionMgr.list(), StoreMgr.TransactionESTActionV2Mgr.list()]).toEqual([[], []]),
  )
})

test('a print on TRON, confirmed by a signer of bare hashes', async () => {
  const onTron = await hold(walletOf(holder), tSGD)
  expect(onTron).toMatchObject({
    PrintTokenAdmin: onTron.Address,
    SweepAccountAdmin: onTron.Address,
    TxType: 'TRC20 Tx',
  })
  const receiver = walletOf(token).HoldingChainCoinTRX!.Address!
  const action = onTron.printTokenAdminPrintTokenToAccount('7000000', receiver)!
  expect(await run(action, 'Application')).toBe('ApplicationTxConfirmed')
  const confirmation = action.createNewConfirmTx(0, 300_000)!
  await confirmation.contextForSigner()
  const { privateKey } = walletOf(onTron).HDNodeForCoin(onTron, Password)!
  const hash = confirmation.rawRlpHash()
  confirmation.combineTxHashSign(hash, signatureParts(signHash(hash, privateKey)))
  expect(await action.send(confirmation, 'ActionTxType_Confirm')).toMatchObject({ error: false })
  expect(await settle(action)).toBe('ConfirmTxConfirmed')
  expect(await (await tron.chain()).tokenBalance(receiver, tSGD.ContractAddress)).toBe(7_000_000n)
  const step = { ContractAddress: onTron.ImplementContractAddress, TokenName: 'TronTRC20TOKEN' }
  expect(StoreMgr.TransactionTRXSTActionMgr.list()).toMatchObject([step, step])
})
