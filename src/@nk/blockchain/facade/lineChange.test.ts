import { openDB } from 'idb'
import { expect, test, vi } from 'vitest'
import { redEvave } from '@app/redEvave'
import { AppConfig, AppSetting, install, RedEvave, StoreMgr } from '@core/globals'
import { restart } from '@test/restart'
import { openWorld } from '@test/world'
import { BTCNetwork } from '../chain/bitcoin/BTCNetwork'
import { ETHNetwork } from '../chain/ethereum/index'
import type { SendReply } from '../coin/BlockchainTransaction'
import { sendPayment } from '../payment/send'
import { NorvikDAduriMultisigAccount } from '../multisig/account'
import { NorvikDAduriMultisigNetwork } from '../multisig/network'
import { moveApp, moveBitcoin, moveWallet } from './lineChange'

const Password = 'correct horse'
const createWallet = () => {
  const Mnemonic = { str: 'abandon '.repeat(11) + 'about', language: 'en' }
  return RedEvave.WalletMgr.createHDWallet({ Name: 'Savings', Mnemonic, Password, PasswordType: 'PIN' })
}
const ropsten = () => ETHNetwork.networkFromDataJson({ network: 'Ropsten', type: 'NorvikETHNetworkV2', url: ['/x'] })!
const testnet = () => BTCNetwork.networkFromDataJson({ network: 'Testnet3', type: 'NorvikBTCNetwork', url: ['/x'] })!

test.each<SendReply>([
  { error: false, message: '', data: '0x1' },
  { error: true, message: 'refused', data: null },
])('a payment whose answer finds the wallet on another network joins no history there: %o', async (reply) => {
  await openWorld()
  const wallet = await createWallet()
  const coin = wallet.HoldingChainCoinETH!
  const { Address } = coin
  const sent = { Hash: '0x1', Time: Date.now(), FromAddress: Address, ToAddress: Address, RawTxData: '00' }
  const payment = coin['newTransaction'](sent)!
  const broadcast = vi.spyOn(payment, 'sendTransaction').mockReturnValue()
  const sending = sendPayment(payment)
  await vi.waitFor(() => expect(broadcast).toHaveBeenCalled())
  await moveWallet(wallet, 'EthNetwork', ropsten())
  broadcast.mock.lastCall![1](reply)
  await sending
  expect([coin.Transactions, StoreMgr.TransactionETHMgr.get('0x1')]).toEqual([[], null])
})

test('the payments of a trial on a test network count there alone', async () => {
  await openWorld()
  const wallet = await createWallet()
  await moveWallet(wallet, 'EthNetwork', ropsten())
  wallet.HoldingChainCoinETH!.sentNonces.add(0)
  await moveWallet(wallet, 'EthNetwork', RedEvave.Blockchain.EthNetwork!)
  expect(wallet.HoldingChainCoinETH!.sentNonces.behind(0)).toBe(0) // else it would wait for one that nobody sends
})

test('a kill leaves no address of another Bitcoin network, and no balance of another Ethereum', async () => {
  await openWorld()
  const wallet = await createWallet()
  const { DBKey } = wallet.HoldingChainCoinETH!
  StoreMgr.CoinETHMgr.update(DBKey, { Balance: '777' })
  await StoreMgr.flushed()
  const put = vi.spyOn(IDBObjectStore.prototype, 'put')
  await moveBitcoin(wallet, testnet(), Password)
  const { Address } = wallet.HoldingChainCoinBTC!
  const records = put.mock.calls.flatMap(([row]) => (row.UID === wallet.WalletID ? row : []))
  expect(records.length).toBeGreaterThan(0)
  for (const { HoldingChainCoin, BtcNetwork } of records) expect(HoldingChainCoin.includes(Address)).toBe(!!BtcNetwork)

  const disk = await openDB('main')
  const balances: string[] = []
  const { save } = StoreMgr.AppAsyncStore
  vi.spyOn(StoreMgr.AppAsyncStore, 'save').mockImplementation(async (record) => {
    if (record.data.includes('Ropsten')) balances.push((await disk.get('CoinETH', DBKey!)).Balance)
    return save(record)
  })
  await moveApp('EthNetwork', ropsten())
  expect(balances).toEqual([''])
  disk.close()
})

test('an update of the app takes no wallet off the network on which it was made', async () => {
  await openWorld()
  await moveApp('EthNetwork', ropsten())
  const { WalletID } = await createWallet()
  await restart() // the app's choice is gone
  const { EthNetwork, BtcNetwork } = RedEvave.walletWithID(WalletID)!
  expect([RedEvave.Blockchain.EthNetwork, EthNetwork].map((line) => line?.NetworkName)).toEqual(['Mainnet', 'Ropsten'])
  expect(BtcNetwork).toBe(RedEvave.Blockchain.BtcNetwork)
})

test('a shared account is confirmed by the network that the app is on', async () => {
  await openWorld()
  const account = new NorvikDAduriMultisigAccount({ BelongToChain: 'Ethereum', Version: '1.0.0' })
  const server: { answer?(isThere: boolean): void } = {}
  const asked = new Promise<boolean>((answer) => Object.assign(server, { answer }))
  vi.spyOn(NorvikDAduriMultisigNetwork.prototype, 'updateConfirmedState').mockReturnValue(asked)
  const late = account.updateConfirmedState()
  await moveApp('EthNetwork', ropsten())
  server.answer?.(true)
  await expect(late).rejects.toThrow('answer')
  expect(account.isConfirmed).toBe(false)
})

test.each([
  [
    'an update of the app',
    async () => {
      AppSetting.setting.LastRunAppVersion = 'the one before'
      await RedEvave.Blockchain.loadNetworkConfig()
      await RedEvave.Blockchain.NetworkMgr.leaveDropped()
    },
  ],
  [
    'a reset of the lines',
    async () => {
      const { NetworkMgr } = RedEvave.Blockchain
      await RedEvave.Blockchain.loadNetworkConfig()
      AppConfig.NetworkConfig.NetworkList = 'https://lists'
      const answer = { error: false, msg: '', data: { Reset: true } }
      vi.spyOn(NetworkMgr, 'pushRequest').mockImplementation(({ callback }) => callback(answer as never))
      await NetworkMgr.updateNetworkList()
    },
  ],
])('%s takes no shared account for confirmed that only another network has', async (_, drop) => {
  vi.restoreAllMocks()
  await openWorld()
  await moveApp('EthNetwork', ropsten())
  const there = new NorvikDAduriMultisigAccount({ BelongToChain: 'Ethereum', isConfirmed: true })
  const onTron = new NorvikDAduriMultisigAccount({ BelongToChain: 'Tron', isConfirmed: true })
  install({ RedEvave: new redEvave() })
  RedEvave.WalletMgr.MultisigAccountMgr.MultisigAccounts = [there, onTron]
  await drop()
  expect([RedEvave.Blockchain.EthNetwork?.NetworkName, there.isConfirmed, onTron.isConfirmed]).toEqual([
    'Mainnet',
    false,
    true,
  ])
})
