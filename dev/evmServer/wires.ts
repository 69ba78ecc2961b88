import type { Address } from 'viem'
import type { StakePool } from '../contracts/apeStake.ts'
import type { StableToken } from '../contracts/stableToken.ts'
import { stakeFactories } from '../stakeFactories.ts'

export type Fields = Record<string, string | undefined>

/**
 * How the data server of one chain is spoken to. It stands apart from the app's own tables: were they shared, the app
 * and the server would agree on the same mistake.
 */
export interface Wire {
  chainId: number
  /** The name of `eth_call` here. */
  callMethod: string
  /** `type` of the lists. */
  types: { coin: string; token: string }
  /** In rows: the list of token transfers, the index of each, and the index that a token row has itself. */
  transfers: { list: string; index: string; topIndex: string }
  /** In rows of internal transfers: the names of their fields. */
  internal?: Record<'hash' | 'time' | 'from' | 'to' | 'value' | 'height' | 'blockHash', string> & { index?: string }
  /** An unused address gets zeros and empty lists instead of "nothing found", and a broadcast no hash. */
  terse?: boolean
  /** How many units of an NFT's history make a second. */
  nftTimeUnits?: number
  /** Path → operation and its fields by the names that the path gives them. */
  paths: Record<string, [operation: string, fields?: Record<string, string>]>
  /** Test tokens, put at the addresses that the build's tables name. `kind` is a contract that extends `Token`. */
  tokens: { address: Address; name: string; symbol: string; decimals: number; kind?: string }[]
  /** Tokens that a new wallet of the shipped build doesn't hold. The faucet gives some on request. */
  unlistedTokens?: Wire['tokens']
  /** The faucet gives one to each address whose balance is asked for. */
  stableTokens?: StableToken[]
  stakePool?: StakePool
}

/** Its path's operation, with the fields under the server's own names. */
export function operationOf({ paths }: Wire, path: string, given: Fields) {
  const [operation, names] = paths[path] ?? []
  if (!operation) return null
  const fields = names ? Object.fromEntries(Object.entries(names).map(([name, sent]) => [name, given[sent]])) : given
  return { operation, fields }
}

const APE = '0x4d224452801aced8b2f0aebe155379bb5d594381'

const ethereum: Wire = {
  chainId: 1,
  callMethod: 'eth_call',
  types: { coin: 'eth', token: 'erc20' },
  transfers: { list: 'erc20', index: 'erc20TxIndex', topIndex: 'erc20TxIndex' },
  paths: {
    '/latestblocknum': ['block'],
    '/balance': ['balance', { address: 'ethAddress' }],
    '/nonce': ['nonce', { address: 'ethAddress', pending: 'ispending' }],
    '/transactionlist': [
      'list',
      {
        address: 'address',
        token: 'tokenAddress',
        type: 'type',
        size: 'size',
        direction: 'blockDir',
        height: 'blockHeight',
        last: 'lastTxId',
      },
    ],
    '/transactioninfo': ['detail', { hash: 'transactionHash' }],
    '/sendRawTransactione': ['send', { raw: 'signedTransactionData' }],
    '/gasPrice': ['gasPrice'],
    '/ethEstimateGas': ['gasEstimate'],
    '/erc20tokenbalance': ['tokenBalance', { address: 'ethAddress', token: 'tokenAddress' }],
    '/alltokeninfo': ['heldTokens', { address: 'ethAddress' }],
    '/erc20tokens': ['searchToken', { symbol: 'symbol', address: 'address' }],
    '/rpc': ['rpc'],
    '/nfts': ['nfts', { address: 'addr', size: 'size', contract: 'contract', id: 'tokenid' }],
    '/nfttxhistorys': ['nftHistory', { contract: 'contract', id: 'tokenId', size: 'size', last: 'hash' }],
  },
  tokens: [
    { address: '0xdac17f958d2ee523a2206206994597c13d831ec7', name: 'Tether USD', symbol: 'USDT', decimals: 6 },
    {
      address: '0x4f4b55546f6b656e000000000000000000000000',
      name: 'Wrapped OKU-ZUL',
      symbol: 'OKU-ZUL',
      decimals: 18,
      kind: 'WrappedOKU',
    },
  ],
  unlistedTokens: [
    { address: '0xc0ffee0000000000000000000000000000000001', name: 'Coffee Token', symbol: 'COFFEE', decimals: 9 },
    { address: '0x4b45500000000000000000000000000000000000', name: 'KEPToken', symbol: 'KEP', decimals: 18 },
    { address: APE, name: 'ApeCoin', symbol: 'APE', decimals: 18 },
  ],
  stakePool: { factory: stakeFactories.StakeFactoryContractAddress, token: APE },
  stableTokens: [
    {
      address: '0x6553474400000000000000000000000000000000',
      name: 'Electronic Singapore Dollar',
      symbol: 'eSGD',
      decimals: 18,
    },
  ],
}

export const wires = { ethereum }
