/*
 * Describes the NFTs a wallet holds and their transfers, built on the coin and transaction types
 * but looked up by token instead of address.
 */
import { bool, int, opt, text } from '../recordManager'
import { coin } from './holding'
import { evmTx, transfer } from './transaction'

const holding = {
  CompositeKey: text,
  Address: text,
  WalletID: text,
  CollectTime: opt(int),
  ContractAddress: text,
  TokenID: text,
  TokenUrl: opt(text),
  Name: text,
  Description: opt(text),
  ImageUrl: opt(text),
  Attributes: opt(text),
  ImageData: opt(text),
  ExternalUrl: opt(text),
  BackgroundColor: opt(text),
  AnimationUrl: opt(text),
  YoutubeUrl: opt(text),
  /** The keys of the transfers that were sent from here. */
  Transaction: text('[]'),
  isManuallyAdd: bool(false),
}
const criteria = [['TokenID', 'ContractAddress'], ['WalletID']]

/**
 * `criteria` must come after the spread, as it replaces the address lookups that `coin` brings.
 */
export const nft721 = { ...coin(holding), criteria }
export const nft1155 = { ...coin({ ...holding, Balance: text('0') }), criteria }
/**
 * `InnerIndex` tells apart several transfers in one transaction, which share a hash.
 */
export const nftTransfer = transfer({
  ...evmTx,
  CompositeKey: text,
  InnerIndex: int(0),
  ContractAddress: text,
  TokenID: text,
  TokenName: opt(text),
})
