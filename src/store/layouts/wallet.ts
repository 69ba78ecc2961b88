import type { NetworkMember } from '@nk/blockchain/chain/chains'
import { bool, float, int, keyList, opt, text, type Fields, type RecordType } from '../recordManager'

/** Each holds the text form of the wallet's network descriptor of one chain. */
const networks = {
  BtcNetwork: opt(text),
  EthNetwork: opt(text),
  RUDANetwork: opt(text),
  OmniNetwork: opt(text),
  BTC20Network: opt(text),
  BchNetwork: opt(text),
  BchANetwork: opt(text),
  LtcNetwork: opt(text),
  BsvNetwork: opt(text),
  XrpNetwork: opt(text),
  NmcNetwork: opt(text),
  MoneroNetwork: opt(text),
  PolkadotNetwork: opt(text),
  BinanceNetwork: opt(text),
  DogecoinNetwork: opt(text),
  ZcashNetwork: opt(text),
  BinanceBSCNetwork: opt(text),
  JXNetwork: opt(text),
  YChainNetwork: opt(text),
  DOVUruvNetwork: opt(text),
  HuobiTokenHTNetwork: opt(text),
  SolanaNetwork: opt(text),
  TronNetwork: opt(text),
  EthTestNetwork: opt(text),
  EthWNetwork: opt(text),
  EtfNetwork: opt(text),
  TavNetwork: opt(text),
  TavTestNetwork: opt(text),
  AptNetwork: opt(text),
  MaticNetwork: opt(text),
} satisfies Record<NetworkMember, unknown>

/** `UID` is what models call `WalletID`. */
const common = {
  Name: text('Wallet'),
  UID: text,
  /** Browsers keep a long record in a file of its own, which may get lost, and the words are in this one. */
  HoldingChainCoin: keyList,
  HoldingNFToken: text('[]'),
  ...networks,
  LastQRPaymentToken: opt(text),
  LastPaymentOku: opt(text),
  PinCode: opt(text),
  FilterZeroCurrency: opt(bool(false)),
  MinValueToFilterCurrency: opt(float(0)),
  /** Addresses from a backup code that are not checked yet. */
  Unverified: text('[]'),
}

const names = {
  getWallet: 'get',
  getAllWallet: 'list',
  pushWallet: 'push',
  updateWallet: 'update',
  deleteWallet: 'delete',
} as const

const wallet = <F extends Fields>(fields: F) =>
  ({ key: 'UID', fields, names }) satisfies RecordType<F, string, typeof names>

export const wallets = {
  HDWallet: wallet({
    ...common,
    UniqueTag: opt(text),
    HashSigOrder: text('[]'),
    Mnemonic: text,
    MnemonicLanguage: text('en'),
    AccountIndex: int(0),
    PasswordHash: text,
    PasswordType: opt(text),
    Passphrase: opt(text),
    BiometricsPay: opt(bool(false)),
    Remarks: opt(text),
    /** Recovered from words and a password that somebody typed, and nothing has been seen in it yet. */
    Unproven: bool(false),
  }),
  CSWallet: wallet({
    ...common,
    HashSigOrder: text('[]'),
    QRCodeVersion: int(1),
    HardwareSN: opt(text),
    HardwareModel: opt(text),
    SoftwareFlavor: opt(text),
    SoftwareVersionCode: int(0),
    SoftwareVersionName: opt(text),
    BleConnectToken: opt(text),
  }),
  OBWallet: wallet(common),
  DUDWallet: wallet({ ...common, HashSigOrder: text('[]'), NFCID: opt(text), CardID: opt(text) }),
}
