import { bytesToHex, hexToBytes } from '@noble/hashes/utils.js'
import { _t, RedEvave } from '@core/globals'
import { DAY, HOUR, MINUTE } from '@core/spans'
import { Tools } from '@core/tools'
import type { Source } from '../../model'
import type { WalletAccount } from '../../wallet/WalletAccount'
import { BlockchainTools } from '../abiTools'
import { AbiLib, ERC20 } from '../evm/abi'
import { isPartner, type MultiKeyCoin, MultiKeyTRC20Token, MultiKeyTRX, type PartnerKey } from './coin/multiKey'
import { callOf, paymentOf } from './coin/transactions'
import type { TronClient } from './network'
import { Raw, Transaction } from './protobuf'
import { contractJsonToProtobuf, signBytes, signTransaction, verifySignedData } from './sign'
import { tokenInfos } from './tokenInfos'
import { TronUtil } from './util'

/** A minute less than the longest that the chain allows. */
const LIFETIME = DAY - MINUTE
/** So long a block can take a permission update. */
const UPDATE_LIFETIME = HOUR
/** A bit for each type of contract that the partners may sign: 0 to 6, 8 to 20, 30 to 33 and 41 to 46. */
const OPERATIONS = '7fff1fc0037e'.padEnd(64, '0')
/** The chain's number for a permission that is neither the owner's nor a witness's. */
const ACTIVE = 2n
/** The highest fee limit that a wallet offers, in sun. */
const HIGHEST_FEE_LIMIT = 1_000_000_000n

interface AccountInfo {
  readonly Address: string
  readonly Keys: readonly PartnerKey[]
  readonly WalletID: string
  readonly Threshold: number
  readonly Remark?: string | null
  readonly AddressIndex?: string
}

/** What a partner is asked to sign, as it was scanned. */
export interface SignRequest {
  readonly from?: unknown
  readonly to?: unknown
  readonly amount?: unknown
  readonly hashUnSignPairs?: unknown
}
/** What the bytes of a request do. */
export interface RequestedTransfer {
  readonly coin: MultiKeyCoin
  readonly to: string
  /** In the coin's smallest unit. */
  readonly amount: string
  /** In sun; "0" for TRX, which takes no energy. */
  readonly feeLimit: string
  readonly expiration: number
}

/** An unsigned transfer of TRX or of a contract's tokens, under the partners' permission. */
function transferOf(contract: string | null, from: string, to: string, amount: string): Transaction {
  const transfer = BlockchainTools.abiFromListWithName(ERC20, 'transfer')!
  const description = contract
    ? callOf(from, contract, AbiLib.encodeMethod(transfer, [TronUtil.addressToContractHex(to), amount]))
    : paymentOf(from, to, amount)
  return contractJsonToProtobuf({ ...description, Permission_id: MultiKeyTRX.ActiveId })
}

async function forPartners(transaction: Transaction, client: TronClient) {
  const { raw_data } = await TronUtil.addBlockData(client, transaction, LIFETIME)
  return { rawTransaction: bytesToHex(Transaction.encode(transaction)), unSignData: bytesToHex(Raw.encode(raw_data)) }
}

/**
 * Builds the transfer that a request tells of, in each coin that the wallet holds at its sender, and compares the bytes.
 * Throws unless one is the same: a partner signs with the key of its own money.
 */
function readRequest(wallet: WalletAccount, { from, to, amount, hashUnSignPairs }: SignRequest): RequestedTransfer {
  const coins = [...wallet.HoldingChainCoinMultiKeyTrx, ...wallet.HoldingChainCoinMultiKeyTRC20]
  const held = coins.filter(({ Address }) => Address === from)
  // Every plain account has a permission 2, which its own key meets alone
  if (held.length === 0 || from === wallet.HoldingChainCoinTRX?.Address) throw new Error(_t('MultiKeyTRX.notHeld'))
  try {
    const shown = { to: String(to), amount: String(amount) }
    const raw = Raw.decode(hexToBytes(String(hashUnSignPairs)))
    const isRebuiltBy = ({ ContractAddress, Address }: MultiKeyCoin) => {
      const { contract } = transferOf(ContractAddress, Address!, shown.to, shown.amount).raw_data
      const fee_limit = ContractAddress && raw.fee_limit <= HIGHEST_FEE_LIMIT ? raw.fee_limit : 0n
      return bytesToHex(Raw.encode({ ...raw, contract, fee_limit, data: '' })) === hashUnSignPairs
    }
    // The token first: its amounts may be larger than any of TRX can be
    const coin = TronUtil.isAddress(shown.to) && /^\d+$/.test(shown.amount) && held.findLast(isRebuiltBy)
    if (coin) return { coin, ...shown, feeLimit: String(raw.fee_limit), expiration: Number(raw.expiration) }
  } catch (error) {
    console.log('the request cannot be read: ', error)
  }
  throw new Error(_t('MultiKeyTRX.otherTransaction'))
}

/** The same in every wallet, in whatever order the partners were entered. */
function addressIndexWithKeys(keys: readonly Pick<PartnerKey, 'Address'>[], threshold: number): string {
  const addresses = keys.map(({ Address }) => Address).toSorted()
  const digest = Tools.MD5(`${addresses.join(',')}${threshold}-of-${keys.length}`)
  return String(Number.parseInt(digest.slice(0, 7), 16))
}

/** Whether what a share code says can be an account. One of the keys can't be it: that is a partner's own money. */
function isAccountOf(address: string, keys: readonly PartnerKey[], threshold: number, activeId: number): boolean {
  const addresses = [address, ...keys.map(({ Address }) => Address)]
  const isEachOnce = new Set(addresses).size === addresses.length
  const canBeMet = Number.isInteger(threshold) && threshold >= 1 && threshold <= keys.length
  return addresses.every(TronUtil.isAddress) && isEachOnce && canBeMet && activeId === MultiKeyTRX.ActiveId
}

function trc20TokenWithTokenInfo(source: Source): MultiKeyTRC20Token {
  const { USDT } = tokenInfos.MultiKeyTRC20
  return Object.assign(new MultiKeyTRC20Token({ ...source, ...USDT }), { ShowIcon: USDT.Icon })
}

const endOf = (hex: string): number => Number(Transaction.decode(hexToBytes(hex)).raw_data.expiration)

const keyOf = (address: string) => ({ address: TronUtil.addressToHex(address), weight: 1n })

type Wallet = WalletAccount | null | undefined
const accountAt = (wallet: Wallet, address: string) =>
  wallet?.HoldingChainCoinMultiKeyTrx.find(({ Address }) => Address === address) ?? null
const isWalletHoldingPartner = (wallet: Wallet, address: string): boolean =>
  wallet?.HoldingChainCoinTRX?.Address === address
const verifyHaveAddress = (address: string): boolean => !!accountAt(RedEvave.CurrentWallet, address)
const isSameAddresses = (address: string): boolean => isWalletHoldingPartner(RedEvave.CurrentWallet, address)

/** What it takes to make an account of several keys, and to sign for one. */
export const MultiKeyTRXHelper = {
  addressIndexWithKeys,
  isAccountOf,
  trc20TokenWithTokenInfo,
  /**
   * The account and its token; nothing when the current wallet holds them already. Nor where the address is that of its own
   * TRX: the index is short, and a partner who chooses an address that makes it 0 could take all that is there.
   */
  createCoinWithInfo({ Keys, AddressIndex, ...info }: AccountInfo): [MultiKeyTRX, MultiKeyTRC20Token] | [] {
    if (verifyHaveAddress(info.Address) || isSameAddresses(info.Address)) return []
    const index = AddressIndex || addressIndexWithKeys(Keys, info.Threshold)
    const source: Source = { ...info, Keys: JSON.stringify(Keys), AddressIndex: index }
    return [new MultiKeyTRX(source), trc20TokenWithTokenInfo(source)]
  },

  /** The transaction that activates an account. The owner's permission stays with the account's own key. */
  async signUpdatePermissions(coin: MultiKeyTRX, privateKey: Uint8Array | null, account = coin): Promise<string> {
    if (!privateKey) throw new Error('No sign key')
    if (TronUtil.addressFromPrivateKey(privateKey) !== account.Address) throw new Error(_t('MultiKeyTRX.notCreator'))
    const client = coin.RunInNetwork?.Network
    if (!client) throw new Error('network is null')
    await account.confirmFree()
    const own = keyOf(account.Address)
    const owner = { type: 0n, id: 0n, permission_name: 'owner', threshold: 1n, operations: '', keys: [own] }
    const active = {
      type: ACTIVE,
      id: BigInt(account.ActiveId),
      permission_name: 'active',
      threshold: BigInt(account.Threshold),
      operations: OPERATIONS,
      keys: account.Keys.map(({ Address }) => keyOf(Address)),
    }
    const update = contractJsonToProtobuf({
      type: 'AccountPermissionUpdateContract',
      parameter: { value: { owner_address: own.address, owner, actives: [active] } },
    })
    return signTransaction(privateKey, await TronUtil.addBlockData(client, update, UPDATE_LIFETIME)).hex
  },
  /**
   * Whether a block can take an earlier update, or may have done so without a data server knowing it yet. By the chain's clock,
   * which the update signed just now has its time from: that of the phone may be wrong, or set anew.
   */
  canStillArrive: (earlier: string, signedNow: string): boolean =>
    endOf(earlier) + MINUTE > endOf(signedNow) - UPDATE_LIFETIME,

  createMultiKeyTransaction: (from: string, to: string, amount: string, client: TronClient) =>
    forPartners(transferOf(null, from, to, amount), client),
  /** @param feeLimit in TRX */
  createMultiKeyTRC20Transaction(
    contract: string,
    from: string,
    to: string,
    amount: string,
    feeLimit: string | number | null | undefined,
    client: TronClient,
  ) {
    const transaction = transferOf(contract, from, to, amount)
    transaction.raw_data.fee_limit = TronUtil.feeLimitOf(String(feeLimit), TronUtil.FeeLimit)
    return forPartners(transaction, client)
  },
  /** The phone's clock may be ahead: by it, the lifetime must have passed since the transfer was made, too. */
  isExpirationTx: (rawTransaction: string, madeAt = 0): boolean =>
    Date.now() > Transaction.decode(hexToBytes(rawTransaction)).raw_data.expiration &&
    Math.abs(Date.now() - madeAt) > LIFETIME,

  readRequest,
  signTxRawWithPrivKey: (privateKey: Uint8Array, { hashUnSignPairs }: SignRequest): string =>
    bytesToHex(signBytes(privateKey, hexToBytes(String(hashUnSignPairs)))),
  verifySignedData,

  isPartner,
  isWalletHoldingPartner,
  isSameAddresses,
  checkoutPartnerWallets: (address: string): WalletAccount[] =>
    RedEvave.WalletMgr.WalletAccounts.filter((wallet) => isWalletHoldingPartner(wallet, address)),
  isWalletHoldingMultiKeyToken: (wallet: Wallet, address: string): boolean => !!accountAt(wallet, address),
  verifyHaveAddress,
  getMultiKeyTRXWithTrc2OAddress: (address: string): MultiKeyTRX | null => accountAt(RedEvave.CurrentWallet, address),
  getMultiKeyTRC20WithTRXAddress: (address: string): MultiKeyTRC20Token | null =>
    RedEvave.CurrentWallet?.HoldingChainCoinMultiKeyTRC20.find(({ Address }) => Address === address) ?? null,
}
