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

export const families = {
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

const { usdtOku, burn, claim } = families
const rows: [tag: string, Family, Pair['type'], pays: AssetName, receives: AssetName, rate: string, fee: string][] = [
  ['OmniUsdtToDovuruvOKU', usdtOku, 'usdt-omni_to_oku', 'usdtOmni', 'oku', '12.5', '0.001'],
  ['Erc20Usdt2DovuruvOKU', usdtOku, 'usdt-erc20_to_oku', 'usdtErc20', 'oku', '12.5', '0.001'],
  ['Trc20Usdt2DovuruvOKU', usdtOku, 'usdt-trc20_to_oku', 'usdtTrc20', 'oku', '12.5', '0.001'],
  ['Erc20OKU_to_OKU', burn, 'erc20oku_to_oku', 'wrapped', 'oku', '1', '0'],
  ['OKU_to_Erc20OKU', claim, 'oku_to_erc20oku', 'oku', 'wrapped', '1', '0.001'],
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
