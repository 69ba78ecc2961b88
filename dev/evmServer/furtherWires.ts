import { pad, stringToHex, type Address } from 'viem'
import { stakeFactories } from '../stakeFactories.ts'
import { wires, type Wire } from './wires.ts'

/** The stand-in address of one of the build's own contracts: its name, filled with zeros. */
export const standIn = (name: string): Address => pad(stringToHex(name), { dir: 'right', size: 20 })
const token = (address: Address, symbol: string, name = symbol, decimals = 18) => ({ address, name, symbol, decimals })

const { ethereum } = wires
const nftPaths = { '/nfts': ethereum.paths['/nfts']!, '/nfttxhistorys': ethereum.paths['/nfttxhistorys']! }
/** For the chains whose tables have none. */
const localDollar = token(standIn('LUSD'), 'LUSD', 'Local Dollar')

type Cursor = Record<'direction' | 'height' | 'last', string>
const camelCursor: Cursor = { direction: 'blockDir', height: 'blockHeight', last: 'lastTxId' }

/** A server's own words. Where a path has a second word, that is the name of its field. */
interface Words {
  address: string
  token: string
  list: string
  cursor?: Cursor
  detail: [string, string]
  send: [string, string]
  tokenBalance: string
  tokenSearch: string
  gasPrice: string
  gasEstimate?: string
}

function pathsOf({ address, token: contract, cursor = camelCursor, detail, send, ...path }: Words): Wire['paths'] {
  return {
    '/latestblocknum': ['block'],
    '/balance': ['balance', { address }],
    '/nonce': ['nonce', { address, pending: 'ispending' }],
    [path.list]: ['list', { address, token: contract, type: 'type', size: 'size', ...cursor }],
    [detail[0]]: ['detail', { hash: detail[1] }],
    [send[0]]: ['send', { raw: send[1] }],
    [path.gasPrice]: ['gasPrice'],
    ...(path.gasEstimate && { [path.gasEstimate]: ['gasEstimate'] }),
    [path.tokenBalance]: ['tokenBalance', { address, token: contract }],
    '/alltokeninfo': ['heldTokens', { address }],
    [path.tokenSearch]: ['searchToken', { symbol: 'symbol', address }],
    '/rpc': ['rpc'],
  }
}
const internalList = (address: string): Wire['paths'][string] => [
  'internalList',
  { address, type: 'type', size: 'size', ...camelCursor },
]

const camelRows = { hash: 'txHash', from: 'inFrom', to: 'inTo', value: 'inValue', blockHash: 'blockHash' }
const numberedRows = { ...camelRows, height: 'blockNum', time: 'txtime' }
const indexedRows = { ...camelRows, height: 'blockNum', time: 'txTime', index: 'txIndex' }
const lowerRows = {
  hash: 'txhash',
  time: 'txtime',
  from: 'in_from',
  to: 'in_to',
  value: 'in_value',
  height: 'blocknum',
  blockHash: 'blockhash',
}

const kepWords: Words = {
  address: 'address',
  token: 'tokenAddress',
  list: '/txlist',
  detail: ['/trans', 'transHash'],
  send: ['/sendRawTransactione', 'hex'],
  tokenBalance: '/krc20tokenbalance',
  tokenSearch: '/krc20tokens',
  gasPrice: '/gasPrice',
}
const yChainWords: Words = { ...kepWords, tokenBalance: '/tokenbalance', tokenSearch: '/tokens' }

const kep: Wire = {
  chainId: 101,
  callMethod: 'kep_call',
  types: { coin: 'kep', token: 'krc20' },
  transfers: { list: 'krc20', index: 'erc20TxIndex', topIndex: 'erc20TxIndex' },
  internal: numberedRows,
  paths: { ...pathsOf(kepWords), '/internaltxlist': internalList('address') },
  tokens: [token(standIn('ZORG'), 'ZORG')],
  stableTokens: [token(standIn('ZAZA'), 'ZAZA')],
}

const yChain: Wire = {
  chainId: 99,
  callMethod: 'ych_call',
  types: { coin: 'ych', token: 'token' },
  transfers: { list: 'yrc20', index: 'ychTxIndex', topIndex: 'ychTokenTxIndex' },
  internal: numberedRows,
  paths: { ...pathsOf(yChainWords), '/internaltxlist': internalList('address') },
  tokens: [token(standIn('TestYRC20'), 'TESTCOIN')],
  stableTokens: [token(standIn('YGOLD'), 'YGOLD'), token(standIn('YUSD'), 'YUSD', 'YUSD', 2)],
}

/** As the node knows it: `jxServer` adds the prefix of the addresses. */
const jx: Wire = {
  chainId: 66,
  callMethod: 'jxc_call',
  types: { coin: 'jxc', token: 'token' },
  transfers: { list: 'jrc20', index: 'jxcTxIndex', topIndex: 'jxcTokenTxIndex' },
  internal: lowerRows,
  paths: {
    ...pathsOf({ ...yChainWords, address: 'addr', token: 'tokenAddr', gasEstimate: '/estimateGas' }),
    '/internaltxlist': internalList('addr'),
  },
  tokens: [token(standIn('JXT'), 'JXT', 'JX Test Token')],
  stableTokens: [token(standIn('JXDT'), 'JXDT')],
}

const bsc: Wire = {
  chainId: 56,
  callMethod: 'eth_call',
  types: { coin: 'bsc', token: 'bep20' },
  transfers: { list: 'bep20', index: 'bep20TxIndex', topIndex: 'bep20TxIndex' },
  terse: true,
  paths: {
    ...nftPaths,
    ...pathsOf({
      address: 'addr',
      token: 'tokenaddr',
      list: '/transactionlist',
      cursor: { direction: 'blockDir', height: 'height', last: 'lasttxid' },
      detail: ['/transactioninfo', 'txhash'],
      send: ['/sendtx', 'txdata'],
      tokenBalance: '/bep20tokenbalance',
      tokenSearch: '/bep20tokens',
      gasPrice: '/gasprice',
    }),
  },
  tokens: [token('0x55d398326f99059ff775485246999027b3197955', 'USDT', 'Tether USD')],
}

const ht: Wire = {
  chainId: 128,
  callMethod: 'eth_call',
  types: { coin: 'heco', token: 'hrc20' },
  transfers: { list: 'hrc20', index: 'hrc20TxIndex', topIndex: 'hrc20TxIndex' },
  paths: pathsOf({
    address: 'addr',
    token: 'tokenAddress',
    list: '/transactionlist',
    detail: ['/transactioninfo', 'transactionHash'],
    send: ['/sendRawTransaction', 'signedTransactionData'],
    tokenBalance: '/hrc20tokenbalance',
    tokenSearch: '/hrc20tokens',
    gasPrice: '/gasPrice',
    gasEstimate: '/ethEstimateGas',
  }),
  tokens: [token('0xa71edc38d189767582c38a3145b5873052c3e47a', 'USDT', 'Heco-Peg USDT Token')],
}

const tav: Wire = {
  chainId: 151952,
  callMethod: 'eth_call',
  types: { coin: 'selvora', token: 'erc20' },
  transfers: ethereum.transfers,
  paths: {
    ...nftPaths,
    ...pathsOf({
      address: 'addr',
      token: 'tokenaddr',
      list: '/transactionlist',
      cursor: { direction: 'blockdir', height: 'height', last: 'lasttxid' },
      detail: ['/transactioninfo', 'txhash'],
      send: ['/sendtx', 'txdata'],
      tokenBalance: '/erc20tokenbalance',
      tokenSearch: '/erc20tokens',
      gasPrice: '/gasprice',
      gasEstimate: '/ethEstimateGas',
    }),
  },
  tokens: [token(standIn('USDT'), 'USDT', 'TAV USD')],
  stableTokens: [localDollar],
}

const tavTest: Wire = {
  ...tav,
  chainId: 1519,
  internal: indexedRows,
  paths: { ...tav.paths, '/internaltransactionlist': internalList('addr') },
  tokens: [token(standIn('TestToken'), 'STT', 'Selvora Test Token')],
}

/** The build's line is "Goerli". */
const ethereumTest: Wire = {
  ...ethereum,
  chainId: 5,
  internal: indexedRows,
  paths: { ...ethereum.paths, '/internaltxlist': internalList('address') },
  tokens: [token(standIn('OKUToken'), 'ZUL-OKU', 'EthTestnet ZUL-OKU Token')],
  unlistedTokens: [...(ethereum.unlistedTokens ?? []), token(standIn('Mock'), 'Mock', 'Mock ERC20')],
  stakePool: { factory: stakeFactories.StakeFactoryContractAddress_TestNet, token: standIn('Mock') },
  stableTokens: [localDollar, { ...token(standIn('LUSD2'), 'LUSD2', 'Local Dollar 2', 6), version: 2 }],
}

const fork = (chainId: number): Wire => ({
  ...ethereum,
  chainId,
  internal: lowerRows,
  paths: { ...ethereum.paths, '/internaltransactionlist': internalList('address') },
  nftTimeUnits: 1000,
  tokens: ethereum.tokens.slice(0, 1),
  stableTokens: [localDollar],
})

/** By the path under which the app finds them. */
export const furtherWires = {
  '/api/ethg/v2': ethereumTest,
  '/api/ethw/v2': fork(10001),
  '/api/ethf/v2': fork(513100),
  '/api/bsc/v2': bsc,
  '/api/kep/v2': kep,
  '/api/jxc/v1': jx,
  '/api/ych/v1': yChain,
  '/api/heco/v2': ht,
  '/api/tav/v2': tav,
  '/api/tavt/v2': tavTest,
}
