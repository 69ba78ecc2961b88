import { StoreMgr } from '@core/globals'

export const DOVUruvHelper = {
  /** Under which older builds and devices know the coin. */
  olderNames: [
    'OKUChain OKU',
    'OKU',
    'OKU(ZUL)',
    'OKUChain OKU (ZULCoin)',
    'OKU/ZUL',
    'OKU/ZULChain OKU/ZULCoin',
    'OKU-ZUL',
    'OKU-ZULChain OKU-ZULCoin',
  ],

  /** The stored coin. One from before key types moves from the main file to the chain's own. */
  getOKUCoinDbDataAndMigration(key: string) {
    const { CoinOKUMgr, _CoinOKUMgr } = StoreMgr
    const record = CoinOKUMgr.get(key)
    if (record) return record
    const old = _CoinOKUMgr.get(key)
    if (!old) return null
    if (CoinOKUMgr.pushToken({ ...old, KeyType: 0 }))
      StoreMgr.flushed().then(
        () => void (CoinOKUMgr.get(key) && _CoinOKUMgr.deleteToken(key)),
        (error: unknown) => console.error('old OKU coin: ', error),
      )
    return { ...old, KeyType: 0 }
  },
}
