import { OKU_COINBASE_TX_CONFIRMATION_BLOCK } from '../../coin/BlockchainTransaction'
import type { ChainMessages } from '../Chain'
import type { ChainKeys } from '../keys'
import type { UtxoChain } from '../utxo/UtxoChain'
import { CrystalOKUUTXO } from './coin/CrystalOKUUTXO'
import { DOVUruvHelper } from './coin/DOVUruvHelper'
import { DOVUruvOKU } from './coin/DOVUruvOKU'
import OKU from './coin/icon/oku.svg'
import { TransactionOKU } from './coin/TransactionOKU'
import { DOVUruvNetwork } from './DOVUruvNetwork'
import { DOVUruvUtil, formatOKUValue, type OKUKeys } from './DOVUruvUtil'
import { names } from './names'
import { OKUSignatureLib } from './okuSignature'

const { COIN_NAME: C, TX_TYPE: T } = names

export { names, DOVUruvOKU as Coin }
export const networks = { DOVUruvNetwork }

/** The public key of such a node is a secret that owns the coins: the path is hardened and no other coin uses it. */
const keys: ChainKeys<string, OKUKeys> = {
  load: () => OKUSignatureLib.load(),
  path: ({ AddressIndex, KeyType = 0 }) => `m/44'/5196629'/0'/${KeyType}'/${AddressIndex}'`,
  address: async (node) => (await DOVUruvUtil.okuKeysOfNode(node)).address,
  publicKey: async (node) => (await DOVUruvUtil.okuKeysOfNode(node)).keys.PublicKey,
  /** The whole record: signing and the backup screen want more than the private key. */
  privateKey: async (node) => (await DOVUruvUtil.okuKeysOfNode(node)).keys,
}

/** Addresses, coin selection and signatures are the library's. */
const messages: ChainMessages = {
  async sign(message, node) {
    const { keys: own } = await DOVUruvUtil.okuKeysOfNode(node)
    return DOVUruvUtil.signMessage(message, own)
  },
  async verify(message, signature, node) {
    const { keys: own } = await DOVUruvUtil.okuKeysOfNode(node)
    return DOVUruvUtil.verifySignMessage(message, signature, own.PublicKeyStr)
  },
}

export const chain: Omit<UtxoChain, 'net' | 'signing' | 'dust'> = {
  names,
  info: { Decimal: 8 },
  icons: { OKU },
  Coin: DOVUruvOKU,
  util: DOVUruvUtil,
  keys,
  networks,
  messages,
  transactions: { [T.OKUTX]: [C.OKU, TransactionOKU, { spendsOutputs: true }] },
  classes: {
    ...Object.fromEntries(DOVUruvHelper.olderNames.map((name) => [name, DOVUruvOKU])),
    Crystal: CrystalOKUUTXO,
    CrystalUTXO: CrystalOKUUTXO,
  },

  kind: 'isOKUChainToken',
  stores: 'OKU',
  keyPrefix: '',
  formatValue: formatOKUValue,
  gasFloor: 1000,
  coinbaseConfirmations: OKU_COINBASE_TX_CONFIRMATION_BLOCK,
}
