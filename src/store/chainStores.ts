import { int, opt, text, type RecordTypes } from './recordManager'
import { coin, utxoHolding } from './layouts/holding'
import { transaction, tx, utxo } from './layouts/transaction'

const publicKeyPosition = { PublicKeyPos: opt(text) }

/** Files of single chains: schema version, which rises whenever the types change, and record types. */
export const okuChainDB = {
  CoinOKU: coin({ ...utxoHolding, ...publicKeyPosition, KeyType: int(0) }),
  TransactionOKU: transaction({ ...tx, ...utxo, ...publicKeyPosition, KeyType: int(0), Version: int(1) }),
} satisfies RecordTypes
