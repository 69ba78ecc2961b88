/** Where the sample sites have their money sent. */
export const SHOP = '0x5409000000000000000000000000000000005409'
export const VAULT = { BTC: '1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA', TRX: 'TUEZSdKsoDHQMeZwihtdoBiN46zxhGWYdH' }

/** What a wallet must hold for the sample product. */
export const related_coins = {
  BTCChain: { BTC: {}, USDT: { pID: 31 } },
  TronChain: { TRX: {}, USDT: { cAddress: 'TR7NHqjeKQxGTCi8q8ZY4pL8otSzgjLj6t' } },
  YChain: { YCoin: {}, YGOLD: { cAddress: '0x59474f4c44000000000000000000000000000000' } },
}
