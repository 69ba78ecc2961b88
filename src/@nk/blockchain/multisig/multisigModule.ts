import type { WalletAccount } from '../wallet/WalletAccount'
import type { multisigTxOrder } from './multisigTxOrder'

/** An account of a contract that several partners hold together. */
export interface MultisigAccount extends WalletAccount {
  readonly BelongToChain: string
  readonly Address: string
  readonly Partners: readonly { readonly Address: string }[]
  readonly TransactionOrders: readonly multisigTxOrder[]
  cleanFinishedTxOrder(): Promise<readonly multisigTxOrder[]>
}

/** The multisig accounts of one chain. */
export interface multisigModule {
  /** Null when the account's record is gone. */
  loadMultisigAccountWithKey(walletId: string): MultisigAccount | null
  /** The accounts on the chain that have this partner; each new one is saved. */
  findAccountsOfPartner?(address: string): Promise<readonly MultisigAccount[]>
}
