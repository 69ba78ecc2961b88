import { parseAbi } from 'viem'

const OwnershipTransferred = 'event OwnershipTransferred(address indexed previousOwner, address indexed newOwner)'

/** Keeps one proxy for each user, and tells the figures of the pool and of its users. */
export const ApeStakeFactoryContractABI = parseAbi([
  'struct DashboardStake { uint256 deposited; uint256 unclaimed; uint256 rewards24hr; }',
  'struct PoolUI { uint256 stakedAmount; uint48 startTimestampHour; uint48 endTimestampHour; uint96 rewardsPerHour; }',
  'constructor(string _name, uint96 _relayerFee, address _recipientFeeAddr)',
  OwnershipTransferred,
  'function INVERSE_BASIS_POINT() view returns (uint96)',
  'function coinAddr() view returns (address)',
  'function getApeCoinStake(address _address) view returns (DashboardStake)',
  'function getPoolsUI() view returns (PoolUI)',
  'function getRegisterProxyAddress(uint256 _random) view returns (address)',
  'function isContract(address account) view returns (bool)',
  'function name() view returns (string)',
  'function owner() view returns (address)',
  'function pendingRewards(address _address) view returns (uint256)',
  'function proxies(address) view returns (address)',
  'function recipientFeeAddr() view returns (address)',
  'function registerProxy(uint256 _random)',
  'function relayerFee() view returns (uint96)',
  'function renounceOwnership()',
  'function setRecipientFeeAddr(address _recipientFeeAddr)',
  'function setRelayerFee(uint96 _relayerFee)',
  'function stakeAddr() view returns (address)',
  'function transferOwnership(address newOwner)',
])

/** A user's own proxy: it takes deposits, pays rewards and gives the deposit back. */
export const ApeStakeContractABI = parseAbi([
  'constructor(address _newOwner, address _factoryAddr)',
  OwnershipTransferred,
  'function claimSelfApeCoin()',
  'function depositSelfApeCoin(uint256 _amount)',
  'function factoryAddr() view returns (address)',
  'function owner() view returns (address)',
  'function renounceOwnership()',
  'function transferOwnership(address newOwner)',
  'function withdrawSelfApeCoin(uint256 _amount)',
])
