/**
 * Maps each pair's key to its tag: `tag` puts a prefix before the key, so renaming such a key also
 * changes its text, while the three written-out texts don't follow their keys.
 */
const tag = <K extends string>(key: K) => ({ [key]: `T2TExcTag_${key}` }) as { [name in K]: `T2TExcTag_${K}` }

/** The exchange pairs: stored orders and the exchange server name them by these texts. */
export const T2TDexExchangeTag = {
  USDTOmni_to_OKU: 'T2TExcTag_OmniUsdtToDovuruvOKU',
  USDTErc20_to_OKU: 'T2TExcTag_Erc20Usdt2DovuruvOKU',
  USDTTrc20_to_OKU: 'T2TExcTag_Trc20Usdt2DovuruvOKU',
  ...tag('KEPErc20_to_RUDA'),
  ...tag('ZAZAKrc20_to_USDTOmni'),
  ...tag('ZAZAKrc20_to_USDTErc20'),
  ...tag('USDTOmni_to_YCoin'),
  ...tag('USDTErc20_to_YCoin'),
  ...tag('USDTTrc20_to_YCoin'),
  ...tag('USDTOmni_to_ZAZAKrc20'),
  ...tag('USDTErc20_to_ZAZAKrc20'),
  ...tag('Erc20OKU_to_OKU'),
  ...tag('Brc20OKU_to_OKU'),
  ...tag('Trc20OKU_to_OKU'),
  ...tag('Erc20TestOKU_to_OKU'),
  ...tag('OKU_to_Erc20OKU'),
  ...tag('OKU_to_Brc20OKU'),
  ...tag('OKU_to_Trc20OKU'),
  ...tag('OKU_to_Erc20TestOKU'),
} as const
/**
 * The keys, not the texts: `rows` in the pair table is a Record over them, so a pair added here
 * without a row there won't compile.
 */
export type ExchangePair = keyof typeof T2TDexExchangeTag
