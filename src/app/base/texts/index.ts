import { cards } from './cards'
import { chat } from './chat'
import { dapps } from './dapps'
import { details } from './details'
import { devices } from './devices'
import { deviceServices } from './deviceServices'
import { exchange } from './exchange'
import { homes } from './homes'
import { management } from './management'
import { monero } from './monero'
import { multisig } from './multisig'
import { nft } from './nft'
import { orders } from './orders'
import { payment } from './payment'
import { settings } from './settings'
import { sharedAddress } from './sharedAddress'
import { shell } from './shell'
import { signMessage } from './signMessage'
import { stableToken } from './stableToken'
import { staking } from './staking'
import { wallets } from './wallets'
import { walletTab } from './walletTab'
import { packOf, type Text } from './languages'

/** One file for each feature. A group of texts stands in one of them. */
const files = {
  cards,
  chat,
  dapps,
  details,
  devices,
  deviceServices,
  exchange,
  homes,
  management,
  monero,
  multisig,
  nft,
  orders,
  payment,
  settings,
  sharedAddress,
  shell,
  signMessage,
  stableToken,
  staking,
  wallets,
  walletTab,
}
const thisLanguageName: Text = ['English', '简体中文', '繁體中文', '日本語']

type KeysOf<File> = { [G in keyof File]: `${G & string}.${keyof File[G] & string}` }[keyof File]
type Files = typeof files
/** Every text that exists: "tab.wallet", "common.cancel" and so on. */
export type TextKey = 'thisLanguageName' | { [F in keyof Files]: KeysOf<Files[F]> }[keyof Files]

const pack = (language: 0 | 1 | 2 | 3) =>
  ({ thisLanguageName: thisLanguageName[language], ...packOf(files, language) }) as Record<TextKey, string>

/** One table for each language, from a text's key to the text. */
export const packs = { en: pack(0), zh_Hans: pack(1), zh_Hant: pack(2), ja: pack(3) }
