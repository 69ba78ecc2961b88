import type { EvmWire } from '../evm/wire'
import { names } from './names'

const V = names.COIN_CONTRACT_VERSION

/** The server of the test chain speaks the same. */
export const wire: EvmWire = {
  address: 'addr',
  owner: 'addr',
  token: 'tokenaddr',
  list: ['/transactionlist', 'selvora', 'erc20'],
  cursor: ['blockdir', 'height', 'lasttxid'],
  detail: ['/transactioninfo', 'txhash'],
  send: ['/sendtx', 'txdata'],
  tokenBalance: '/erc20tokenbalance',
  tokenSearch: '/erc20tokens',
  gasPrice: ['/gasprice', 0.95, 1, 1.5, 2],
  postsForGasPrice: true,
  gasEstimate: '/ethEstimateGas',
  tokenWord: 'erc20',
  links: ['/tx/', '/token/'],
  standards: [V.VRC20, V.TAVST],
  nfts: [V.VRC721, V.VRC1155],
  getsNfts: true,
  transfers: ['erc20', 'erc20TxIndex', 'erc20TxIndex'],
}
