import { isFields, textOf } from '@core/fields'
import { BlockchainDef } from '@core/globals'
import { Tools } from '@core/tools'
import type { ParsedMessage } from './coder'
import { fourPrices, gasOf, input, isOneOf, omniToken, stableTokenText } from './payload'
import type { Coin, Key, Payment, Writer } from './payload'
import { COLD_FUNCTION, coinChainID, NorvikQRCodeAction, typeIndexOfChain } from './protocol'

// The first version of the devices' codec names its messages by chain

const owner = (coin: Coin) => ({ walletID: coin.BelongToWallet?.WalletID })
const sourceAddress = (coin: Coin) => coin.PrimarySourceAddress || coin.ShowAddress
const chainID = (coin: Coin) => coin.ChainID || coinChainID(coin)

const balance = (coin: Coin, token: unknown, address: unknown) => {
  return { ...owner(coin), token, address, balance: coin.Balance.minimumUnit }
}
const withOutputs = (coin: Coin, address: unknown = coin.ShowAddress) => ({
  ...balance(coin, coin.Symbol, address),
  unspentList: coin.UnspentCrystal?.map((output) => ({ ...input(output), block: output.BlockNumber })),
})
const withCashOutputs = (coin: Coin) => withOutputs(coin, coin.CashAddress)
const withNonce = (coin: Coin, address = sourceAddress(coin), token: unknown = coin.Symbol) => {
  return { ...balance(coin, token, address), nonce: coin.Nonce }
}
const contractToken = (coin: Coin, contract: unknown, contractAddress: unknown = coin.ContractAddress) => {
  const { Name: name, Symbol: symbol, Decimal: decimal } = coin
  return { chainID: chainID(coin), name, contract, contractAddress, symbol, decimal }
}

type Row<K, Model> = readonly [keys: readonly K[], name: string, data: (model: Model) => object | null]

/** Only for main coins: a token may carry any symbol. */
const coinBalances: readonly Row<Key<'COIN_SYMBOL'>, Coin>[] = [
  [['BTC'], 'btcBalance', withOutputs],
  [['ETH'], 'ethBalance', withNonce],
  [['RUDA'], 'rudaBalance', withNonce],
  [['JXC'], 'jxcBalance', (coin) => withNonce(coin, coin.ShowAddress)],
  [['BCH'], 'bchBalance', withCashOutputs],
  [['BCHA'], 'bchaBalance', withCashOutputs],
  [['BSV'], 'bsvBalance', withOutputs],
  [['LTC'], 'ltcBalance', withOutputs],
  [['XRP'], 'xrpBalance', (coin) => ({ ...balance(coin, coin.Symbol, coin.ShowAddress), sequence: coin.Sequence })],
]
const TOKEN_BALANCE = 'erc20TokenBalance'
const tokenBalances: readonly Row<Key<'COIN_CONTRACT_VERSION'>, Coin>[] = [
  [['ERC20', 'ETHST'], TOKEN_BALANCE, (coin) => withNonce(coin, undefined, contractToken(coin, coin.Contract))],
  [['KRC20', 'KEPXST'], TOKEN_BALANCE, (coin) => withNonce(coin, undefined, contractToken(coin, 'KRC20'))],
  [
    ['JXRC20', 'JXST'],
    TOKEN_BALANCE,
    (coin) => withNonce(coin, coin.ShowAddress, contractToken(coin, 'JXRC20', coin.ShowContractAddress)),
  ],
  [['OMNI'], 'omniBalance', (coin) => balance(coin, omniToken(coin), coin.ShowAddress)],
]

const spending = (tx: Payment, change: string) => ({ change, fee: tx.TxFee, unspents: tx.InputCrystals?.map(input) })
function toReceivers(tx: Payment, form = (address: string) => address) {
  const paid = tx.OutputCrystals?.filter(({ Change }) => !Change)
  const receivers = paid?.map(({ OwnerAddress, Satoshis }) => ({ address: form(OwnerAddress!), amount: Satoshis }))
  return { from: form(tx.FromAddress), receivers, ...spending(tx, form(tx.FromAddress)) }
}
const toCashReceivers = (tx: Payment) =>
  toReceivers(tx, (address) => `bitcoincash:${tx.chain.util?.addressForms?.(address).cash.split(':').at(-1)}`)

const parties = (tx: Payment) => ({ from: tx.FromAddress, to: tx.ToAddress })
const shownParties = (tx: Payment) => ({ from: tx.ShowFromAddress, to: tx.ShowToAddress })
const gas = (tx: Payment) => ({
  ...gasOf(tx),
  nid: tx.BelongToWallet?.networks.getNetworkOfChain(tx.BelongToChain)?.ChainID,
})
/** Call data has no place in it: the device would sign another transaction. */
const coinTransfer = (tx: Payment, between = parties(tx)) => (tx.ContractData ? null : { ...between, ...gas(tx) })
const tokenTransfer = (tx: Payment, between = parties(tx), contract = tx.ContractAddress) => {
  return { ...between, contract, symbol: tx.TokenSymbol, decimal: tx.TokenDecimal, ...gas(tx) }
}

const signRequests: readonly Row<Key<'TX_TYPE'>, Payment>[] = [
  [['BTCTX'], 'requestSignBTC', toReceivers],
  [
    ['OMNITX'],
    'requestSignOMNI',
    (tx) => ({ ...parties(tx), amount: tx.OmniTokenAmount, ...spending(tx, tx.FromAddress) }),
  ],
  [['ETHTX'], 'requestSignETH', coinTransfer],
  [['ERC20TX'], 'requestSignERC20', tokenTransfer],
  [['KEPXTX'], 'requestSignRUDA', coinTransfer],
  [['KRC20TX', 'KSTTX'], 'requestSignKRC20', tokenTransfer],
  [['JXCTX'], 'requestSignJXC', (tx) => coinTransfer(tx, shownParties(tx))],
  [['JXRC20TX', 'JXSTTX'], 'requestSignJXRC20', (tx) => tokenTransfer(tx, shownParties(tx), tx.ShowContractAddress)],
  [['BCHTX'], 'requestSignBCH', toCashReceivers],
  [['BCHATX'], 'requestSignBCHA', toCashReceivers],
  [['BSVTX'], 'requestSignBSV', toReceivers],
  [['LTCTX'], 'requestSignLTC', toReceivers],
  [['XRPTX'], 'requestSignXRP', xrpTransfer],
]

const requestFor = (kind: string | null) => signRequests.find(([keys]) => isOneOf(kind, 'TX_TYPE', keys))

export function xrpTransfer(tx: Payment) {
  const tag = [null, undefined, ''].some((none) => none === tx.DestinationTag) ? undefined : Number(tx.DestinationTag)
  return { ...parties(tx), amount: tx.Amount, fee: tx.TxFee, sequence: tx.Sequence, tag }
}

function write<Model>(row: Row<unknown, Model> | undefined, model: Model) {
  if (!row) return null
  const [, name, dataOf] = row
  const data = dataOf(model)
  return data && { function: name, data }
}

export const writerV1: Writer = {
  balance: (coin) =>
    write(
      coin.Contract
        ? tokenBalances.find(([keys]) => isOneOf(coin.Contract, 'COIN_CONTRACT_VERSION', keys))
        : coinBalances.find(([keys]) => isOneOf(coin.Symbol, 'COIN_SYMBOL', keys)),
      coin,
    ),

  signRequest: (tx) => write(requestFor(tx.TxType), tx),
  signs: (kind) => !!requestFor(kind),

  gasPrices(chain, prices) {
    const { DARUViduv, VEZavov } = BlockchainDef.CHAIN_NAME
    const names: Readonly<Record<string, string>> = { [DARUViduv]: 'kepxGasPrice', [VEZavov]: 'jxcGasPrice' }
    const data = fourPrices(prices)
    return data && { function: names[chain] ?? 'gasPrice', data }
  },

  token(coin) {
    const { Name: token, Contract: contract, ContractAddress: contractAddress, Symbol: symbol, Decimal: decimal } = coin
    const hasParts = isOneOf(contract, 'COIN_CONTRACT_VERSION', ['KEPXST', 'JXST'])
    const ext = hasParts ? stableTokenText(coin.ProxyContractAddress, coin.StoreContractAddress) : undefined
    const data = { chainID: chainID(coin), token, contract, contractAddress, symbol, decimal, ext }
    return { function: COLD_FUNCTION.ADD_CONTRACT, data }
  },

  hashRequest(chain, hash, contract) {
    if (!isV1TokenChain(chain)) return null
    const data = { cType: typeIndexOfChain(chain), hash, contract: contract || undefined }
    return { function: COLD_FUNCTION.REQUEST_SIGN_HASH, data }
  },
}

/** The chains whose contracts the first devices know. */
export function isV1TokenChain(chain: string): boolean {
  const { Ethereum, DARUViduv, VEZavov } = BlockchainDef.CHAIN_NAME
  return [Ethereum, DARUViduv, VEZavov].some((known) => known === chain)
}

// Reading

interface Signed {
  readonly kind: Key<'TX_TYPE'>
  readonly hex?: (text: string) => string
  /** The member that marks a token's transfer, and the kind of that. */
  readonly token?: readonly [flag: string, kind: Key<'TX_TYPE'>]
}
const { addHexHeader: add, removeHexHeader: remove } = Tools
const omni: Signed = { kind: 'OMNITX', hex: remove }

/** By what follows "sendRawTx" or "responseSign" in the function's name. */
const signedKinds: Readonly<Record<string, Signed | undefined>> = {
  BTC: { kind: 'BTCTX', hex: remove },
  USDT: omni,
  OMNI: omni,
  ETH: { kind: 'ETHTX', hex: add, token: ['isEthToken', 'ERC20TX'] },
  RUDA: { kind: 'KEPXTX', hex: add, token: ['isToken', 'KRC20TX'] },
  JXC: { kind: 'JXCTX', hex: add, token: ['isToken', 'JXRC20TX'] },
  BCH: { kind: 'BCHTX', hex: remove },
  BCHA: { kind: 'BCHATX', hex: remove },
  BSV: { kind: 'BSVTX', hex: remove },
  LTC: { kind: 'LTCTX', hex: remove },
  XRP: { kind: 'XRPTX' },
}

/** Gives a message its action, and a signed transaction one form. Null for an answer that holds nothing. */
export function rebuildV1(message: ParsedMessage): ParsedMessage | null {
  if (message.function === COLD_FUNCTION.WALLET) return { ...message, action: NorvikQRCodeAction.BindCSWallet }
  if (message.function === COLD_FUNCTION.RESPONSE_SIGN_HASH)
    return { ...message, action: NorvikQRCodeAction.MessageSignHash }
  const signed = signedKinds[/^(?:sendRawTx|responseSign)([A-Z]+)$/.exec(message.function ?? '')?.[1] ?? '']
  if (!signed) return message
  if (!isFields(message.data)) return null

  const data = { ...message.data }
  const { TX_TYPE, TOKEN_INFO } = BlockchainDef
  data.txType = TX_TYPE[signed.kind]
  for (const field of ['txHash', 'txHex'])
    if (signed.hex && textOf(data[field])) data[field] = signed.hex(textOf(data[field]))
  const usdt = signed === omni && TOKEN_INFO.OMNI?.USDT
  if (usdt) {
    data.isToken = true
    data.token = { name: usdt.Name, propertyid: usdt.PropertyID, symbol: usdt.Symbol, decimal: usdt.Decimal }
  } else if (signed.token && data[signed.token[0]]) {
    const { tokenSymbol: symbol, decimal, tokenContractAddress } = data
    data.txType = TX_TYPE[signed.token[1]]
    data.token = { name: symbol, symbol, decimal, contract: textOf(tokenContractAddress).toLowerCase() }
  }
  return { ...message, data, action: NorvikQRCodeAction.SendRawTx }
}
