/** Where the local Ethereum and its test chain carry the factory of `contracts/ApeStake.sol`. */
export const stakeFactories = {
  StakeFactoryContractAddress: '0x0000000000000000000000000000000000a9e001',
  StakeFactoryContractAddress_TestNet: '0x0000000000000000000000000000000000a9e005',
} as const
