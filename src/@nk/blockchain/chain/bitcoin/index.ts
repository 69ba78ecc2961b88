import { utxoKeys } from '../keys'
import { CrystalBTC, CrystalUTXO } from '../utxo/Crystal'
import { TransactionBTC } from '../utxo/TransactionBTC'
import { publicKeyToAddress } from '../utxo/address'
import type { UtxoChain } from '../utxo/UtxoChain'
import { BitcoinUtil, formatBTCValue, mainNet, netNamed } from './BitcoinUtil'
import { BTC20Network } from './BTC20Network'
import { BTCNetwork } from './BTCNetwork'
import { BitcoinBTC } from './coin/BitcoinBTC'
import { BTC20Token } from './coin/BTC20Token'
import { icons } from './coin/icon'
import { MultiSigBTC } from './coin/MultiSigBTC'
import { OmniToken } from './coin/OmniToken'
import { TransactionBTC20 } from './coin/TransactionBTC20'
import { TransactionMultiSigBTC } from './coin/TransactionMultiSigBTC'
import { TransactionOmni } from './coin/TransactionOmni'
import { names } from './names'
import { OmniNetwork } from './OmniNetwork'
import { SupportBTC20Token } from './SupportBTC20Token'
import { tokenInfos } from './tokenInfos'

const { COIN_NAME: C, COIN_CONTRACT_VERSION: V, TX_TYPE: T } = names

export { names, tokenInfos, BitcoinBTC as Coin }
export const networks = { BtcNetwork: BTCNetwork, OmniNetwork, BTC20Network }

export const chain: UtxoChain = {
  names,
  info: { Decimal: 8 },
  icons,
  Coin: BitcoinBTC,
  util: BitcoinUtil,
  keys: {
    ...utxoKeys(0, mainNet.p2pkh, mainNet.wif),
    address: ({ publicKey }, network = 'Mainnet') => publicKeyToAddress(publicKey, netNamed(network).p2pkh),
  },
  gasPriceAtStart: true,
  networks,
  tokens: {
    [V.OMNI]: {
      name: C.OMNITOKEN,
      id: 'PropertyID',
      Token: OmniToken,
      network: 'OmniNetwork',
      infos: tokenInfos.OMNI,
      build: 'supportOmniTokenInfoList',
    },
    [V.BTC20]: {
      name: C.BTC20TOKEN,
      id: 'InscriptionId',
      Token: BTC20Token,
      network: 'BTC20Network',
      infos: tokenInfos.BTC20,
      build: 'supportBTC20TokenInfoList',
      user: 'SupportBTC20TokenMgr',
      Support: SupportBTC20Token,
    },
  },
  transactions: {
    [T.BTCTX]: [C.BTC, TransactionBTC, { spendsOutputs: true }],
    [T.OMNITX]: [C.OMNITOKEN, TransactionOmni],
    [T.BTC20TX]: [C.BTC20TOKEN, TransactionBTC20],
    [T.MultiSigBTCTX]: [null, TransactionMultiSigBTC, { spendsOutputs: true }],
  },
  classes: { Crystal: CrystalBTC, CrystalUTXO, [C.MultiSigBTC]: MultiSigBTC },

  kind: 'isBTCChainToken',
  stores: 'BTC',
  keyPrefix: '',
  net: mainNet,
  formatValue: formatBTCValue,
  signing: 'legacy',
  dust: 546,
  gasFloor: 1000,
}
