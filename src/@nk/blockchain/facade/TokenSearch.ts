import { RedEvave } from '@core/globals'
import { Tools } from '@core/tools'
import type { NorvikBTCNetwork } from '../chain/bitcoin/BTCNetwork'
import { chainUtil } from '../chain/blockchainTools'
import { ERC20 } from '../chain/evm/abi'
import { NorvikDAduriRC20Token } from '../chain/evm/rc20'
import type { EvmDataSource, EvmLine } from '../chain/evm/source'
import { SupportNorvikDAduriRC20Token } from '../chain/evm/supportToken'
import { NorvikDAduriToken } from '../chain/evm/token'
import { NorvikDAduriUtil } from '../chain/evm/util'
import { type SupportRecord, supportTokenInfo } from '../chain/offeredCoins'
import { createCoinWithInfo, tokenKey, tokenKind } from '../chain/supportedCoins'
import { isSoundRow } from '../coin/soundRows'
import { tokenIcon } from '../coin/tokenIcon'
import { ask } from '../model'
import type { ChainDataSource } from '../network/ChainDataSource'
import type { ChainNetworkDescriptor } from '../network/ChainNetworkDescriptor'
import { builtLine, chainOfNetwork, networkMembers } from '../network/chainNetworkSet'
import type { WalletAccount } from '../wallet/WalletAccount'

export type FoundToken = SupportNorvikDAduriRC20Token<object>

export interface SearchScope {
  readonly chain: string
  /** That of ordinary tokens first. */
  readonly standards: readonly string[]
  readonly usesWalletLine?: true
}

/** An operation that a chain's client lacks is absent. */
type SearchClient = ChainDataSource &
  Partial<Pick<EvmDataSource, 'callRpc'> & Pick<NorvikBTCNetwork, 'downloadBrc20Icon'>>

export const SHORTEST_SEARCH = 2
const LONGEST_TICKER = 5

/** Finds tokens that no table names, and adds them: to the catalogue, and to the wallet where there is one. */
export class TokenSearch {
  private readonly line: ChainNetworkDescriptor | null

  constructor(
    private readonly scope: SearchScope,
    private readonly wallet: WalletAccount | null = null,
  ) {
    const member = networkMembers.find((one) => chainOfNetwork(one) === scope.chain)!
    const first = builtLine(scope.chain)
    const own = wallet?.[member]
    // The wallet's coin page lists the tokens of its own network alone
    this.line = (own && (scope.usesWalletLine || !own.servesSameChain(first)) && own) || first
  }

  private get client(): SearchClient | null {
    return this.line?.Network ?? null
  }
  private get MainTokenAddress(): string | null {
    return [this.wallet?.mainTokenOfChain(this.scope.chain)].flat()[0]?.Address ?? null
  }
  /** The build's tokens and the catalogue's. */
  get localTokens(): SupportRecord[] {
    return this.scope.standards.flatMap((standard) => supportTokenInfo(standard, this.wallet, this.MainTokenAddress))
  }
  /**
   * To the wallet; where there is none, to the catalogue. Another wallet's token isn't in this one. Tells it of many tokens,
   * once the function has been taken.
   */
  get hasAdded(): (token: FoundToken) => boolean {
    const known = new Set((this.wallet?.HoldingChainCoin ?? this.localTokens).map(tokenKey))
    return (token) => known.has(tokenKey(token))
  }

  // Searching

  /** By contract or by name. What fails finds nothing. */
  async searchingToken(text: string): Promise<FoundToken[]> {
    if (text.length < SHORTEST_SEARCH) return []
    try {
      const contract = this.contractIn(text)
      return await (contract ? this.withContract(contract) : this.askServer('searchTokenWithName', text))
    } catch (error) {
      console.log('search token error: ', error)
      return []
    }
  }

  private contractIn(text: string): string | undefined {
    const { chain, standards } = this.scope
    if (tokenKind(standards[0])?.id === 'InscriptionId') return text.length > LONGEST_TICKER ? text : undefined
    // Case doesn't count in hexadecimal addresses: a wrong checksum would hide the contract
    const forms = [text, Tools.addHexHeader(text.toLowerCase())]
    const util = chainUtil(chain)
    const address = forms.find((form) => util?.isValidatdAduriAddress(form))
    return address && util?.toMachineAddress(address)
  }

  private async withContract(contract: string): Promise<FoundToken[]> {
    const known = this.localTokens.find((one) =>
      Tools.isSameAddress(one.InscriptionId ?? one.ContractAddress, contract),
    )
    if (known) return this.entriesOf(known)
    if (this.client?.searchTokenWithContractAddress) {
      const found = await this.askServer('searchTokenWithContractAddress', contract)
      // Users don't compare a contract that they have typed. The ids of other tokens are searched for like names
      return found.filter((one) => !one.ContractAddress || Tools.isSameAddress(one.ContractAddress, contract))
    }
    const [Name, Symbol, Decimal] = await Promise.all(
      ['name', 'symbol', 'decimals'].map((name) => this.read(contract, name)),
    )
    const { NetworkName: Network, ChainID } = this.line!
    const token = { ContractAddress: contract, Name, Symbol, Decimal: Number(Decimal), Network, ChainID }
    return Name && Symbol && isSoundRow(token) ? this.entriesOf(token) : []
  }
  private async askServer(operation: 'searchTokenWithName' | 'searchTokenWithContractAddress', text: string) {
    const { client } = this
    const found = client?.[operation] ? await ask<object[]>((callback) => client[operation]!(text, callback)) : []
    return found
      .filter((one) => one instanceof SupportNorvikDAduriRC20Token)
      .filter(({ Contract }) => this.scope.standards.includes(Contract))
  }
  private entriesOf(info: Partial<SupportRecord>): FoundToken[] {
    const Support = tokenKind(info.Contract ?? this.scope.standards[0])?.Support
    return Support ? [new Support({ ...info })] : []
  }

  /** Asks the contract itself. */
  private async read(contract: string, methodName: string): Promise<string> {
    const { client } = this
    const token = createCoinWithInfo({ Contract: this.scope.standards[0] })
    if (!client?.callRpc || !(token instanceof NorvikDAduriToken)) throw new Error('get Decimal fail!')
    const question = { toContractAddress: token.chainAddressToHexAddress(contract), abiList: ERC20, methodName }
    const [answer] = await NorvikDAduriUtil.callAbiMethod({ callRpc: client.callRpc.bind(client) }, question)
    return String(answer)
  }

  // Adding

  /** With wrong decimals every amount of the token would be wrong: they are never guessed, nor taken from the catalogue. */
  async _prepareTokenInfo(token: FoundToken): Promise<FoundToken> {
    const coin = createCoinWithInfo(token.TokenInfo)
    if (!(coin instanceof NorvikDAduriRC20Token)) return token
    try {
      const { askDecimals } = await import('../chain/evm/decimals')
      token.Decimal = (await askDecimals(coin, this.line as EvmLine | null)).Decimal
    } catch (error) {
      // The search's number does for a balance. A payment asks again
      if (token.Decimal < 0) throw error
    }
    return token
  }

  /** Answers with the reason when the wallet refused the token. The catalogue takes it all the same. */
  addToken(token: FoundToken): string | null {
    this.fetchIcon(token)
    const { wallet, MainTokenAddress: Address } = this
    const coin = wallet && createCoinWithInfo({ ...token.TokenInfo, WalletID: wallet.WalletID, Address })
    const result = wallet?.insertCoinToWallet(coin, true)
    const { TokenInfoMgr } = RedEvave.Blockchain
    TokenInfoMgr.checkAndAddSupportToken(token.TokenInfo)
    TokenInfoMgr.correctDecimals(token, token.Decimal)
    return result && 'error' in result ? result.message : null
  }

  private fetchIcon({ Symbol: symbol, ContractAddress, IconUrl }: FoundToken): void {
    const { client } = this
    const name = tokenIcon.blockChainIconNameCreater(this.scope.chain, symbol, ContractAddress ?? '')
    if (client?.downloadBrc20Icon) {
      const download = () => client.downloadBrc20Icon?.(symbol, tokenIcon.tokenIconFullPath(name), () => {})
      tokenIcon.isTokenIconExists(name).then(
        (isThere) => isThere || download(),
        (error: unknown) => console.log('download icon err: ', error),
      )
    } else if (IconUrl) void tokenIcon.downloadTokenIcon(IconUrl, name)
  }
}
