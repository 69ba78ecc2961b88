import type { WalletAccount } from '../wallet/WalletAccount'
import type { BlockChainCoin } from '../coin/BlockChainCoin'
import type { multisigTxOrder } from './multisigTxOrder'

/** An account of a contract that several partners hold together. */
export interface MultisigAccount extends WalletAccount {
  readonly BelongToChain: string
  readonly Address: string
  readonly Partners: readonly { readonly Address: string }[]
  readonly TransactionOrders: readonly multisigTxOrder[]
  cleanFinishedTxOrder(): Promise<readonly multisigTxOrder[]>
  readonly ShowName: string
  /** The chain's main coin, as the account holds it. */
  readonly ShowToken: BlockChainCoin | null
  /** The chain knows the account's contract. */
  readonly isConfirmed: boolean
  /** Asks the chain, and keeps the answer. */
  updateConfirmedState(): Promise<boolean>
  /** Takes partners and threshold over from the contract. */
  updateMultisigPartnerSetting(): Promise<unknown>
}

/** The multisig accounts of one chain. */
export interface multisigModule {
  /** Null when the account's record is gone. */
  loadMultisigAccountWithKey(walletId: string): MultisigAccount | null
  /** The accounts on the chain that have this partner; each new one is saved. */
  findAccountsOfPartner?(address: string): Promise<readonly MultisigAccount[]>
}
