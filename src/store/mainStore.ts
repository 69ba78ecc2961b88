import { oldOkuCoin } from './chainStores'
import { evmChain, evmCoins, internal, nfts, stableToken } from './evmChain'
import { bitcoinCatalogue, catalogue, supported } from './layouts/catalogue'
import { chatRecords } from './layouts/chat'
import { crystals } from './layouts/crystal'
import {
  bitcoinHoldings,
  chainHoldings,
  coins,
  holding,
  multiKeyHoldings,
  partners,
  sourceAddress,
  token,
  tokenHolding,
} from './layouts/holding'
import { multisigAccount, multisigOrder } from './layouts/multisig'
import { refusedPayment } from './layouts/refused'
import { layers } from './layouts/stableToken'
import {
  bitcoinTransactions,
  chainTransactions,
  evmTokenTx,
  transfer,
  tronActionTx,
  tronTransactions,
} from './layouts/transaction'
import { wallets } from './layouts/wallet'

/** Chains that lack some of what `evmChain` declares name what they have. */
export const main = {
  ...wallets,
  ...bitcoinHoldings,
  ...bitcoinCatalogue,
  ...bitcoinTransactions,
  ...partners,
  ...crystals,
  ...chainHoldings,
  ...chainTransactions,
  ...oldOkuCoin,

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

  SupportARC20Token: catalogue(supported(1), { getAllARC20: 'list' }),
  SupportAPTStableToken: catalogue({ ...supported(101), ...layers }, { getAllVST: 'list' }),

  EthereumMultisigAccount: multisigAccount,
  EthereumMultisigTxOrder: multisigOrder,
  BinanceBSCMultisigAccount: multisigAccount,
  BinanceBSCMultisigTxOrder: multisigOrder,
  ...chatRecords,
  RefusedPayment: refusedPayment,
}
