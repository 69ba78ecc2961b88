import { bool, int, opt, text, type RecordType, type RecordTypes } from '../recordManager'
import { catalogue } from './catalogue'
import { sourceAddress, tokenHolding, tokenInfo } from './holding'
import { evmTokenTx } from './transaction'

/** The contracts of a stable token of version 1. */
export const layers = { ProxyContractAddress: text, StoreContractAddress: text, Version: int(1) }

/** Each role has an address, as last read from the chain, and the keys of its actions, newest first. */
export const stableTokenHolding = {
  ...tokenHolding,
  ...layers,
  ActionTxKeyList: text('[]'),
  TokenTotalAmount: opt(text),
  ImplementContractAddress: opt(text),
  ProxyAdmin: opt(text),
  ProxyAdminActionKeyList: text('[]'),
  PrintTokenAdmin: opt(text),
  PrintTokenAdminActionKeyList: text('[]'),
  SweepAccountAdmin: opt(text),
  SweepAccountAdminActionKeyList: text('[]'),
  StoreAdmin: opt(text),
  StoreAdminActionKeyList: text('[]'),
}

/** An action takes two transactions, and may wait for the second one over a restart. */
export const adminAction = {
  key: 'ActionID',
  fields: {
    ActionID: text,
    ActionType: text,
    CreateTime: int,
    ContractAddress: text,
    Token: opt(text),
    ActionData: text,
    Stage: text,
    ApplicationTxKey: opt(text),
    ApplicationLockedID: opt(text),
    ConfirmTxKey: opt(text),
  },
  names: {
    checkoutActionByID: 'get',
    getAllActions: 'list',
    pushAction: 'push',
    updateAction: 'update',
    deleteAction: 'delete',
  },
} as const satisfies RecordType

const baseNames = { getAll: 'list' } as const

/** Stable tokens of version 2. The roles are keys of `STV2Admin`. */
export const stableTokensV2 = {
  EthTestStableTokenV2: {
    key: 'CompositeKey',
    fields: {
      ...tokenHolding,
      ...sourceAddress,
      Version: int(2),
      TokenTotalAmount: opt(text),
      isContractPaused: bool(false),
      FrozenState: opt(text),
      STHolder: opt(text),
      ContractOwnerAdmin: opt(text),
      SupplyAdmin: opt(text),
      FrozenAdmin: opt(text),
    },
    names: baseNames,
  },
  EthTestSupportStableTokenV2: catalogue({ ...tokenInfo, Network: text(''), Version: int(2) }, baseNames),
  EthTestSTV2Admin: {
    key: 'AdminID',
    fields: { AdminID: text, AdminAddress: opt(text), ActionKeyList: text('[]'), AdminData: text('{}') },
    names: baseNames,
  },
  EthTestSTV2AdminAction: {
    key: 'ActionID',
    fields: {
      ActionID: text,
      ActionType: text,
      CreateTime: int,
      ContractAddress: text,
      Stage: text,
      ActionData: text('{}'),
      ActionTx: opt(text),
      ActionTxSigOrder: opt(text),
    },
    names: baseNames,
  },
  EthTestSTV2AdminActionTx: { key: 'CompositeKey', fields: evmTokenTx, names: baseNames },
} as const satisfies RecordTypes
