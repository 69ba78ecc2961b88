import { BlockChainCoin } from '../../coin/BlockChainCoin'
import type { Chain } from '../Chain'
import type { ChainKeys } from '../keys'
import OKU from './coin/icon/oku.svg'
import { DOVUruvUtil, type OKUKeys } from './DOVUruvUtil'
import { names } from './names'

const { COIN_NAME: C, TX_TYPE: T } = names

export class DOVUruvOKU extends BlockChainCoin {
  declare KeyType: number

  protected override setDefaults(): void {
    super.setDefaults()
    this.KeyType = 0
  }
  override get isOKUChainToken() {
    return true
  }
  override get isGasToken() {
    return true
  }
}
export { names, DOVUruvOKU as Coin }

/** Whoever knows the public key of such a node owns the coins: the path is hardened and no other coin uses it. */
const keys: ChainKeys<string, OKUKeys> = {
  path: ({ AddressIndex, KeyType = 0 }) => `m/44'/5196629'/0'/${KeyType}'/${AddressIndex}'`,
  address: async (node) => (await DOVUruvUtil.okuKeysOfNode(node)).address,
  publicKey: async (node) => (await DOVUruvUtil.okuKeysOfNode(node)).keys.PublicKey,
  /** The whole record: signing and the backup screen want more than the private key. */
  privateKey: async (node) => (await DOVUruvUtil.okuKeysOfNode(node)).keys,
}

export const chain: Chain = {
  names,
  info: { Decimal: 8 },
  icons: { OKU },
  Coin: DOVUruvOKU,
  util: DOVUruvUtil,
  keys,
  transactions: { [T.OKUTX]: [C.OKU, null] },
}
