import { secp256k1 } from '@noble/curves/secp256k1.js'
import { afterAll, expect } from 'vitest'
import { AppConfig as ShippedConfig } from '@app/okuwallet/appConfig'
import { AppConfig, AppSetting, RedEvave } from '@core/globals'
import type { KeyNode } from '@nk/blockchain/chain/keys'
import { coinFromStore } from '@nk/blockchain/chain/supportedCoins'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { BlockchainTransaction, SendReply } from '@nk/blockchain/coin/BlockchainTransaction'
import { sendPayment } from '@nk/blockchain/payment/send'
import { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import { send } from '@test/send'
import { openWorld } from '@test/world'
import { listen, type Servers } from '../../dev/servers.ts'

export const PASSWORD = 'Correct horse 7'
const WORDS = 'legal winner thank year wave sausage worth useful legal winner thank yellow'

/** A new wallet of a build that has only this chain, on its local server. Every refresh asks the server. */
export async function walletOn(chain: string, servers: Servers): Promise<HDWallet> {
  const server = await listen(servers)
  afterAll(server.close)
  const config = new ShippedConfig()
  Object.assign(config, { NetworkUpdateInterval: 0, NorvikChainNetworkUpdateInterval: 0 })
  config.isSupportChain = (name) => name === chain
  await openWorld({ url: server.url, config })
  AppSetting.setting.LastRunAppVersion = AppConfig.AppVersion
  return newWallet(WORDS)
}

export async function newWallet(words: string): Promise<HDWallet> {
  const wallet = new HDWallet({
    UID: `0${words.split(' ')[0]}`,
    Name: 'Test',
    Mnemonic: HDWallet.EncryptMnemonicData(words, PASSWORD),
    PasswordHash: HDWallet.EncryptPasswordHash(PASSWORD),
  })
  RedEvave.WalletMgr.WalletAccounts.push(wallet)
  const [coin] = await wallet.createDefaultCoinToHDWallet(PASSWORD)
  // Only public servers need the pause between requests
  Object.assign(coin!.RunInNetwork!.Network!, { RequestInterval: 0 })
  return wallet
}

/** The keys of the published vectors are 32 equal bytes. */
export function keyOf(byte: number, publicKeyOf: (key: Uint8Array) => Uint8Array = secp256k1.getPublicKey): KeyNode {
  const privateKey = new Uint8Array(32).fill(byte)
  return { nodeName: '', privateKey, publicKey: publicKeyOf(privateKey) }
}

export async function signed<T extends BlockchainTransaction>(made: T | null | Promise<T>): Promise<T> {
  const transaction = (await made)!
  await (transaction.BelongToWallet as HDWallet).signTransaction(transaction, PASSWORD)
  return transaction
}
export const pay = async <T extends BlockchainTransaction>(made: T | null | Promise<T>): Promise<T> =>
  send(await signed(made))

/** The coin as the next start of the app reads it. */
export const restarted = <Coin extends BlockChainCoin>(coin: Coin): Coin =>
  coinFromStore(coin.Name!, coin.DBKey!) as Coin

/** Direction, amount and state of each row, newest first. */
export const historyOf = ({ Transactions }: BlockChainCoin) =>
  Transactions.map((row) => [row.TxDirection(), row.AmountString().defaultUnit, row.ReceiptStatus])

/** The network says no, and the wallet keeps nothing of the payment. Resolves with what the user reads. */
export async function refusal(transaction: BlockchainTransaction): Promise<string> {
  const { error, isUncertain, message, data } = await sendPayment(transaction)
  expect({ error, isUncertain: !!isUncertain }).toEqual({ error: true, isUncertain: false })
  expect(restarted(transaction.Coin!).transactionInSaveList(transaction)).toBeNull()
  return `${message} ${data}`
}

/** The node's own words, past all that the wallet concludes. */
export const answerTo = (transaction: BlockchainTransaction): Promise<SendReply> =>
  new Promise((answer) => transaction.sendTransaction({}, answer))
