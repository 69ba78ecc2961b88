import type { Page } from 'playwright-core'

/** How many transactions each chain's coin has: together 20,000. */
const counts = { ETH: 10_000, BTC: 5000, TRX: 3000, OKU: 2000 }

/** Gives the wallet a long history, through the app's own stores. */
export const fillStores = (page: Page) =>
  page.evaluate(async (wanted) => {
    const { RedEvave, StoreMgr, Tools } = core
    const wallet = RedEvave.CurrentWallet!
    const now = Date.now()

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

    const chains = [
      [wanted.ETH, wallet.HoldingChainCoinETH, StoreMgr.CoinETHMgr, StoreMgr.TransactionETHMgr, () => gas],
      [wanted.BTC, wallet.HoldingChainCoinBTC, StoreMgr.CoinBTCMgr, StoreMgr.TransactionBTCMgr, utxo],
      [wanted.TRX, wallet.HoldingChainCoinTRX, StoreMgr.CoinTRXMgr, StoreMgr.TransactionTRXMgr, () => ({ Cost: '{}' })],
      [wanted.OKU, wallet.HoldingChainCoinDefaultOKU, StoreMgr.CoinOKUMgr, StoreMgr.TransactionOKUMgr, utxo],
    ] as const
    for (const [count, coin, coins, store, further] of chains) {
      const Address = coin!.Address!
      const rows = Array.from({ length: count }, (_, i) => ({ ...transaction(Address, i), ...further(Address) }))
      const isSaved =
        store.write(() => {
          for (const row of rows) if (!store.push(row)) throw new Error('not pushed')
        }) &&
        coins.update(coin!.DBKey, { Transaction: JSON.stringify(rows.map(({ Hash }) => Hash)), Balance: '12500000' })
      if (!isSaved) throw new Error(`The history of ${coin!.Symbol} could not be stored`)
    }
    await StoreMgr.flushed()
  }, counts)
