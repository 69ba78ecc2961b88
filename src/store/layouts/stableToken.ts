import { int, opt, text, type RecordType } from '../recordManager'
import { tokenHolding } from './holding'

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
