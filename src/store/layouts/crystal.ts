/*
 * Describes transaction outputs for the UTXO chains. Most chains have two types: one that also
 * records how an output was spent, and a shorter one for unspent outputs. Both are found by
 * transaction hash and output index.
 */
import { bool, int, opt, text, type Fields, type Names, type RecordType } from '../recordManager'

/** An output of a transaction. */
const output = {
  CompositeKey: text,
  OwnerAddress: text,
  TransactionHash: text,
  OutIndex: int,
  Script: opt(text),
  BlockNumber: opt(int(0)),
}
/**
 * The amount is added here and not in `output`, because `CrystalNMCUTXO` builds on `output` and
 * has no `Satoshis`.
 */
const unspent = { ...output, Satoshis: text }
const crystal = {
  ...unspent,
  isSpent: opt(bool(false)),
  SpentTxHash: opt(text),
  SpentTxIndex: opt(int),
  SpentBlockNumber: opt(int),
}

const names = {
  getCrystal: 'find',
  pushCrystal: 'push',
  updateCrystal: 'update',
  deleteCrystal: 'delete',
} as const
const unspentNames = {
  getCrystalUTXO: 'find',
  pushCrystalUTXO: 'push',
  updateCrystalUTXO: 'update',
  deleteCrystalUTXO: 'delete',
} as const
/**
 * Only the lookup shares its name with the other chains; the aliases that write end in BTC.
 */
const bitcoinNames = {
  getCrystal: 'find',
  pushCrystalBTC: 'push',
  updateCrystalBTC: 'update',
  deleteCrystalBTC: 'delete',
} as const

/**
 * The type parameters keep each caller's own fields and aliases, which one common type would blur.
 */
const type = <F extends Fields, N extends Names>(fields: F, aliases: N) =>
  ({
    key: 'CompositeKey',
    fields,
    names: aliases,
    criteria: [['TransactionHash', 'OutIndex']],
    several: true,
  }) satisfies RecordType<F, string, N>

export const crystals = {
  CrystalBTC: type(crystal, bitcoinNames),
  CrystalUTXO: type(unspent, unspentNames),
  CrystalBCH: type(crystal, names),
  CrystalBCHUTXO: type(unspent, unspentNames),
  CrystalBCHA: type(crystal, names),
  CrystalBCHAUTXO: type(unspent, unspentNames),
  CrystalLTC: type(crystal, names),
  CrystalLTCUTXO: type(unspent, unspentNames),
  CrystalBSV: type(crystal, names),
  CrystalBSVUTXO: type(unspent, unspentNames),
  CrystalNMCUTXO: type(
    {
      ...output,
      Swartz: text,
      Message: opt(text),
      ScriptSig: opt(text),
      Sequence: opt(text),
      TxInWitness: opt(text),
      ReqSigs: opt(text),
      Type: opt(text),
    },
    unspentNames,
  ),
}
