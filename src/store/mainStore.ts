import { evmChain, evmCoins, internal, nfts, stableToken } from './evmChain'
import { bitcoinCatalogue, catalogue, supported } from './layouts/catalogue'
import {
  bitcoinHoldings,
  coins,
  holding,
  multiKeyHoldings,
  sourceAddress,
  token,
  tokenHolding,
} from './layouts/holding'
import { bitcoinTransactions, evmTokenTx, transfer, tronActionTx, tronTransactions } from './layouts/transaction'
import { wallets } from './layouts/wallet'

export const main = {
  ...wallets,
  ...bitcoinHoldings,
  ...bitcoinCatalogue,
  ...bitcoinTransactions,
  ...evmChain('ETH', 'ERC', 'ETH', 'EST', ''),
  ...evmCoins('RUDA', 'KRC', sourceAddress, 101, ''),
  ...internal('RUDA', ''),
  ...stableToken('RUDA', 'KST', sourceAddress, 101, ''),
  TransactionKRC20V2: transfer(evmTokenTx),
  TransactionKSTActionV2: transfer(evmTokenTx),
  ...evmCoins('JXC', 'JXRC', {}, 88, ''),
  ...stableToken('JX', 'JXST', {}, 88, ''),
  TransactionJXRC20V2: transfer(evmTokenTx),
  TransactionJXSTActionV2: transfer(evmTokenTx),
  CoinTRX: coins(holding),
  CoinTRC20: token(tokenHolding),
  SupportTRC20Token: catalogue(supported(1), { getAllToken: 'list' }),
  SupportMultiKeyTRC20Token: catalogue(supported(1), { getAllToken: 'list' }),
  ...multiKeyHoldings,
  ...tronTransactions,
  ...stableToken('TRX', 'TRXST', {}, 101, ''),
  TransactionTRXSTAction: transfer(tronActionTx),
  ...evmCoins('YCoin', 'YRC', {}, 101, ''),
  ...internal('YCoin', ''),
  ...stableToken('YChain', 'YCST', {}, 101, ''),
  TransactionYRC20: transfer(evmTokenTx),
  TransactionYCSTAction: transfer(evmTokenTx),
  ...evmCoins('BSC', 'BRC', sourceAddress, 1, ''),
  ...internal('BSC', ''),
  ...nfts('BRC', ''),
  TransactionBRC20V2: transfer(evmTokenTx),
  ...evmCoins('HT', 'HRC', sourceAddress, 1, ''),
  TransactionHRC20V2: transfer(evmTokenTx),
}
