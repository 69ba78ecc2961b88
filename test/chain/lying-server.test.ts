import { mnemonicToSeedSync } from '@scure/bip39'
import { beforeAll, describe, expect, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import { AppConfig, AppSetting, RedEvave } from '@core/globals'
import { reasonOf } from '@core/tools'
import { FixedFeeCoin } from '@nk/blockchain/chain/account/AccountCoin'
import { NorvikDAduriMainToken } from '@nk/blockchain/chain/evm/coin'
import { addressOfHDNode, HDNodeForToken } from '@nk/blockchain/chain/keys'
import { RippleXRP } from '@nk/blockchain/chain/ripple/coin/RippleXRP'
import { UtxoCoin } from '@nk/blockchain/chain/utxo/UtxoCoin'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import { isNamed } from '@nk/blockchain/coin/blockchainCoinTools'
import { sendPayment } from '@nk/blockchain/coin/sendPayment'
import { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import { listen } from '../../dev/servers.ts'
import { Liar, liesAbout } from '../liar'
import { WORDS } from '../wallet'
import { everyChain, openWorld } from '../world'
import { furtherLedgers } from './furtherLedgers'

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

const addressOf = async (coin: BlockChainCoin, words: string) =>
  coin.toMachineAddress((await addressOfHDNode(HDNodeForToken(mnemonicToSeedSync(words), coin)!))!)

describe('a payment', () => {
  const AMOUNT = 30_000_000n
  const further = furtherLedgers()
  liar.beforeCommands(further.commands['/xrp'])
  let wallet: HDWallet

  beforeAll(async () => {
    const { url, close } = await listen(liar.before(further.servers))
    await openWorld({ url, config: everyChain() })
    AppConfig.NetworkUpdateInterval = AppConfig.NorvikChainNetworkUpdateInterval = 0
    AppSetting.setting.LastRunAppVersion = AppConfig.AppVersion
    wallet = await RedEvave.WalletMgr.createHDWallet({
      Name: 'Savings',
      Mnemonic: { str: WORDS, language: 'en' },
      Password: PASSWORD,
      PasswordType: HDWallet.tPasswordType.PIN,
      isImported: true,
    })
    return async () => {
      close()
      await further.close()
    }
  })

  /** As the payment forms make it. */
  async function make(coin: BlockChainCoin, to: string): Promise<BlockchainTransaction | null> {
    const amount = String(AMOUNT)
    await coin.getBalance()
    if (BigInt(coin.Balance.minimumUnit) < AMOUNT) return null
    if (coin instanceof UtxoCoin) return coin.createNewTransaction([{ address: to, value: amount }], 5)
    if (coin instanceof RippleXRP)
      return coin.createNewTransaction({ toAddress: to, amountDrop: amount, txFee: '12', sequence: 0 })
    if (coin instanceof FixedFeeCoin) return coin.createNewTransaction(to, amount)
    if (coin instanceof NorvikDAduriMainToken)
      return coin.createNewTransaction(to, amount)?.updatePreSendInfos() ?? null
    throw new Error(`How is ${coin.Name} paid?`)
  }
  test.each(Object.entries(further.ledgers))('of %s is the one on the screen, or none', async (name, ledger) => {
    const coin = wallet.HoldingChainCoin.find((held) => isNamed(held, name as keyof typeof further.ledgers))!
    Object.assign(coin.RunInNetwork!.Network!, { RequestInterval: 0 })
    const [shop, thief] = [
      await addressOf(coin, `${'all '.repeat(11)}all`),
      await addressOf(coin, `${'zoo '.repeat(11)}wrong`),
    ]

    async function pay() {
      await ledger.fund(coin.Address!)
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
    for (const { title, isLonger, lie } of lies) {
      liar.lie = lie
      const { isSigned, why, paid } = await pay()
      expect(await ledger.balanceOf(thief), title).toBe(0n)
      if (paid === AMOUNT) continue
      expect([paid, !!why], title).toEqual([0n, true])
      // What can grow inside the signed bytes could say something else there
      if (isLonger) expect(isSigned, title).toBe(false)
    }
  })
})
