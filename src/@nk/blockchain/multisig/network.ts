import type { MultisigConfig } from '@app/okuwallet/baseAppConfig'
import { _t } from '@core/globals'
import { Tools } from '@core/tools'
import { BlockchainTools } from '../chain/abiTools'
import { chainAddressToMachineAddress, chainUtil } from '../chain/blockchainTools'
import type { Abi } from '../chain/Chain'
import { AbiLib, method } from '../chain/evm/abi'
import { type EvmLine, lineOf } from '../chain/evm/source'
import { NorvikDAduriUtil } from '../chain/evm/util'
import { unlessRefused } from '../model'
import { agreeing } from '../network/agree'
import { accountAddress, orderHash } from './computed'

// An entry of the build needs ABIs of its own only where its contracts differ from these

const creation = 'address singleton, bytes initializer, uint256 salt'
const NDAduriMultisigFactoryContractABI: Abi = [
  method('calculateProxyWithNonce', creation, 'address', true),
  method('createProxyWithNonce', creation, 'address'),
  method('isProxy', 'address account, address[] singletons', 'bool', true),
]
const NDAduriMultisigAccountABI: Abi = [
  method('setup', 'address[] owners, uint256 threshold, address fallbackHandler, address manager', ''),
  method('execTransaction', 'address to, uint256 value, bytes data, uint256 operation, bytes signatures', ''),
  method('getOwnersAndThreshold', '', 'address[], uint256', true),
  method('nonce', '', 'uint256', true),
  method('hashToSign', 'address to, uint256 value, bytes data, uint256 nonce', 'bytes32', true),
]
const NDAduriMultisigAccountMgrABI: Abi = [
  method('balanceOf', 'address user', 'uint256', true),
  method('ownedAllWallets', 'address user, uint256 start', 'address[]', true),
]

const NOBODY = `0x${'0'.repeat(40)}`

/** What an account is asked to do. Addresses and numbers are hexadecimal. */
export interface AccountCall {
  readonly to: string
  readonly value: string
  readonly data: string
}
export interface PartnerSetting {
  /** In the chain's own form. */
  readonly Partners: readonly string[]
  readonly Threshold: number
}
/** The arguments by which the factory makes an account, and the address that it will have. */
export interface Creation {
  readonly accountAddress: string
  readonly data: string
}

/** An address as contracts take and compare it. Throws for a text that is none of the chain's. */
export function contractAddress(chain: string, address: string): string {
  return Tools.addHexHeader(chainUtil(chain)?.addressToContractHex?.(address) ?? address).toLowerCase()
}

/** An owner who is listed twice could sign for two. */
export const isSoundSetting = ({ Partners, Threshold }: PartnerSetting): boolean =>
  Number.isInteger(Threshold) &&
  Threshold > 0 &&
  Threshold <= Partners.length &&
  new Set(Partners.map((address) => address.toLowerCase())).size === Partners.length
/** The same partners in any order, and the same threshold. */
export const isSameSetting = (one: PartnerSetting, other: PartnerSetting): boolean =>
  one.Threshold === other.Threshold &&
  one.Partners.length === other.Partners.length &&
  one.Partners.every((address) => other.Partners.some((same) => Tools.isSameAddress(address, same)))

/** Factory, accounts and account manager of one entry of the build. Addresses go in and come out in the chain's form. */
export class NorvikDAduriMultisigNetwork {
  /** Without `line` the questions go to the app's own server of the chain. */
  constructor(
    readonly BelongToChain: string,
    readonly config: MultisigConfig | null,
    private readonly line = (): EvmLine | null => lineOf(BelongToChain),
  ) {}

  // An account

  /** Where no contract stands yet, a node gives an empty answer. */
  async updateConfirmedState(account: string): Promise<boolean> {
    const answer = await this.ask(account, this.accountAbi, 'getOwnersAndThreshold')
    return answer !== null && isSoundSetting({ Partners: this.addresses(answer[0]), Threshold: countOf(answer[1]) })
  }
  async updateNonce(account: string): Promise<number> {
    return countOf((await this.read(account, this.accountAbi, 'nonce'))[0])
  }
  /** What partners sign to have an account make a call. Asks nobody where the build says how it is made. */
  async hashToSign(account: string, call: AccountCall, nonce: number): Promise<string> {
    return this.ownHash(account, call, nonce) ?? this.getSignHashFromContract(account, call, nonce)
  }
  private ownHash(account: string, call: AccountCall, nonce: number): string | null {
    return orderHash(this.entry, this.hex(account), call, nonce)
  }
  /** Signatures of another hash would be refused by the contract once all partners have signed. */
  async getSignHashFromContract(account: string, call: AccountCall, nonce: number): Promise<string> {
    const { to, value, data } = call
    const hash = await this.confirm(this.ownHash(account, call, nonce), (network) =>
      network.read(account, this.accountAbi, 'hashToSign', to, value, data, nonce),
    )
    if (!hash) throw new Error(_t('MultisigEToken.otherHash'))
    return hash
  }
  async checkMultisigAccountPartnerAndThreshold(account: string): Promise<PartnerSetting> {
    const answer = await this.ask(account, this.accountAbi, 'getOwnersAndThreshold')
    if (!answer) throw new Error('get invalid ms account threshold value')
    return { Partners: this.addresses(answer[0]), Threshold: countOf(answer[1]) }
  }
  encodeExec({ to, value, data }: AccountCall, signatures: string): string | null {
    return (
      this.config &&
      BlockchainTools.encodeAbiMethodData(this.accountAbi, 'execTransaction', [to, value, data, 0, signatures])
    )
  }

  /** What a call that carried an order out has paid in the chain's coin: nothing, for any other call. Null where nobody can say. */
  async paidBy(
    hash: string,
  ): Promise<{ readonly FromAddress: string; readonly ToAddress: string; readonly Amount: string } | null> {
    const asked = [Tools.addHexHeader(hash)]
    type Call = { readonly to?: unknown; readonly input?: unknown } | null
    const found = await unlessRefused(
      NorvikDAduriUtil.callRpcMethod<Call>(this.line()?.Network, 'eth_getTransactionByHash', asked),
    )
    if (!found) return null
    try {
      const data = String(found.input)
      const [to, value] = BlockchainTools.decodeAbiMethodData(this.accountAbi, 'execTransaction', data)!
      const [FromAddress = '', ToAddress = ''] = this.addresses([found.to, to])
      return { FromAddress, ToAddress, Amount: String(value) }
    } catch {
      return { FromAddress: '', ToAddress: '', Amount: '0' }
    }
  }

  // The factory

  /** Only then the address is known to run the account's code: any other contract can answer what it likes. */
  async isProxy(address: string): Promise<boolean> {
    const { FactoryContractAddress, AccountLogicContractAddress } = this.entry
    const asked = [this.hex(address), [this.hex(AccountLogicContractAddress)]]
    return (await this.read(FactoryContractAddress, this.factoryAbi, 'isProxy', ...asked))[0] === true
  }
  /** Of an account that the factory has made. Else null. */
  async settingOf(address: string): Promise<PartnerSetting | null> {
    const setting = (await this.isProxy(address)) ? await this.checkMultisigAccountPartnerAndThreshold(address) : null
    return setting && isSoundSetting(setting) ? setting : null
  }

  /** With a new salt each time: the same partners get another account. */
  async planAccount({ Partners, Threshold }: PartnerSetting): Promise<Creation> {
    const { FactoryContractAddress, AccountLogicContractAddress, FallbackHandlerAddress, AccountMgrContractAddress } =
      this.entry
    const owners = Partners.map((address) => this.hex(address)).toSorted()
    const helpers = [FallbackHandlerAddress, AccountMgrContractAddress].map((address) => this.hex(address || NOBODY))
    const initializer = BlockchainTools.encodeAbiMethodData(this.accountAbi, 'setup', [owners, Threshold, ...helpers])
    const values = [this.hex(AccountLogicContractAddress), initializer, `0x${Tools.randomHexAddress(26)}`]
    const data = initializer && BlockchainTools.encodeAbiMethodData(this.factoryAbi, 'createProxyWithNonce', values)
    if (!data) throw new Error('encode setup function fail')
    const own = accountAddress(this.BelongToChain, this.hex(FactoryContractAddress), this.entry, values)
    const address = await this.confirm(own, (network) =>
      network.read(FactoryContractAddress, this.factoryAbi, 'calculateProxyWithNonce', ...values),
    )
    if (!address) throw new Error(_t('MultisigEToken.otherAddress'))
    if (address === NOBODY) throw new Error('predict multisig account address get null result')
    return { accountAddress: this.addresses([address])[0]!, data }
  }

  // The account manager

  async countAccounts(user: string): Promise<number> {
    const [count] = (await this.askManager('balanceOf', this.hex(user))) ?? []
    if (count === undefined) throw new Error('check ms account number get not a number result')
    return countOf(count)
  }
  /** `start` counts from 1. */
  async listAccounts(user: string, start: number): Promise<string[]> {
    return this.addresses((await this.askManager('ownedAllWallets', this.hex(user), start))?.[0])
  }
  private async askManager(name: string, ...values: unknown[]): Promise<unknown[] | null> {
    const { AccountMgrContractAddress, AccountMgrContractABI = NDAduriMultisigAccountMgrABI } = this.entry
    if (!AccountMgrContractAddress) throw new Error('invalid config to access.')
    return this.ask(AccountMgrContractAddress, AccountMgrContractABI, name, ...values)
  }

  private get entry(): MultisigConfig {
    if (!this.config) throw new Error('null config to access')
    return this.config
  }
  private get factoryAbi(): Abi {
    return this.config?.FactoryContractABI ?? NDAduriMultisigFactoryContractABI
  }
  private get accountAbi(): Abi {
    return this.config?.AccountLogicContractABI ?? NDAduriMultisigAccountABI
  }
  private hex(address: string): string {
    return contractAddress(this.BelongToChain, address)
  }
  private addresses(list: unknown): string[] {
    const given: unknown[] = Array.isArray(list) ? list : []
    return given.map((address) => chainAddressToMachineAddress(this.BelongToChain, String(address).toLowerCase()))
  }

  /**
   * What a contract answers, if the phone has worked out the same. Where it couldn't, two servers must say so if the line has two.
   * Null where they differ.
   */
  private async confirm(own: string | null, question: (network: this) => Promise<unknown[]>): Promise<string | null> {
    const line = this.line()
    const agreed = await agreeing(own || !line ? [line] : line.eachServer, (server) =>
      question(new NorvikDAduriMultisigNetwork(this.BelongToChain, this.config, () => server) as this),
    )
    const answer = agreed && String(agreed.answer[0])
    if (!own) return answer
    return Tools.isSameAddress(answer, own) ? own : null
  }

  /** Null when no contract answers. */
  private async ask(to: string, abi: Abi, name: string, ...values: unknown[]): Promise<unknown[] | null> {
    const entry = BlockchainTools.abiFromListWithName(abi, name)
    if (!entry) throw new Error(`The contract has no ${name}`)
    const call = { to: this.hex(to), data: AbiLib.encodeMethod(entry, values) }
    const result = await NorvikDAduriUtil.callRpcMethod(this.line()?.Network, 'eth_call', [call, 'latest'])
    return result === '0x' ? null : AbiLib.decodeMethod(entry, result)
  }
  private async read(to: string, abi: Abi, name: string, ...values: unknown[]): Promise<unknown[]> {
    const answer = await this.ask(to, abi, name, ...values)
    if (!answer) throw new Error(`There is no contract at ${to}`)
    return answer
  }
}

function countOf(value: unknown): number {
  const count = Number(value)
  if (!Number.isSafeInteger(count)) throw new Error('The contract gave an unusable number')
  return count
}
