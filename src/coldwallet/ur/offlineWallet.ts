import { _t, AppConfig, DUDWallet, RedEvave } from '@core/globals'
import { Tools } from '@core/tools'
import type { WalletCardCore } from '@nk/blockchain/card/reader'
import { chainIDOfChain, mainTokenNameOfChain } from '@nk/blockchain/chain/blockchainTools'
import type { NorvikDAduriToken } from '@nk/blockchain/chain/evm/token'
import type { KeyNode } from '@nk/blockchain/chain/keys'
import { registered } from '@nk/blockchain/chain/registry'
import { createCoinWithInfo, tokenOfBuild } from '@nk/blockchain/chain/supportedCoins'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'

/** What a transaction's call data is. */
export const CONTRACT_TYPE = { NONE: 'NONE', TRANSFER: 'TRANSFER', UNDECODE: 'UNDECODE' } as const

/** What another wallet asks this one to sign. Amounts are in smallest units. */
export interface URRequest {
  readonly requestId?: Uint8Array
  readonly fromAddress: string
  readonly chainId: number
  /** Of the account among those that the other wallet has derived. */
  readonly AddressIndex?: number
  /** The receiver, or the contract that is called. Empty without either. */
  readonly ToAddress: string
  /** The bytes to sign. Only a transaction has them, and the fields below. */
  readonly tx?: Uint8Array
  /** Of the token that is transferred. */
  readonly ContractAddress?: string
  readonly Amount?: string
  readonly TxContractType?: keyof typeof CONTRACT_TYPE
  /** Who gets a token that is shown as a call. */
  readonly Receiver?: string
  readonly TxData?: string
  readonly Type?: number
  /** Before type 2, the gas price. */
  readonly MaxFeePerGas?: string
  readonly GasLimit?: string
}

/** A complete code without `data` is no request that can be read. */
export interface URScan {
  readonly isFinish: boolean
  readonly data?: URRequest
}

export interface UREncoder {
  nextPart(): string
}

export const signsForOthers = ({ WalletType }: WalletAccount): boolean => WalletType === 'HD' || WalletType === 'DUD'

/** A lost card and the one that replaced it hold the same account: the user chooses by the current wallet. */
const rank = (wallet: WalletAccount) => (!signsForOthers(wallet) ? 2 : wallet === RedEvave.CurrentWallet ? 0 : 1)

type Holder = { wallet: WalletAccount | null; token: NorvikDAduriToken | null }

const isAssetOf = (coin: BlockChainCoin, { chainId, ContractAddress }: URRequest) =>
  AppConfig.isSupportChainUR(coin.BelongToChain) &&
  chainIDOfChain(coin.BelongToChain) === chainId &&
  (ContractAddress ? Tools.isSameAddress(coin.ContractAddress, ContractAddress) : coin.isGasToken)

/** What the request moves, where the wallet lists no such coin. Of a token only its call tells. */
function mainCoinFor({ chainId, ContractAddress }: URRequest): Partial<BlockChainCoin> | null {
  const isIt = (chain: string) => AppConfig.isSupportChainUR(chain) && chainIDOfChain(chain) === chainId
  const Name = !ContractAddress && mainTokenNameOfChain([...registered.keys()].find(isIt) ?? '')
  return Name ? { Name, isGasToken: true } : null
}

/**
 * The code that connects the other wallet lets it derive further accounts, and receive with each on every EVM chain. The
 * wallet here lists only the first, and that on its own chains.
 */
function unlistedAccount(request: URRequest, wallets: readonly WalletAccount[]): Holder {
  const { fromAddress: Address, AddressIndex } = request
  const isItsOwn = (coin: BlockChainCoin) =>
    AppConfig.isSupportChainUR(coin.BelongToChain) && Tools.isSameAddress(coin.Address, Address)
  const wallet = AddressIndex
    ? RedEvave.CurrentWallet
    : wallets.find(({ HoldingChainCoin }) => HoldingChainCoin.some(isItsOwn))
  const first = wallet?.HoldingChainCoin.find((coin) => isAssetOf(coin, request)) ?? mainCoinFor(request)
  const isKnown = first && (first.isGasToken || tokenOfBuild(first)) // the decimals of others may be a server's word
  if (!isKnown || !wallet || !signsForOthers(wallet)) return { wallet: null, token: null }
  const { Name, Contract, ContractAddress } = first
  const token = createCoinWithInfo({
    Name,
    WalletID: wallet.WalletID,
    Contract,
    ContractAddress,
    Address,
    AddressIndex,
  })
  return { wallet, token: token as NorvikDAduriToken | null }
}

/** Its libraries are big, and few people need them. */
const signer = () => import('./signer')

/** Signs for wallets that keep no keys themselves. */
export const OfflineWalletModule = {
  CONTRACT_TYPE,

  decoderScanData: async (part: string): Promise<URScan> => (await signer()).decoderScanData(part),

  /** The local wallet that holds the requested account, and its coin. */
  tokenWithURCode(request: URRequest): Holder {
    const isAsked = (coin: BlockChainCoin): coin is NorvikDAduriToken =>
      isAssetOf(coin, request) && Tools.isSameAddress(coin.Address, request.fromAddress)
    const wallets = RedEvave.WalletMgr.WalletAccounts.toSorted((a, b) => rank(a) - rank(b))
    for (const wallet of wallets) {
      const token = wallet.WalletType !== 'OB' && wallet.HoldingChainCoin.find(isAsked)
      if (token) return { wallet, token }
    }
    return unlistedAccount(request, wallets)
  },

  /** For the transfer of a token that no wallet lists: without its decimals, only the call itself tells what is signed. */
  asCall(request: URRequest): URRequest {
    const { ContractAddress, ToAddress: Receiver, ...rest } = request
    if (!ContractAddress) return request
    return { ...rest, ToAddress: ContractAddress, Amount: '0', TxContractType: CONTRACT_TYPE.UNDECODE, Receiver }
  },

  async signTransaction(wallet: HDWallet, token: BlockChainCoin, request: URRequest, password: string) {
    const node = wallet.HDNodeForCoin(token, password)
    if (!node) throw new Error(_t('common.walletAccountPwIncorrect'))
    return (await signer()).signRequest(request, node)
  },
  signDUDTransaction: async (request: URRequest, node: KeyNode) => (await signer()).signRequest(request, node),

  /** Null under a wrong password. */
  async bindOfflineHDWallet(wallet: HDWallet, password: string): Promise<UREncoder | null> {
    const seed = wallet._getSeed(password)
    return seed && (await signer()).accountCode(seed, wallet.Name)
  },
  /** Null for the card of another wallet. */
  async bindOfflineDUDWallet(wallet: WalletAccount, card: WalletCardCore): Promise<UREncoder | null> {
    const seed = card.WalletID === wallet.WalletID && DUDWallet?.seedOfCard(card)
    return seed ? (await signer()).accountCode(seed, wallet.Name) : null
  },
}
