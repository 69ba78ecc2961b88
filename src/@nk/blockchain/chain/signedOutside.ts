import type { BlockchainTransaction } from '../coin/BlockchainTransaction'
import { chainAddressToMachineAddress, createCoinTransactionForType } from './blockchainTools'

/** What an offline device answers to a request to sign. */
export interface SignedTxInfo {
  readonly txType: string
  readonly walletID: string
  readonly txHash: string
  readonly txHex: string
  readonly networkID?: number
  readonly from: string | readonly string[]
  readonly to: string | readonly string[]
  readonly amount: string
  readonly nonce?: number
  readonly token?: {
    readonly contract: string
    readonly name: string
    readonly symbol: string
    readonly decimal: number
  }
}

/**
 * The transaction that an offline device signed; null for a kind that the build doesn't know. The fields are the device's own
 * words: what the phone has asked for is taken by `takeSigned`, which reads the signed bytes.
 */
export function createTransactionFromQRCodeTxObj(info: SignedTxInfo): BlockchainTransaction | null {
  const transaction = createCoinTransactionForType(info.txType)
  if (!transaction) return null
  const { token } = info
  const addresses = (given: string | readonly string[]) =>
    [given].flat().map((one) => chainAddressToMachineAddress(transaction.BelongToChain, one))
  const crystals = (given: string | readonly string[]) => addresses(given).map((OwnerAddress) => ({ OwnerAddress }))
  transaction.initWithSourceData({
    WalletID: info.walletID,
    Hash: info.txHash,
    RawTxData: info.txHex,
    NetworkID: info.networkID ?? 0,
    Time: Date.now(),
    FromAddress: addresses(info.from)[0],
    ToAddress: addresses(info.to)[0],
    // Screens name senders and receivers by these, where outputs are spent
    InputCrystals: crystals(info.from),
    OutputCrystals: crystals(info.to),
    Amount: info.amount,
    Nonce: info.nonce,
    ...(token && {
      ContractAddress: chainAddressToMachineAddress(transaction.BelongToChain, token.contract),
      TokenName: token.name,
      TokenSymbol: token.symbol,
      TokenDecimal: token.decimal,
    }),
  })
  return transaction
}
