import type { EvmWire } from '../evm/wire'
import { names } from './names'

const V = names.COIN_CONTRACT_VERSION

/** The servers of Ethereum's test chain and forks speak nearly the same. */
export const wire: EvmWire = {
  address: 'ethAddress',
  owner: 'address',
  token: 'tokenAddress',
  list: ['/transactionlist', 'eth', 'erc20'],
  cursor: ['blockDir', 'blockHeight', 'lastTxId'],
  detail: ['/transactioninfo', 'transactionHash'],
  send: ['/sendRawTransactione', 'signedTransactionData'], // the server's spelling
  tokenBalance: '/erc20tokenbalance',
  tokenSearch: '/erc20tokens',
  gasPrice: ['/gasPrice', 0.95, 1.2, 2, 4],
  gasEstimate: '/ethEstimateGas',
  tokenWord: 'erc20',
  links: ['/tx/', '/token/'],
  standards: [V.ERC20, V.ETHST],
  nfts: [V.ERC721, V.ERC1155],
  transfers: ['erc20', 'erc20TxIndex', 'erc20TxIndex'],
}
