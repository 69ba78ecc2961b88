/** Where every local EVM chain and the local TRON chain carry the contracts of `contracts/Multisig.sol`. */
export const multisigEntry = {
  Version: '1.0.0',
  FactoryContractAddress: '0x00000000000000000000000000000000000fac70',
  AccountLogicContractAddress: '0x000000000000000000000000000000000001061c',
  AccountMgrContractAddress: '0x0000000000000000000000000000000000acc075',
} as const
