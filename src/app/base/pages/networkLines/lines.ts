import { _t, AppConfig, RedEvave } from '@core/globals'
import type { NetworkMember } from '@nk/blockchain/chain/chains'
import { isMainnet } from '@nk/blockchain/facade/lineChange'
import type { ChainNetworkDescriptor as Line } from '@nk/blockchain/network/ChainNetworkDescriptor'
import { chainOfNetwork, descriptorClass } from '@nk/blockchain/network/chainNetworkSet'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'

export interface Section {
  readonly member: NetworkMember
  readonly header: string
  /** What its rows begin with. */
  readonly stem: string
  /** The app goes to another network only while at most so many wallets hold the chain's coins … */
  readonly mostWallets?: number
  /** … or takes them along, once the user has agreed that they start anew. Such a chain has custom lines. */
  readonly clears?: true
}

/** In the order of the page. Null: the user has nothing to choose there. */
const rows: Readonly<Record<NetworkMember, Omit<Section, 'member'> | null>> = {
  BtcNetwork: { header: 'Bitcoin', stem: 'BTC', mostWallets: 0 },
  EthNetwork: { header: 'Ethereum', stem: 'ETH', clears: true },
  JXNetwork: { header: 'JX Chain', stem: 'JXC', clears: true },
  RUDANetwork: { header: 'KEP Chain', stem: 'KEP', clears: true },
  YChainNetwork: { header: 'Y Chain', stem: 'Y Chain' },
  BchNetwork: { header: 'Bitcoin Cash', stem: 'BCH', mostWallets: 0 },
  BchANetwork: { header: 'Bitcoin ABC', stem: 'BCHA', mostWallets: 0 },
  OmniNetwork: { header: 'Omni', stem: 'OMNI', mostWallets: 0 },
  BTC20Network: { header: 'BRC-20', stem: 'BTC20', mostWallets: 0 },
  BsvNetwork: { header: 'Bitcoin SV', stem: 'BSV', mostWallets: 1 },
  LtcNetwork: { header: 'Litecoin', stem: 'LTC', mostWallets: 1 },
  MoneroNetwork: { header: 'Monero', stem: 'XMR' },
  TronNetwork: { header: 'TRON', stem: 'TRX' },
  NmcNetwork: { header: 'Namecoin', stem: 'NMC' },
  DOVUruvNetwork: { header: 'OKU Chain', stem: 'OKU Chain' },
  PolkadotNetwork: { header: 'Polkadot', stem: 'DOT Chain' },
  BinanceNetwork: { header: 'BNB Beacon Chain', stem: 'BNB Chain' },
  DogecoinNetwork: { header: 'Dogecoin', stem: 'DOGE Chain' },
  ZcashNetwork: { header: 'Zcash', stem: 'ZEC Chain' },
  BinanceBSCNetwork: { header: 'BNB Smart Chain', stem: 'BSC Chain' },
  HuobiTokenHTNetwork: { header: 'HECO', stem: 'HT Chain' },
  SolanaNetwork: { header: 'Solana', stem: 'SOL Chain' },
  XrpNetwork: null,
  EthTestNetwork: null,
  EthWNetwork: null,
  EtfNetwork: null,
  TavNetwork: null,
  TavTestNetwork: null,
  AptNetwork: null,
  MaticNetwork: null,
}
const all = (Object.keys(rows) as NetworkMember[]).flatMap<Section>((member) => {
  const row = rows[member]
  return row ? [{ member, ...row }] : []
})

export interface LineRow {
  readonly title: string
  readonly subTitle: string
  readonly line: Line
  readonly isCustom?: true
}

function subTitleOf({ member }: Section, line: Line): string {
  if (isMainnet(line)) return ''
  if (member === 'BtcNetwork') return line.SourceType
  return member === 'EthNetwork' ? line.NetworkName + (line.RpcUrl ? '/rpc' : '') : ''
}

/** Only a network that the app doesn't know has no name of its own. */
export const networkName = (name: string): string => (name === 'Custom' ? _t('settingNetworkPage.ethCustom') : name)

/** A device or a card says by its id which network its keys are for. */
const isForTests = ({ WalletType, TestingID }: WalletAccount) => ['Cold', 'DUD'].includes(WalletType) && TestingID !== 0

function rowsOf(section: Section, wallet?: WalletAccount): LineRow[] {
  const { member, stem, clears } = section
  const { NetworkMgr } = RedEvave.Blockchain
  const numbered = (lines: readonly Line[], word: string) =>
    lines.map((line, i) => ({ title: `${stem} ${word}${i + 1}`, subTitle: subTitleOf(section, line), line }))
  const listed = NetworkMgr.lines(member)
  const hasCustom = wallet ? member === 'EthNetwork' : clears
  const custom = (hasCustom ? NetworkMgr.customLines(member) : []).map((line): LineRow => ({
    title: line.RpcUrl ?? '',
    subTitle: isMainnet(line) ? '' : networkName(line.NetworkName),
    line,
    isCustom: true,
  }))
  if (!wallet) return [...numbered(listed, _t('settingPage.networkLine')), ...custom]

  const Descriptor = descriptorClass(member)
  const builtIn = Descriptor?.defaultTestNetworkList().flatMap((config) => Descriptor.networkFromDataJson(config) ?? [])
  const tests = member === 'JXNetwork' ? [] : [...listed.filter((line) => !isMainnet(line)), ...(builtIn ?? [])]
  return [
    ...numbered(isForTests(wallet) ? [] : listed.filter(isMainnet), _t('settingPage.networkLine')),
    ...numbered(tests, _t('settingPage.testNetwork')),
    ...custom,
  ]
}

/** What a wallet may choose from, or without one the app. */
export function sectionsOf(wallet?: WalletAccount): (Section & { readonly rows: readonly LineRow[] })[] {
  return all
    .filter(({ member, clears }) => !wallet || clears || member === 'BtcNetwork')
    .filter(({ member }) => AppConfig.isSupportChain(chainOfNetwork(member)))
    .map((section) => ({ ...section, rows: rowsOf(section, wallet) }))
}

/** What stands between the current line and the chosen one. */
export function hurdleOf(
  { member, mostWallets = Infinity, clears }: Section,
  line: Line,
  wallet?: WalletAccount,
): 'none' | 'question' | 'password' | 'refusal' {
  if (line.servesSameChain((wallet ?? RedEvave.Blockchain)[member])) return 'none'
  const holders = RedEvave.Blockchain.NetworkMgr.walletsOn(member)
  if (wallet) return holders.includes(wallet) ? (clears ? 'question' : 'password') : 'none'
  if (clears && holders.length > 0) return 'question'
  return holders.length > mostWallets ? 'refusal' : 'none'
}
