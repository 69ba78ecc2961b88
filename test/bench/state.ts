/*
 * Sets how much history a wallet has and writes that much into the app running in a page. The
 * callback of fillStores runs inside the page, so it can use only its serialized argument and the
 * page's globals, such as `core`. For each chain it stores the transactions and then their hashes
 * in the coin's record; after that it stores the tokens and adds their keys to the wallet's
 * record. A current wallet with all four coins must exist before the call.
 */
import type { Page } from 'playwright-core'

interface Wealth {
  /** Transactions of each chain's coin. */
  readonly ETH: number
  readonly BTC: number
  readonly TRX: number
  readonly OKU: number
  /** On Ethereum, found by the app. */
  readonly tokens: number
}
export const usual: Wealth = { ETH: 10_000, BTC: 5000, TRX: 3000, OKU: 2000, tokens: 0 }
export const much: Wealth = { ...usual, ETH: 30_000, BTC: 0, TRX: 0, OKU: 0, tokens: 3000 }

/** Gives the wallet what years bring, through the app's own stores. */
export const fillStores = (page: Page, wealth: Wealth) =>
  page.evaluate(async (wanted) => {
    const { RedEvave, StoreMgr, Tools } = core
    const wallet = RedEvave.CurrentWallet!
    const now = Date.now()

    // Index 0 is the newest and each further one is an hour older, so index 24 is a day back.
    // Every third, from index 0 on, is sent by the wallet and the others are received: index 2
    // brings in 3000000.
    const transaction = (Address: string, i: number) => {
      const Hash = `0x${Tools.toHash(`${Address} ${i}`)}`
      const other = Hash.slice(0, 42)
      return {
        Hash,
        WalletID: wallet.WalletID,
        Time: now - i * 3_600_000,
        FromAddress: i % 3 ? other : Address,
        ToAddress: i % 3 ? Address : other,
        Amount: String(10 ** 6 * (i + 1)),
        ReceiptStatus: 1,
        BlockNumber: 20_000_000 - i,
        BlockHash: Hash,
        ConfirmBlock: 100 + i,
        isUpdateFromListApi: true,
      }
    }
    // Two crystals of 5000 add up to the ValueIn of 10000 below.
    const crystals = (Address: string) =>
      JSON.stringify(
        [0, 1].map((OutIndex) => ({ TransactionHash: Tools.toHash(Address), OutIndex, Address, Value: '5000' })),
      )
    const utxo = (Address: string) => ({
      ValueIn: '10000',
      ValueOut: '9000',
      TxFee: '1000',
      InputCrystals: crystals(Address),
      OutputCrystals: crystals(Address),
    })
    const gas = { GasPrice: '20000000000', GasLimit: '21000', GasUsed: '21000', CumulativeGasUsed: '9000000', Nonce: 1 }

    // The last entry is a function because some of the further fields depend on the coin's
    // address. `as const` keeps each line a tuple, so the loop can take it apart with its types.
    const chains = [
      [wanted.ETH, wallet.HoldingChainCoinETH, StoreMgr.CoinETHMgr, StoreMgr.TransactionETHMgr, () => gas],
      [wanted.BTC, wallet.HoldingChainCoinBTC, StoreMgr.CoinBTCMgr, StoreMgr.TransactionBTCMgr, utxo],
      [wanted.TRX, wallet.HoldingChainCoinTRX, StoreMgr.CoinTRXMgr, StoreMgr.TransactionTRXMgr, () => ({ Cost: '{}' })],
      [wanted.OKU, wallet.HoldingChainCoinDefaultOKU, StoreMgr.CoinOKUMgr, StoreMgr.TransactionOKUMgr, utxo],
    ] as const
    for (const [count, coin, coins, store, further] of chains) {
      const Address = coin!.Address!
      const rows = Array.from({ length: count }, (_, i) => ({ ...transaction(Address, i), ...further(Address) }))
      // The coin's list of hashes is written only after its rows were, and a falsy result of
      // either step ends in the error below. A count of 0 still stores an empty list and the
      // balance.
      const isSaved =
        store.write(() => {
          for (const row of rows) if (!store.push(row)) throw new Error('not pushed')
        }) &&
        coins.update(coin!.DBKey, { Transaction: JSON.stringify(rows.map(({ Hash }) => Hash)), Balance: '12500000' })
      if (!isSaved) throw new Error(`The history of ${coin!.Symbol} could not be stored`)
    }

    const { Address, WalletID } = wallet.HoldingChainCoinETH!
    const found = Array.from({ length: wanted.tokens }, (_, i) => {
      const ContractAddress = `0x${Tools.toHash(`token ${i}`).slice(0, 40)}`
      const token = { ContractAddress, Name: `Token ${i}`, Symbol: `T${i}`, Decimal: 18 }
      return {
        ...token,
        Address: Address!,
        WalletID: WalletID!,
        CompositeKey: `${ContractAddress}-${Address}@${WalletID}`,
      }
    })
    const held = JSON.parse(StoreMgr.HDWalletMgr.get(WalletID)!.HoldingChainCoin) as { coin: string; key: string }[]
    // New keys take the coin name of an ERC20 entry the wallet already holds; without one this
    // line throws.
    const { coin } = held.find((one) => one.coin.includes('ERC20'))!
    // The update replaces the whole field, so the keys already held have to be carried over.
    const keys = [...held, ...found.map(({ CompositeKey: key }) => ({ coin, key }))]
    StoreMgr.CoinERC20Mgr.write(() => {
      for (const token of found) {
        StoreMgr.CoinERC20Mgr.push({ ...token, Balance: '5' })
        StoreMgr.SupportERC20TokenMgr.push({ ...token, Network: 'Mainnet', Origin: 'found' })
      }
    })
    StoreMgr.HDWalletMgr.update(WalletID, { HoldingChainCoin: JSON.stringify(keys) })
    // Await fillStores before leaving the page, since it settles only after this.
    await StoreMgr.flushed()
  }, wealth)
