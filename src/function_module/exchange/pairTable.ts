import type { StoreManager } from '@store/storeMgr'
import { type Asset, assets } from './assets'
import { type ExchangePair, T2TDexExchangeTag } from './pairs'
import { type Family, type Members, zazaFromOmni } from './services'

/** The wallet's coin that signs an order. */
export interface CoinSigner {
  readonly coin: 'ETH' | 'RUDA' | 'YCoin'
  /** Why a wallet without it can't sign. */
  readonly missing: string
  /** The member of the message that takes its address. */
  readonly named?: string
  /** The order doesn't keep who has signed it. */
  readonly isAnonymous?: true
}

/** Everything in which one pair differs from the others. No other code tests a tag. */
export interface Pair {
  readonly tag: string
  readonly pays: Asset
  readonly receives: Asset
  readonly store: keyof StoreManager['BizDBStore']['T2TDExchangeDB']
  readonly family: Family
  /** `orderType` on the wire. */
  readonly type: string | number | null
  /** "address" is the key made from the payment address. Null: the pair has no orders. */
  readonly signer: 'address' | CoinSigner | null
  /** In place of the family's. */
  readonly message?: Members
  /** Where a collecting account has its address on the paying chain. */
  readonly lockMember?: string
  /** What to keep ready for a claim's gas. */
  readonly claimGas?: string
}
type Row = Omit<Pair, 'tag'>

const { oku, ruda, ycoin, usdtOmni, usdtErc20, usdtTrc20, kep, zaza } = assets
const { okuErc20, okuErc20Test, okuBrc20, okuTrc20 } = assets

const held = (coin: CoinSigner['coin']): CoinSigner => ({ coin, missing: 'No sign token added' })
const namedIn = (named: string, coin: CoinSigner['coin']): CoinSigner => ({
  coin,
  named,
  missing: `No ${coin} token added`,
})

const ofFamily =
  (family: Family) =>
  (pays: Asset, receives: Asset, store: Row['store'], type: Row['type'], signer: Row['signer']): Row => ({
    family,
    pays,
    receives,
    store,
    type,
    signer,
  })
const [toOku, toYCoin, toZaza] = [ofFamily('usdtOku'), ofFamily('ycoin'), ofFamily('zaza')]
const [fromZaza, fromKep, burn, claim] = [ofFamily('zazaBack'), ofFamily('kep'), ofFamily('burn'), ofFamily('claim')]

const rows: Readonly<Record<ExchangePair, Row>> = {
  USDTOmni_to_OKU: toOku(usdtOmni, oku, 'UsdtOmniToOKU', 'usdt-omni_to_oku', 'address'),
  USDTErc20_to_OKU: toOku(usdtErc20, oku, 'UsdtErc20ToOKU', 'usdt-erc20_to_oku', 'address'),
  USDTTrc20_to_OKU: toOku(usdtTrc20, oku, 'UsdtTrc20ToOKU', 'usdt-trc20_to_oku', 'address'),

  KEPErc20_to_RUDA: fromKep(kep, ruda, 'KepErc20ToRuda', null, {
    coin: 'ETH',
    missing: 'Have no ETH token',
    isAnonymous: true,
  }),

  USDTOmni_to_YCoin: {
    ...toYCoin(usdtOmni, ycoin, 'UsdtOmniToYCoin', 'omni', held('YCoin')),
    lockMember: 'btc_address',
  },
  USDTErc20_to_YCoin: {
    ...toYCoin(usdtErc20, ycoin, 'UsdtErc20ToYCoin', 'erc20', held('ETH')),
    lockMember: 'eth_address',
  },
  USDTTrc20_to_YCoin: {
    ...toYCoin(usdtTrc20, ycoin, 'UsdtTrc20ToYCoin', 'trc20', held('YCoin')),
    lockMember: 'trx_address',
  },

  USDTOmni_to_ZAZAKrc20: {
    ...toZaza(usdtOmni, zaza, 'UsdtOmniToZAZAKrc20', 0, namedIn('erc20Address', 'RUDA')),
    message: zazaFromOmni,
  },
  USDTErc20_to_ZAZAKrc20: toZaza(usdtErc20, zaza, 'UsdtErc20ToZAZAKrc20', 1, namedIn('erc20Address', 'ETH')),
  ZAZAKrc20_to_USDTOmni: fromZaza(zaza, usdtOmni, 'ZAZAKrc20ToUsdtOmni', 0, namedIn('rudaAddress', 'RUDA')),
  ZAZAKrc20_to_USDTErc20: fromZaza(zaza, usdtErc20, 'ZAZAKrc20ToUsdtErc20', 1, namedIn('rudaAddress', 'RUDA')),

  Erc20OKU_to_OKU: burn(okuErc20, oku, 'Erc20OkuToOKU', 'erc20oku_to_oku', held('ETH')),
  Erc20TestOKU_to_OKU: burn(okuErc20Test, oku, 'Erc20TestOkuToOKU', 'erc20testoku_to_oku', held('ETH')),
  Brc20OKU_to_OKU: burn(okuBrc20, oku, 'Brc20OkuToOKU', 'brc20oku_to_oku', null),
  Trc20OKU_to_OKU: burn(okuTrc20, oku, 'Trc20OkuToOKU', 'trc20oku_to_oku', null),

  OKU_to_Erc20OKU: { ...claim(oku, okuErc20, 'OkuToErc20OKU', 'oku_to_erc20oku', 'address'), claimGas: '0.05 ETH' },
  OKU_to_Erc20TestOKU: {
    ...claim(oku, okuErc20Test, 'OkuToErc20TestOKU', 'oku_to_erc20testoku', 'address'),
    claimGas: '0.001 ETH Test',
  },
  OKU_to_Brc20OKU: { ...claim(oku, okuBrc20, 'OkuToBrc20OKU', 'oku_to_brc20oku', null), claimGas: '0.01 BSC' },
  OKU_to_Trc20OKU: { ...claim(oku, okuTrc20, 'OkuToTrc20OKU', 'oku_to_trc20oku', null), claimGas: '0.01 TRX' },
}

const tags: Readonly<Record<string, string>> = T2TDexExchangeTag
const pairs = Object.entries(rows).map(([key, row]): Pair => ({ ...row, tag: tags[key]! }))

export const pairOfTag = (tag: unknown): Pair | null => pairs.find((pair) => pair.tag === tag) ?? null

/** Families count their types apart: 0 is one pair towards ZAZA and another one back. */
export const pairOfType = (family: Family, type: unknown): Pair | null =>
  pairs.find((pair) => pair.family === family && (pair.type === null || pair.type === type)) ?? null

export const tradesOku = ({ pays, receives }: Pair): boolean => pays === oku || receives === oku
export const minBalanceForFee = (tag: string | null): string => pairOfTag(tag)?.claimGas ?? '0.01'
