/** The forms in which the library takes a key. iOS hands a long public key over in pieces. */
export type OKULibraryKey = { type: number; priKey: string } & ({ pubKey: string } | { pubKeyArray: string[] })

export interface OKULibraryKeys {
  address: string
  type: number
  priKey: string
  priKeyStr: string
  pubKey: string
  pubKeyStr: string
}

/** An output that may be spent. `height` counts confirmations, whatever its name says. */
export interface OKUInput {
  owner: string
  height: number
  txHash: string
  value: string
  index: number
  isCoinBase: boolean
  script?: string
}

/** A wanted output. At most one of them takes whatever is left. */
export type OKUTarget = { address: string } & ({ amount: string } | { isPayAll: true })

export interface OKUOutput {
  OwnerAddress: string
  Satoshis: string
}
export interface OKUSelection {
  OutputCrystals: OKUOutput[]
  fee: string
}
export interface OKUSignedTransaction {
  RawTxData: string
  Hash: string
  TxFee: string
  InputCrystals: { TransactionHash: string; OutIndex: number }[]
  OutputCrystals: (OKUOutput & { Script: string; OutIndex: number })[]
}

/** A refusal has its reason in `message`. */
export type OKUResult<Data> = { error: false; message?: string; data: Data } | { error: true; message: string }

/** The native library with the signature schemes of the OKU chain. A browser has none. */
export interface OKUSignature {
  /** The same seed and key type always give the same keys. */
  createKeyWithSeed(seed: Uint8Array, keyType: number): Promise<OKULibraryKeys>
  getSupportedKeyTypes(): unknown
  signMessage(
    message: string,
    key: OKULibraryKey,
  ): Promise<OKUResult<{ SignedMessage: string; SignerAddress: string; SignerPubKey: string }>>
  verifySignedMessage(
    message: string,
    signedMessage: string,
    publicKey: string,
  ): Promise<{ isVerify: true; data: { SignerAddress: string } } | { isVerify: false; message: string }>
  validateAddress(address: string, isTestnet: boolean): boolean
  /** `feeRate` is for one byte. It is 0 where no server recommends one: the library then settles a fee that nodes take. */
  selectCoins(
    targets: readonly OKUTarget[],
    inputs: readonly OKUInput[],
    feeRate: string | number,
    hasPublicKeyPos: boolean,
    keyType: number,
  ): Promise<OKUResult<OKUSelection>>
  /** `feeRate` is for a thousand bytes. */
  createTransaction(
    outputs: readonly OKUTarget[],
    inputs: readonly OKUInput[],
    key: OKULibraryKey,
    options: { pubKeyPos: string | null; feeRate: string; version: number },
  ): Promise<OKUResult<OKUSignedTransaction>>
  /** What a transaction spends and pays that was signed elsewhere. Refuses one with an input that is not signed. */
  decodeTransaction(rawTx: string): Promise<OKUResult<Omit<OKUSignedTransaction, 'TxFee'>>>
}
