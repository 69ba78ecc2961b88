/** Where every local EVM chain and the local TRON chain carry the contracts of `contracts/Multisig.sol`. */
export const contracts = {
  Version: '1.0.0',
  FactoryContractAddress: '0x00000000000000000000000000000000000fac70',
  AccountLogicContractAddress: '0x000000000000000000000000000000000001061c',
  AccountMgrContractAddress: '0x0000000000000000000000000000000000acc075',
  HashKind: 'call',
  AccountCodeHash: '0x4e80f52fefc81156075c36c088cd419e38f969e0bf9766f9e5f0c43fe6f11047',
} as const

/** As the setting `multisig` has them. */
export const multisigEntries = {
  ETH: { ...contracts, ChainID: 1 },
  ETH_Test: { ...contracts, ChainID: 5 },
  BSC: { ...contracts, ChainID: 56 },
  TRX: { ...contracts, ChainID: 728126428 },
} as const
