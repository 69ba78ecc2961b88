import { loadDeviceKey } from '@core/deviceKey'
import { loadKeyCode } from '@core/keyCode'
import type { AccountChain } from '../account/AccountChain'
import { bip44 } from '../keys'
import XMR from './coin/icon/xmr.svg'
import { MoneroXMR } from './coin/MoneroXMR'
import { TransactionXMR } from './coin/TransactionXMR'
import { names } from './names'
import { MoneroNetwork } from './network'
import { formatXMRValue, MoneroUtil } from './util'

export const networks = { MoneroNetwork }
export { names, MoneroXMR as Coin }

export const chain: AccountChain = {
  names,
  info: { Decimal: 12 },
  icons: { XMR },
  Coin: MoneroXMR,
  kind: 'isMoneroChainToken',
  util: MoneroUtil,
  keys: {
    path: bip44(128),
    address: MoneroUtil.addressOfNode,
    publicKey: MoneroUtil.keysOfNode,
    privateKey: MoneroUtil.keysOfNode,
    keptByCoin: (node) => ({ PrivateViewKey: MoneroUtil.keysOfNode(node).PrivateViewKey }),
  },
  networks,
  transactions: { [names.TX_TYPE.XMRTX]: [names.COIN_NAME.XMR, TransactionXMR] },
  prepare: async () => {
    await Promise.all([loadDeviceKey(), loadKeyCode()]) // the view keys are sealed
  },

  formatValue: formatXMRValue,
  gasPriceAtStart: true,
  gasFloor: 0,
  // Each page of the history brings the pending rows again
  pendingAtOnce: 0,
  noClient: 'Network === null',
}
