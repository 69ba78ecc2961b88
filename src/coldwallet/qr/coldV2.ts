/*
 * Builds the messages that versions 2 and 3 of the protocol send to an offline device, and
 * prepares the device's answers for the app. A writer looks up the payment's kind in its request
 * table, lets that row shape the transaction, and onChain wraps the result with the number of its
 * chain; null at either step means there is no message to show. Reading goes the other way:
 * rebuildV2 picks an action by function name, and for a signed transaction signedAnswer derives
 * the kind from the chain number and lifts the contents of rawTx to the top level.
 */
import { type Fields, fieldsOf, isFields, rowsOf, textOf } from '@core/fields'
import { AppConfig, BlockchainDef } from '@core/globals'
import { Tools } from '@core/tools'
import { isNamed } from '@nk/blockchain/coin/blockchainCoinTools'
import type { ChainKey } from '@nk/blockchain/chain/chains'
import type { NftTransfer } from '@nk/blockchain/chain/evm/nftTx'
import type { ParsedMessage } from './coder'
import { xrpTransfer } from './coldV1'
import { decoy, fourPrices, gasOf, input, isOneOf, omniToken } from './payload'
import { stableTokenText, tokenNames } from './payload'
import type { Coin, Key, Output, Payment, Writer } from './payload'
import { chainNameOfTypeIndex, COLD_FUNCTION as F, MULTISIG_FUNCTION, NorvikQRCodeAction } from './protocol'
import { typeIndexOfChain } from './protocol'

// From version 2 on there is one message of each kind, and the chain travels inside it. Version 3 adds rows

const extrasKey = () => Tools.keyOf(AppConfig.Settings.codes.deviceExtras)

/** The proxy and store contracts of a stable token, or null. */
export function parseExtData(ext: unknown): Fields | null {
  // Undoes the ext member that tokenDetail writes, so both must use the same extrasKey and the
  // layout of stableTokenText.
  const { stableTokenInfo } = fieldsOf(Tools.JSONParse(Tools.AESDecrypt(textOf(ext), extrasKey())))
  return isFields(stableTokenInfo) ? stableTokenInfo : null
}

const hasStandard = (coin: Coin, ...keys: Key<'COIN_CONTRACT_VERSION'>[]) =>
  isOneOf(coin.Contract, 'COIN_CONTRACT_VERSION', keys)

/**
 * How a token is described to the device, or null when this version has no form for it. A TRC20
 * token gives null in version 2, but its names and contract in version 3. A stable token also
 * carries its proxy and store contracts, enciphered in ext.
 */
function tokenDetail(coin: Coin, version: number): object | null {
  const plain = { ...tokenNames(coin), contract: coin.ShowContractAddress }
  if (hasStandard(coin, 'ERC20', 'KRC20', 'JXRC20', 'YRC20')) return plain
  if (hasStandard(coin, 'TRC20', 'BRC20', 'HRC20')) return version > 2 ? plain : null
  if (hasStandard(coin, 'OMNI')) return omniToken(coin)
  if (!hasStandard(coin, 'ETHST', 'KEPXST', 'JXST', 'YCST')) return null
  const proxy = coin.ShowProxyContractAddress ?? coin.ProxyContractAddress
  const store = coin.ShowStoreContractAddress ?? coin.StoreContractAddress
  return { ...plain, ext: Tools.AESEncrypt(stableTokenText(proxy, store), extrasKey()) }
}

/** Only OKU's outputs know these: newly mined ones can't be spent yet. */
const maturity = ({ ConfirmBlock, isCoinBase }: Output) => ({ confirmed: ConfirmBlock, isCoinBase })
const moneroOutput = (output: Output) => {
  const { Piconero: amount, OutIndex: index, TransactionPublicKey: txPubKey } = output
  return { amount, ...decoy(output), index, txPubKey }
}

/**
 * The part of a balance message that depends on the chain. Coins matched by name come first;
 * whatever is left is tried as a token, and null means there is nothing to add.
 */
function balanceDetail(coin: Coin, version: number): object | null {
  const { UnspentCrystal: outputs = [], Nonce: nonce } = coin
  // A function, so the list is built only in the branches that send it.
  const utxos = () => outputs.map((output) => ({ ...input(output), block: output.BlockNumber, ...maturity(output) }))
  if (isNamed(coin, 'MultiSigBTC')) return { utxos: utxos(), isToken: false, isMulti: true, tag: coin.Tag || undefined }
  // A key position of 0 becomes undefined, which JSON leaves out.
  if (isNamed(coin, 'BTC', 'BCH', 'BCHA', 'BSV', 'LTC', 'NMC', 'OKU', 'DOGE', 'ZEC'))
    return { utxos: utxos(), pubPos: coin.PublicKeyPos || undefined }
  if (isNamed(coin, 'ETH', 'RUDA', 'JXC', 'YCoin', 'DOT', 'BNB', 'BSC', 'HT')) return { nonce }
  if (isNamed(coin, 'XRP')) return { sequence: coin.Sequence }
  if (isNamed(coin, 'XMR')) return { utxos: outputs.map(moneroOutput) }
  const token = tokenDetail(coin, version)
  return token && { nonce, token }
}

/**
 * The base of coin, token and NFT requests. The latter two spread it first and then override
 * members, so their order matters. Without a known network, the chain id is 1.
 */
function accountTransfer(tx: Payment) {
  const { ShowFromAddress: from, ShowToAddress: to, RunInNetwork } = tx
  return { from, to, ...gasOf(tx), nid: RunInNetwork?.ChainID ?? 1, isToken: false }
}
function tokenTransfer(tx: Payment) {
  const { TokenSymbol: symbol, TokenDecimal: decimal, ShowContractAddress: contract } = tx
  return { ...accountTransfer(tx), isToken: true, token: { name: tx.Coin?.Name ?? symbol, symbol, decimal, contract } }
}
/** Devices know no NFTs, but they sign calls. */
function nftTransfer(tx: Payment) {
  const { ShowContractAddress: to } = tx
  // Replaces the receiver by the contract and the amount by 0, because what moves is told by the
  // encoded call.
  return { ...accountTransfer(tx), to, amount: '0', data: (tx as object as NftTransfer).encodeContractData() }
}
function outputTransfer(tx: Payment) {
  const { FromAddress: from, ToAddress: to, Amount: amount, TxFee: fee, FeeRate: feeRate } = tx
  const unspents = tx.InputCrystals?.map((output) => ({ ...input(output), ...maturity(output) }))
  const coin: Coin | null = tx.Coin
  // The payment's own position goes before the coin's, and 0 counts as not given: 0 and 3 yield 3,
  // while 0 and 0 leave the member out.
  const publicKeyPos = tx.PublicKeyPos || coin?.PublicKeyPos || undefined
  return { from, to, amount, change: from, fee, feeRate, unspents, isToken: false, publicKeyPos }
}
function omniTransfer(tx: Payment) {
  const { FromAddress: from, ToAddress: to, OmniTokenAmount: amount, TxFee: fee, Coin: coin } = tx
  const token = coin ? omniToken(coin) : { name: 'Omni token', propertyid: 31, symbol: 'Omni', decimal: 8 }
  return { from, to, amount, change: from, fee, unspents: tx.InputCrystals?.map(input), isToken: true, token }
}
function moneroTransfer(tx: Payment) {
  const { FromAddress: from, ToAddress: to, Amount: amount, FeeRate: feeRate } = tx
  // Outputs to spend carry amount, index and transaction key besides the three members of decoy;
  // the mixed-in ones carry those three alone.
  const [unspentOuts, mixinOuts] = [tx.UTXO?.map(moneroOutput), tx.MixinUtxo?.map(decoy)]
  return { from, to, amount, changeAddress: from, feeRate, unspentOuts, mixinOuts }
}

/**
 * A row holds the transaction kinds it serves and the function that shapes them. That function
 * returns null for a payment this version can't express.
 */
type Request = readonly [kinds: readonly Key<'TX_TYPE'>[], data: (tx: Payment) => object | null]
const evmCoins = ['ETHTX', 'KEPXTX', 'JXCTX', 'YCTX'] as const

const requestsV2: readonly Request[] = [
  // Call data has no place here: the device would sign another transaction
  [evmCoins, (tx) => (tx.ContractData ? null : accountTransfer(tx))],
  [['ERC20TX', 'KRC20TX', 'KSTTX', 'JXRC20TX', 'JXSTTX', 'YRC20TX', 'YCSTTX'], tokenTransfer],
  [
    ['BTCTX', 'BCHTX', 'BCHATX', 'LTCTX', 'BSVTX', 'NMCTX', 'OKUTX', 'DOGETX', 'ZECTX', 'MultiSigBTCTX'],
    outputTransfer,
  ],
  [['OMNITX'], omniTransfer],
  [['XRPTX'], xrpTransfer],
  [['XMRTX'], moneroTransfer],
]
/**
 * The first matching row wins, so the new rows must stand before those of version 2. An ETHTX with
 * call data meets the row that passes it on as data; behind requestsV2 it would meet the one that
 * returns null.
 */
const requestsV3: readonly Request[] = [
  [
    [...evmCoins, 'BSCTX', 'HTTX', 'TRXTX', 'DOTTX', 'BNBTX', 'SOLTX'],
    (tx) => ({ ...accountTransfer(tx), data: tx.ContractData || undefined }),
  ],
  [['ERC721TX', 'ERC1155TX', 'BRC721TX', 'BRC1155TX'], nftTransfer],
  [['ESTTX', 'BRC20TX', 'HRC20TX', 'TRC20TX'], tokenTransfer],
  ...requestsV2,
]

/** Null for a chain that messages have no number for. */
const onChain = (name: string, chain: string, data: object | null | undefined) => {
  // Compared with null, so that a chain number of 0 would still count.
  const type = typeIndexOfChain(chain)
  return type !== null && data ? { function: name, data: { type, ...data } } : null
}

function writer(version: 2 | 3): Writer {
  const requests = version === 2 ? requestsV2 : requestsV3
  // A null kind matches no row, because isOneOf is false for an empty text.
  const requestFor = (kind: string | null) => requests.find(([kinds]) => isOneOf(kind, 'TX_TYPE', kinds))
  return {
    balance(coin) {
      const { BelongToChain, ShowAddress: address, isGasToken, Balance } = coin
      const detail = balanceDetail(coin, version)
      // A null detail spreads to nothing, so the message still goes out with address and balance.
      // The spread stays last to let a detail's own isToken win, as for MultiSigBTC.
      return onChain(F.BALANCE, BelongToChain, {
        address,
        isToken: !isGasToken,
        balance: Balance.minimumUnit,
        ...detail,
      })
    },
    signRequest(tx, context) {
      const data = requestFor(tx.TxType)?.[1](tx)
      // Version 2 leaves the signer's context out. In version 3 it is spread last and wins over
      // members of the same name.
      return onChain(F.REQUEST_SIGN_TX, tx.BelongToChain, data && { tx: { ...data, ...(version > 2 && context) } })
    },
    // Looks at the kind alone: it is true for ETHTX in version 2, though signRequest gives null
    // once that payment has call data.
    signs: (kind) => !!requestFor(kind),
    gasPrices: (chain, prices) => onChain(F.GAS_FEE, chain, fourPrices(prices)),
    token(coin) {
      const token = tokenDetail(coin, version)
      return onChain(F.ADD_CONTRACT, coin.BelongToChain, token && { token })
    },
    hashRequest: (chain, hash, contract) =>
      onChain(F.REQUEST_SIGN_HASH, chain, { hash, contract: contract || undefined }),
    verifyResponse: (data) => ({ function: F.VERIFY_RESPONSE, data }),
  }
}
export const writerV2 = writer(2)
export const writerV3 = writer(3)

// Reading

const actions = new Map<string | undefined, string>([
  [F.WALLET, NorvikQRCodeAction.BindCSWallet],
  [F.RESPONSE_SIGN_HASH, NorvikQRCodeAction.MessageSignHash],
  [F.OTA_CHECK, NorvikQRCodeAction.CheckCSWalletOta],
  [F.VERIFY_REQUEST, NorvikQRCodeAction.VerifyCSWalletGenuine],
  [F.REQUEST_DECOYS, NorvikQRCodeAction.ReqXmrMixinUtxo],
  [F.RESPONSE_KEY_IMAGES, NorvikQRCodeAction.ResXmrUtxoKeyImage],
])

/**
 * For each chain the kind of a signed coin transfer, then that of a token transfer if it has one
 * here.
 */
const signedKinds: { readonly [K in ChainKey]?: readonly [coin: Key<'TX_TYPE'>, token?: Key<'TX_TYPE'>] } = {
  Ethereum: ['ETHTX', 'ERC20TX'],
  Bitcoin: ['BTCTX', 'OMNITX'],
  DARUViduv: ['KEPXTX', 'KRC20TX'],
  VEZavov: ['JXCTX', 'JXRC20TX'],
  Tron: ['TRXTX', 'TRC20TX'],
  YChain: ['YCTX', 'YRC20TX'],
  BitcoinCash: ['BCHTX'],
  BitcoinCashA: ['BCHATX'],
  Litecoin: ['LTCTX'],
  BitcoinSV: ['BSVTX'],
  Ripple: ['XRPTX'],
  Monero: ['XMRTX'],
  NameCoin: ['NMCTX'],
  DOVUruv: ['OKUTX'],
  Polkadot: ['DOTTX'],
  Binance: ['BNBTX'],
  Dogecoin: ['DOGETX'],
  Zcash: ['ZECTX'],
  BinanceBSC: ['BSCTX'],
  HecoChain: ['HTTX'],
  Solana: ['SOLTX'],
}
/** Their answers name senders and receivers in lists. */
const listed: readonly unknown[] = ['BTCTX', 'BCHTX', 'BCHATX', 'LTCTX', 'BSVTX', 'NMCTX', 'OKUTX', 'MultiSigBTCTX']

/**
 * Goes from chain number to chain name to key to kinds. On Ethereum isToken gives ERC20TX; on
 * Bitcoin isToken gives OMNITX, and isMulti without it MultiSigBTCTX. A chain without a token kind
 * falls back to its coin, and an unlisted chain gives undefined.
 */
function kindOfAnswer(type: unknown, { isToken, isMulti }: Fields): Key<'TX_TYPE'> | undefined {
  const chain = chainNameOfTypeIndex(type)
  const key = (Object.keys(signedKinds) as ChainKey[]).find((each) => BlockchainDef.CHAIN_NAME[each] === chain)
  const [coin, token] = (key && signedKinds[key]) ?? []
  if (isToken && token) return token
  return isMulti && coin === 'BTCTX' ? 'MultiSigBTCTX' : coin
}

export const keyImage = ({ index, txPubKey, keyImage: image }: Fields) => {
  return { OutIndex: index, TransactionPublicKey: txPubKey, SpendKeyImage: image }
}

function signedAnswer(data: Fields, rawTx: Fields): Fields {
  const kind = kindOfAnswer(data.type, rawTx)
  // For kinds outside the list this is false, which spreads to nothing below and leaves from and
  // to as they came.
  const parties = listed.includes(kind) && { from: [rawTx.from], to: [rawTx.to] }
  const spent = (kind === 'XMRTX' ? rowsOf(rawTx.spent) : []).map((row) => {
    return {
      Piconero: row.amount,
      PublicKey: row.publicKey,
      GlobalIndex: row.globalIndex,
      RCT: row.rct,
      ...keyImage(row),
    }
  })
  const txType = (kind && BlockchainDef.TX_TYPE[kind]) ?? null
  // Later spreads win: rawTx overrides the envelope's members, and parties must come last to
  // replace the single from and to of rawTx with lists.
  return { ...data, txType, ...(spent.length > 0 && { InputCrystalInfos: spent }), ...rawTx, ...parties }
}

/** Gives a message its action, and a signed transaction one form. Null for one that lacks what its kind must hold. */
export function rebuildV2(message: ParsedMessage): ParsedMessage | null {
  const { function: name, data } = message
  if (name === F.SEND_RAW_TX || name === F.RESPONSE_SIGN_TX) {
    if (!isFields(data) || !isFields(data.rawTx)) return null
    return { ...message, data: signedAnswer(data, data.rawTx), action: NorvikQRCodeAction.SendRawTx }
  }
  // These carry the chain number as coinType instead of type; the chain's name is added beside it.
  if (name === MULTISIG_FUNCTION.SHARE || name === MULTISIG_FUNCTION.UNSIGNED)
    return isFields(data) ? { ...message, data: { ...data, chain: chainNameOfTypeIndex(data.coinType) } } : null
  // A function missing from the map leaves the action undefined.
  return { ...message, action: actions.get(name) }
}
