import type { AssetName } from './exchangeChains.ts'

// The service's own view of its protocol. Were it shared with the app, both would agree on the same mistake

/** An order as the wallet has signed it. */
export type Message = Readonly<Record<string, string | number | null | undefined>>

export interface Family {
  seed: string
  /** The method that takes its orders. */
  create: string
  /** Under which members its messages and replies have these. */
  names: Record<'hash' | 'paid' | 'due' | 'payer' | 'receiver' | 'payout' | 'paidBlocks' | 'payoutBlocks', string>
  /** Members that only its replies have, by those of the message. */
  echoes?: Record<string, string>
  /** Who must have signed; null for the key that is made from the payer's address. */
  signer(message: Message): Message[string]
}

const OKU_SEED = 'tide-lamp-oak-river-7'
const parties = { hash: 'txHash', payer: 'paymentAddress', receiver: 'receiveAddress' }
const fixedRate = { ...parties, paid: 'usdtValue', paidBlocks: 'confirm_block_numbers' }
const mapping = {
  ...parties,
  paid: 'fromValue',
  due: 'toValue',
  payout: 'toTxHash',
  paidBlocks: 'from_confirm_block_numbers',
  payoutBlocks: 'to_confirm_block_numbers',
}

const ZAZA_SEED = 'amber-kite-stone-heron-5'
const inRuda = { receiver: 'rudaAddress', payout: 'rudaTxHash', payoutBlocks: 'ruda_confirm_block_numbers' }

export const families = {
  ycoin: {
    seed: 'quiet-hill-fern-otter-3',
    create: 'create_encrypt_usdt_mapping',
    names: { ...fixedRate, due: 'ycoinValue', payout: 'yTxHash', payoutBlocks: 'y_confirm_block_numbers' },
    signer: ({ orderType, paymentAddress, receiveAddress }) =>
      orderType === 'erc20' ? paymentAddress : receiveAddress,
  },
  zaza: {
    seed: ZAZA_SEED,
    create: 'create_encrypt_usdt_mapping',
    names: { ...fixedRate, ...inRuda, payer: 'erc20Address', due: 'zazaValue' },
    echoes: { from_rate: 'usdtRate', to_rate: 'zazaRate', from_to_rate: 'usdt2zazaRate' },
    signer: ({ erc20Address }) => erc20Address,
  },
  zazaBack: {
    seed: ZAZA_SEED,
    create: 'create_encrypt_usdt_mapping',
    names: {
      hash: 'rudaTxHash',
      paid: 'zazaValue',
      due: 'usdtValue',
      payer: 'rudaAddress',
      receiver: 'usdtAddress',
      payout: 'usdtTxHash',
      paidBlocks: 'confirm_block_numbers',
      payoutBlocks: 'usdt_confirm_block_numbers',
    },
    signer: ({ rudaAddress }) => rudaAddress,
  },
  kep: {
    seed: 'copper-finch-meadow-lake-9',
    create: 'create_encrypt_ruda_mapping',
    names: {
      ...inRuda,
      hash: 'erc20TxHash',
      paid: 'erc20Value',
      due: 'rudaValue',
      payer: 'erc20Address',
      paidBlocks: 'eth_confirm_block_numbers',
    },
    echoes: { ethTxHash: 'erc20TxHash' },
    signer: ({ erc20Address }) => erc20Address,
  },
  usdtOku: {
    seed: OKU_SEED,
    create: 'create_encrypt_usdt_mapping',
    names: { ...fixedRate, due: 'okuValue', payout: 'okuTxHash', payoutBlocks: 'oku_confirm_block_numbers' },
    signer: () => null,
  },
  burn: {
    seed: OKU_SEED,
    create: 'create_token_to_oku_mapping',
    names: mapping,
    signer: ({ paymentAddress }) => paymentAddress,
  },
  claim: { seed: OKU_SEED, create: 'create_oku_to_token_mapping', names: mapping, signer: () => null },
} satisfies Record<string, Family>

export interface Pair {
  tag: string
  family: Family
  type: string | number | undefined
  pays: AssetName
  receives: AssetName
  rate: string
  fee: string
}

const { usdtOku, burn, claim, ycoin, zaza, zazaBack, kep } = families
const zazaFromOmni = { ...zaza, names: { ...zaza.names, payer: 'btcAddress' } }
const rows: [tag: string, Family, Pair['type'], pays: AssetName, receives: AssetName, rate: string, fee: string][] = [
  ['OmniUsdtToDovuruvOKU', usdtOku, 'usdt-omni_to_oku', 'usdtOmni', 'oku', '12.5', '0.001'],
  ['Erc20Usdt2DovuruvOKU', usdtOku, 'usdt-erc20_to_oku', 'usdtErc20', 'oku', '12.5', '0.001'],
  ['Trc20Usdt2DovuruvOKU', usdtOku, 'usdt-trc20_to_oku', 'usdtTrc20', 'oku', '12.5', '0.001'],
  ['Erc20OKU_to_OKU', burn, 'erc20oku_to_oku', 'wrapped', 'oku', '1', '0'],
  ['OKU_to_Erc20OKU', claim, 'oku_to_erc20oku', 'oku', 'wrapped', '1', '0.001'],
  ['KEPErc20_to_RUDA', kep, undefined, 'kep', 'ruda', '1', '0'],
  ['USDTOmni_to_YCoin', ycoin, 'omni', 'usdtOmni', 'ycoin', '5', '0.003'],
  ['USDTErc20_to_YCoin', ycoin, 'erc20', 'usdtErc20', 'ycoin', '5', '0.003'],
  ['USDTTrc20_to_YCoin', ycoin, 'trc20', 'usdtTrc20', 'ycoin', '5', '0.003'],
  ['USDTOmni_to_ZAZAKrc20', zazaFromOmni, 0, 'usdtOmni', 'zaza', '0.995', '0'],
  ['USDTErc20_to_ZAZAKrc20', zaza, 1, 'usdtErc20', 'zaza', '0.995', '0'],
  ['ZAZAKrc20_to_USDTOmni', zazaBack, 0, 'zaza', 'usdtOmni', '0.995', '0'],
  ['ZAZAKrc20_to_USDTErc20', zazaBack, 1, 'zaza', 'usdtErc20', '0.99', '0'],
]

export const pairs = rows.map(([tag, family, type, pays, receives, rate, fee]): Pair => ({
  tag: `T2TExcTag_${tag}`,
  family,
  type,
  pays,
  receives,
  rate,
  fee,
}))
