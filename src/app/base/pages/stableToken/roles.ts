import type { ActionType } from '@nk/blockchain/chain/evm/adminAction'
import type { NorvikStableToken, Role } from '@nk/blockchain/chain/evm/stableToken'
import type { RouteName } from '../../routes'

interface RoleHome {
  readonly route: RouteName
  /** The name of its title; "…Permission" says what it may do. */
  readonly text: string
  /** Asks the contract who holds the role. */
  read(token: NorvikStableToken): Promise<string>
  /** What its home's buttons start, the main one first. */
  readonly starts: readonly ActionType[]
}

/** In the order of the information page. */
export const roleHomes = {
  ProxyAdmin: {
    route: 'ProxyAdminHomePage',
    text: 'proxyAdmin',
    read: (token) => token.checkProxyAdmin(),
    starts: ['ProxyAdmin_SetImplement', 'ProxyAdmin_ChangeAdmin'],
  },
  StoreAdmin: {
    route: 'StoreAdminHomePage',
    text: 'storeAdmin',
    read: (token) => token.checkStoreAdmin(),
    starts: ['StoreAdmin_SetImplement', 'StoreAdmin_ChangeAdmin'],
  },
  PrintTokenAdmin: {
    route: 'PrintTokenAdminHomePage',
    text: 'printAdmin',
    read: (token) => token.checkPrintTokenAdmin(),
    starts: ['PrintTokenAdmin_PrintToken', 'PrintTokenAdmin_ChangeAdmin', 'PrintTokenAdmin_BurnToken'],
  },
  SweepAccountAdmin: {
    route: 'SweepAccountAdminHomePage',
    text: 'sweepAdmin',
    read: (token) => token.checkSweepAccountAdmin(),
    starts: ['SweepAccountAdmin_SweepAccount'],
  },
} as const satisfies Record<Role, RoleHome>

export const homeRoles = Object.keys(roleHomes) as Role[]
