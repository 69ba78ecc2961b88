import { fieldsOf, rowsOf, tagOf, textOf } from '@core/fields'
import { _t, BlockchainDef } from '@core/globals'
import type { HashRequest } from '@nk/blockchain/chain/bitcoin/checkRequest'
import type { MultiSigBTC } from '@nk/blockchain/chain/bitcoin/coin/MultiSigBTC'
import type { TransactionMultiSigBTC } from '@nk/blockchain/chain/bitcoin/coin/TransactionMultiSigBTC'
import type { MultiKeyTRX, PartnerKey } from '@nk/blockchain/chain/tron/coin/multiKey'
import type { MultiKeyTransfer } from '@nk/blockchain/chain/tron/coin/multiKeyTransfers'
import type { ParsedMessage } from './coder'
import type { Envelope } from './payload'
import { MULTISIG_FUNCTION, typeIndexOfChain } from './protocol'

// What the partners of a Bitcoin M-of-N address or of a TRON multi-key account show each other

export type SharedCoin = MultiSigBTC | MultiKeyTRX
export type PendingPayment = TransactionMultiSigBTC | MultiKeyTransfer

export interface SharedBitcoin {
  readonly address: string
  readonly signTotal: number
  readonly redeemScript: string
  readonly tag: string
  readonly partners: readonly { readonly pub: string; readonly tag: string }[]
}
export interface SharedTron {
  readonly address: string
  readonly threshold: number
  readonly keys: readonly PartnerKey[]
  readonly activeId: number
}

export const sharedBitcoin = (coin: MultiSigBTC): SharedBitcoin => ({
  address: coin.Address ?? '',
  signTotal: coin.SignTotal,
  redeemScript: coin.RedeemScript,
  tag: coin.Tag ?? '',
  partners: coin.Partners.map(({ PublicKey, Tag }) => ({ pub: PublicKey ?? '', tag: Tag ?? '' })),
})
export const sharedTron = (coin: MultiKeyTRX): SharedTron => {
  return { address: coin.Address ?? '', keys: coin.Keys, threshold: coin.Threshold, activeId: coin.ActiveId }
}

/** Null for a coin that lacks something. */
function share(coin: SharedCoin): Envelope | null {
  const coinType = typeIndexOfChain(coin.BelongToChain)
  const message = (data: object) => ({ function: MULTISIG_FUNCTION.SHARE, data: { ...data, coinType } })
  if ('Keys' in coin) return coin.Address && coin.Keys.length > 0 ? message(sharedTron(coin)) : null
  const { partners, ...info } = sharedBitcoin(coin)
  if (partners.length === 0 || !Object.values(info).every(Boolean)) return null
  const publicKeyEntities = partners.map((partner) => ({ coinType, ...partner }))
  return message({ ...info, ownerTotal: partners.length, publicKeyEntities })
}

function request(payment: PendingPayment): Envelope {
  const { Amount: amount, FromAddress: from, ToAddress: to, hashUnSignPairs, Coin: coin } = payment
  const toSign =
    'TxFee' in payment ? { fee: payment.TxFee, hashSignPairs: hashUnSignPairs } : { fee: '0', hashUnSignPairs }
  const names = { coinType: typeIndexOfChain(payment.BelongToChain), decimal: coin?.Decimal, symbol: coin?.Symbol }
  return { function: MULTISIG_FUNCTION.UNSIGNED, data: { amount, from, to, ...names, ...toSign } }
}

/** The request once more, with the partner's signatures. */
export function signedAnswer(signData: unknown, hashSignPairs: string | readonly object[]): object {
  const { amount, coinType, fee, from, to, decimal, symbol, hashUnSignPairs } = fieldsOf(signData)
  return { amount, coinType, fee, from, hashSignPairs, to, decimal, symbol, hashUnSignPairs }
}

export const partnerMessages = {
  share,
  request,
  answer: (data: object): Envelope => ({ function: MULTISIG_FUNCTION.SIGNED, data }),
}

// Reading. The members get their types here; whether they fit together is for the chain's helper to say

export function readShare(data: unknown): SharedBitcoin | SharedTron | null {
  const { chain, signTotal, redeemScript, tag, publicKeyEntities, threshold, keys, activeId, ...rest } = fieldsOf(data)
  const address = textOf(rest.address)
  if (chain === BlockchainDef.CHAIN_NAME.Tron) {
    const holders = rowsOf(keys).map(({ Address, Weight }) => ({
      Address: textOf(Address),
      Weight: Number(Weight) || 1,
    }))
    return { address, threshold: Number(threshold) || 0, keys: holders, activeId: Number(activeId) }
  }
  if (chain !== BlockchainDef.CHAIN_NAME.Bitcoin) return null
  // A partner without a label could not be stored
  const partners = rowsOf(publicKeyEntities).map((row) => {
    return { pub: textOf(row.pub), tag: tagOf(row.tag) || textOf(row.pub).slice(0, 10) }
  })
  return { address, signTotal: Number(signTotal) || 0, redeemScript: textOf(redeemScript), tag: tagOf(tag), partners }
}

/** Null unless it has whole amounts and a hash for at least one input. */
export function readHashRequest(data: unknown): (HashRequest & { readonly from: string }) | null {
  const { from, to, hashSignPairs: pairs, ...rest } = fieldsOf(data)
  const [amount, fee] = [String(rest.amount), String(rest.fee)]
  const hashSignPairs = rowsOf(pairs).map(({ hash }) => ({ hash: textOf(hash) }))
  const hasHashes = hashSignPairs.length > 0 && hashSignPairs.every(({ hash }) => /^[\da-f]{64}$/.test(hash))
  if (!hasHashes || ![amount, fee].every((sum) => /^\d{1,16}$/.test(sum))) return null
  return { from: textOf(from), to: textOf(to), amount, fee, hashSignPairs }
}

export function isAnswerTo(payment: PendingPayment, { data }: ParsedMessage): boolean {
  const { hashSignPairs, hashUnSignPairs } = fieldsOf(data)
  if (!('TxFee' in payment)) return hashUnSignPairs === payment.hashUnSignPairs
  return rowsOf(hashSignPairs)[0]?.hash === payment.hashUnSignPairs[0]?.hash
}

/** Adds a partner's signature to the payment. Answers with what the user should read about one that is not taken. */
export function takeAnswer(payment: PendingPayment, { function: name, data }: ParsedMessage): string | null {
  if (name !== MULTISIG_FUNCTION.SIGNED) return null
  const { hashSignPairs, hashUnSignPairs } = fieldsOf(data)
  if ('TxFee' in payment) {
    const pairs = rowsOf(hashSignPairs).map(({ hash, sign }) => ({ hash: textOf(hash), sign: textOf(sign) }))
    return payment.addHashSignedPair(pairs).msg
  }
  if (hashUnSignPairs !== payment.hashUnSignPairs) return _t('MultiSigBTC.invalidData')
  return payment.addHashSignedPair(textOf(hashSignPairs)).msg
}
