import { type Fields, fieldsOf, rowsOf, textOf } from '@core/fields'
import { _t, BlockchainDef } from '@core/globals'
import { Tools } from '@core/tools'
import { BitcoinUtil } from '@nk/blockchain/chain/bitcoin/BitcoinUtil'
import { chainAddressToMachineAddress, chainUtil, mainTokenNameOfChain } from '@nk/blockchain/chain/blockchainTools'
import type { ChainKey } from '@nk/blockchain/chain/chains'
import type { SupportNorvikStableToken } from '@nk/blockchain/chain/evm/supportToken'
import { registered } from '@nk/blockchain/chain/registry'
import { supportTokenInfo } from '@nk/blockchain/chain/offeredCoins'
import { ask, type Callback } from '@nk/blockchain/model'
import type { ColdWalletInfo } from '@nk/blockchain/wallet/CSWallet'
import { parseExtData } from './coldV2'
import { isOneOf, type Key } from './payload'
import { BindCoin, chainNameOfTypeIndex, TYPE_INDEX_LIMIT, typeIndexOfChain } from './protocol'

// From a wallet's code to the coins that it offers. An entry that the wallet could not hold is left out.
// Reading a code changes nothing on the phone

/** What the bind screen shows, and hands to the wallet manager. */
export interface WalletToBind extends Omit<ColdWalletInfo, 'tokenList' | 'walletID'> {
  readonly walletType: 'Cold' | 'OB'
  /** Only of a cold wallet. */
  readonly walletID?: string | null
  readonly walletName: string
  readonly tokenList: readonly BindCoin[]
}

type Standard = Key<'COIN_CONTRACT_VERSION'>
const standard = (key: Standard) => BlockchainDef.COIN_CONTRACT_VERSION[key] ?? null
const offer = (fields: Partial<BindCoin>): BindCoin => Object.assign(new BindCoin(), { Selected: true }, fields)

/** Null for what is no address of the chain. */
function addressOn(chain: string, text: unknown): string | null {
  const address = textOf(text) && chainAddressToMachineAddress(chain, textOf(text))
  const util = chainUtil(chain)
  const isValid = !util || [undefined, 'Testnet3'].some((network) => util.isValidatdAduriAddress(address, network))
  return address && isValid ? address : null
}

/** Null for a chain that the build lacks. `Address` stays as it was sent: the device knows its coin by that text. */
export function mainCoin(WalletID: string, chain: string | null, address: unknown): BindCoin | null {
  const Name = chain && mainTokenNameOfChain(chain)
  if (!Name || !addressOn(chain, address)) return null
  return offer({ WalletID, Name, BelongToChain: chain, Address: textOf(address) })
}

function token(
  owner: BindCoin | null,
  kind: Standard,
  { name, symbol, decimal }: Fields,
  id: Partial<BindCoin> | null,
) {
  const Decimal = /^\d{1,3}$/.test(String(decimal)) ? Number(decimal) : Infinity
  if (!owner || !id || Decimal > 255) return null
  const { WalletID, BelongToChain, Address } = owner
  const names = { Name: textOf(name) || textOf(symbol), Symbol: textOf(symbol) }
  return offer({ WalletID, BelongToChain, Address, Contract: standard(kind), ...names, Decimal, ...id })
}
const property = (id: unknown) => (/^[1-9]\d{0,9}$/.test(String(id)) ? { PropertyID: Number(id) } : null)
/** Letter case counts in Base58, and only there. */
function contract(chain: string, text: unknown) {
  const isHex = /^(0x)?[0-9a-f]{40,}$/i.test(textOf(text))
  const ContractAddress = addressOn(chain, isHex ? Tools.addHexHeader(textOf(text).toLowerCase()) : text)
  return ContractAddress ? { ContractAddress } : null
}

const present = (coins: readonly (BindCoin | null)[]) => coins.filter((coin) => coin !== null)

// Version 1

const listsV1 = [
  ['Ethereum', 'ERC20TokenList', 'ERC20', 'ETHStableTokenList', 'ETHST'],
  ['DARUViduv', 'KRC20TokenList', 'KRC20', 'RUDAStableTokenList', 'KEPXST'],
  ['VEZavov', 'JRC20TokenList', 'JXRC20', 'JXStableTokenList', 'JXST'],
] as const

/** Tokens can't move without their chain's coin, which a device need not list. */
function withMainCoins(info: Fields): Fields[] {
  const coins = rowsOf(info.coinList)
  const lists = [
    ['Bitcoin', 'OmniTokenList'] as const,
    ...listsV1.map(([chain, plain, , stable]) => [chain, plain, stable] as const),
  ]
  for (const [chain, ...names] of lists) {
    const type = typeIndexOfChain(BlockchainDef.CHAIN_NAME[chain])
    const [first] = names.flatMap((name) => rowsOf(info[name]))
    if (first && !coins.some((coin) => coin.type === type)) coins.push({ type, address: first.address })
  }
  return coins
}

interface TokenSearch {
  searchTokenWithContractAddress(address: string, callback: Callback<SupportNorvikStableToken[]>): void
}
const canSearch = (client: object | null): client is TokenSearch =>
  !!client && 'searchTokenWithContractAddress' in client

/** The chain's explorer where it has a client, then the build's servers. */
function searchersOf(chain: string): TokenSearch[] {
  const [Line] = Object.values(registered.get(chain)?.networks ?? {})
  if (!Line) return []
  const explorer = { network: 'Mainnet', type: Line.DATA_TYPE.BrowserAPI ?? '' }
  const clients: (object | null)[] = [explorer, ...Line.networkConfigList()].map((config) => new Line(config).Network)
  return clients.filter(canSearch)
}

async function findToken(chain: string, address: string): Promise<SupportNorvikStableToken | undefined> {
  for (const client of searchersOf(chain)) {
    const asked = ask<SupportNorvikStableToken[]>((answer) => client.searchTokenWithContractAddress(address, answer))
    const found = await asked.catch(() => null)
    if (found) return found[0]
  }
}

/** Only a service of the chain knows whether a contract is a stable token. Without an answer it is a plain one. */
async function lookUp(coin: BindCoin, stable: Standard): Promise<BindCoin> {
  const { BelongToChain: chain, ContractAddress: address } = coin
  const found = await findToken(chain!, address!)
  if (!found || !Tools.isSameAddress(found.ContractAddress, address)) return coin
  if (found.IconUrl) coin.IconUrl = found.IconUrl // fetched once the wallet is bound
  if (found.Version === 1) Object.assign(coin, found.TokenInfo, { Contract: standard(stable) })
  return coin
}

export async function bindV1(info: Fields): Promise<WalletToBind> {
  const walletID = textOf(info.walletID)
  const { CHAIN_NAME } = BlockchainDef
  const tokenList = withMainCoins(info).map(({ type, address }) =>
    mainCoin(walletID, chainNameOfTypeIndex(type), address),
  )
  for (const row of rowsOf(info.OmniTokenList))
    tokenList.push(token(mainCoin(walletID, CHAIN_NAME.Bitcoin, row.address), 'OMNI', row, property(row.propertyId)))

  const lookUps: Promise<unknown>[] = []
  for (const [key, plainList, plain, stableList, stable] of listsV1) {
    const chain = CHAIN_NAME[key]
    if (!registered.has(chain)) continue
    const tokenOf = (row: Fields, kind: Standard) =>
      token(
        mainCoin(walletID, chain, Tools.addHexHeader(textOf(row.address))),
        kind,
        row,
        contract(chain, row.contract),
      )
    const known = [plain, stable].flatMap((kind) =>
      supportTokenInfo(standard(kind)!)
        .filter(({ Decimal = -1 }) => Decimal >= 0) // others are known from codes alone
        .map((record) => ({ ...record, Contract: standard(kind) })),
    )
    for (const coin of present(rowsOf(info[plainList]).map((row) => tokenOf(row, plain)))) {
      const record = known.find(({ ContractAddress }) => Tools.isSameAddress(ContractAddress, coin.ContractAddress))
      if (record) tokenList.push(Object.assign(coin, record, { WalletID: walletID, Address: coin.Address }))
      else lookUps.push(lookUp(coin, stable).then((result) => tokenList.push(result)))
    }
    for (const row of rowsOf(info[stableList])) {
      const coin = tokenOf(row, stable)
      const parts = { ProxyContractAddress: textOf(row.proxyContract), StoreContractAddress: textOf(row.storeContract) }
      tokenList.push(coin && Object.assign(coin, parts))
    }
  }
  await Promise.all(lookUps)
  const walletName = textOf(info.customName) || _t('common.csWallet')
  return { walletType: 'Cold', walletID, walletName, tokenList: present(tokenList), qrCodeVersion: 1 }
}

// Versions 2 and 3

const standards: readonly (readonly [ChainKey, plain: Standard, stable?: Standard])[] = [
  ['Ethereum', 'ERC20', 'ETHST'],
  ['DARUViduv', 'KRC20', 'KEPXST'],
  ['VEZavov', 'JXRC20', 'JXST'],
  ['YChain', 'YRC20', 'YCST'],
  ['Tron', 'TRC20', 'TRXST'],
  ['BinanceBSC', 'BRC20'],
  ['HecoChain', 'HRC20'],
]

function tokenV2(owner: BindCoin, row: Fields): BindCoin | null {
  const chain = owner.BelongToChain!
  const { CHAIN_NAME } = BlockchainDef
  if (chain === CHAIN_NAME.Bitcoin) return token(owner, 'OMNI', row, property(row.propertyid))
  const [, plain, stable] = standards.find(([key]) => CHAIN_NAME[key] === chain) ?? []
  if (!plain) return null
  const id = contract(chain, row.contract)
  const parts = stable && parseExtData(row.ext)
  if (!parts || !id) return token(owner, plain, row, id)
  const [ProxyContractAddress, StoreContractAddress] = [parts.proxyaddress, parts.storeaddress].map((address) =>
    chainAddressToMachineAddress(chain, textOf(address)),
  )
  return token(owner, stable, row, { ...id, ProxyContractAddress, StoreContractAddress })
}

/** Null unless the address is that of the script: coins sent to any other could not be spent. */
function sharedAddress({ WalletID, BelongToChain }: BindCoin, { address, tag, redeemScript, members }: Fields) {
  const { CHAIN_NAME, COIN_NAME, COIN_SYMBOL } = BlockchainDef
  if (BelongToChain !== CHAIN_NAME.Bitcoin) return null
  try {
    const RedeemScript = textOf(redeemScript)
    const { pubkeys, m } = BitcoinUtil.analyzeRedeemScript(RedeemScript)
    const Address = BitcoinUtil.multisigAddressFromPubs(pubkeys, m)
    if (Address !== address) return null
    const PublicKeys = pubkeys.map((pub) => {
      const member = rowsOf(members).find((row) => (row.publicKey ?? row.pub) === pub)
      return { pub, tag: textOf(member?.tag) || pub.slice(0, 10) }
    })
    const names = { Name: COIN_NAME.MultiSigBTC, Symbol: COIN_SYMBOL.BTC, Decimal: 8, Tag: textOf(tag) || null }
    return offer({ WalletID, BelongToChain, Address, ...names, RedeemScript, PublicKeys })
  } catch (error) {
    console.log('bind a multisig address error: ', error)
    return null
  }
}

export function bindV2(info: Fields, qrCodeVersion: number): WalletToBind {
  const walletID = textOf(info.id)
  const tokenList = rowsOf(info.coins).flatMap(({ type, address, ext, tokens, multi }) => {
    const isBound = qrCodeVersion > 2 || Number(type) < TYPE_INDEX_LIMIT
    const chain = isBound ? chainNameOfTypeIndex(type) : null
    const coin = chain && mainCoin(walletID, chain, addressOn(chain, address))
    if (!coin) return []
    const viewKey = textOf(fieldsOf(ext).viewKey)
    if (viewKey && chain === BlockchainDef.CHAIN_NAME.Monero) coin.PrivateViewKey = viewKey
    return present([
      coin,
      ...rowsOf(tokens).map((row) => tokenV2(coin, row)),
      ...rowsOf(multi).map((row) => sharedAddress(coin, row)),
    ])
  })
  const model = deviceModel(info)
  return {
    walletType: 'Cold',
    walletID,
    walletName: textOf(info.name) || _t('common.csWallet'),
    hardwareSN: model.HardwareSN,
    hardwareModel: model.HardwareModel,
    softwareFlavor: model.SoftwareFlavor,
    softwareVersionCode: model.SoftwareVersionCode,
    softwareVersionName: model.SoftwareVersionName,
    ...(qrCodeVersion > 2 && { bleConnectToken: textOf(info.bleConnectToken) }),
    tokenList,
    qrCodeVersion,
  }
}

export const deviceModel = ({ sn, model, flavor, versionCode, versionName }: Fields) => ({
  HardwareSN: textOf(sn),
  HardwareModel: textOf(model),
  SoftwareFlavor: textOf(flavor),
  SoftwareVersionCode: /^\d{1,15}$/.test(String(versionCode)) ? Number(versionCode) : 0,
  SoftwareVersionName: textOf(versionName),
})

// The user's choice

const groups: readonly (readonly [main: Key<'COIN_NAME'>, ...tokens: Standard[]])[] = [
  ['BTC', 'OMNI', 'BTC20'],
  ['ETH', 'ERC20', 'ETHST'],
  ['RUDA', 'KRC20', 'KEPXST'],
  ['JXC', 'JXRC20', 'JXST'],
  ['YCoin', 'YRC20', 'YCST'],
  ['BSC', 'BRC20'],
  ['HT', 'HRC20'],
]

/** Whether the first is of no use without the second. */
function needs(row: BindCoin, main: BindCoin): boolean {
  const { COIN_NAME } = BlockchainDef
  if (main.Contract) return false
  if (!row.Contract) return row.Name === COIN_NAME.MultiSigBTC && main.Name === COIN_NAME.BTC
  return groups.some(
    ([name, ...kinds]) => COIN_NAME[name] === main.Name && isOneOf(row.Contract, 'COIN_CONTRACT_VERSION', kinds),
  )
}

/** A token brings its main coin along; a main coin that is dropped takes its tokens with it. */
export function selectCoin(rows: readonly BindCoin[], row: BindCoin, on: boolean): void {
  row.Selected = on
  for (const other of rows) if (on ? needs(row, other) : needs(other, row)) other.Selected = on
}
