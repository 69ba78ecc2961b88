import type { Abi } from '../../Chain'
import { ERC20, method } from '../abi'

// What the contract of a stable token of version 2 offers: see dev/contracts/StableTokenV2.sol

export const NorvikStableTokenAbiV2: Abi = [
  ...ERC20,
  method('paused', '', 'bool', true),
  method('frozenState', 'address account', 'uint8', true),
  method('getRoleData', 'bytes32 role', 'address admin, address pending, uint256 schedule', true),
  method('requestAdminTransfer', 'bytes32 role, address to, uint256 delay', ''),
  method('confirmAdminTransfer', 'bytes32 role', ''),
  method('cancelAdminTransfer', 'bytes32 role', ''),
  method('renounceAdminRole', 'bytes32 role', ''),
  method('pause', '', ''),
  method('unpause', '', ''),
  method('reclaimToken', 'address to, uint256 amount', ''),
  method('mint', 'address to, uint256 amount', ''),
  method('burnByRole', 'uint256 amount', ''),
  method('freezeAccount', 'address account, uint8 state', ''),
  method('wipeFrozenAddress', 'address account, uint256 amount', ''),
  method('burn', 'uint256 amount', ''),
]

// The Keccak-256 hashes of "OWNER_ROLE", "SUPPLY_ADMIN_ROLE" and "FROZEN_ADMIN_ROLE"
export const NKSTV2_OWNER_ROLE = '0xb19546dff01e856fb3f010c267a7b1c60363cf8a4664e21cc89c26224620214e'
export const NKSTV2_SUPPLY_ADMIN_ROLE = '0x23a9c4ee65761ec2e81561e8045f8a862a08ffd79b851cfa0fd04575046e7003'
export const NKSTV2_FROZEN_ADMIN_ROLE = '0x26b9470946169c056520315da17ba175f5b1a978352eed432791ff31e89cc386'

export const NKSTV2_FROZEN_STATE = { None: '0', FrozenIn: '1', FrozenOut: '2', FrozenInAndOut: '3' } as const

/** As records keep them. An address that is frozen in may not receive, one that is frozen out may not send. */
export const tFrozenState = {
  None: 'NKSTV2_FrozenState_None',
  FrozenIn: 'NKSTV2_FrozenState_FrozenIn',
  FrozenOut: 'NKSTV2_FrozenState_FrozenOut',
  FrozenAll: 'NKSTV2_FrozenState_FrozenAll',
} as const
export type FrozenState = (typeof tFrozenState)[keyof typeof tFrozenState]

export const frozenCodes: Readonly<Record<FrozenState, string>> = {
  [tFrozenState.None]: NKSTV2_FROZEN_STATE.None,
  [tFrozenState.FrozenIn]: NKSTV2_FROZEN_STATE.FrozenIn,
  [tFrozenState.FrozenOut]: NKSTV2_FROZEN_STATE.FrozenOut,
  [tFrozenState.FrozenAll]: NKSTV2_FROZEN_STATE.FrozenInAndOut,
}

export const ZERO_ADDRESS = `0x${'0'.repeat(40)}`
