import { bytesToHex, hexToBytes } from '@noble/hashes/utils.js'
import { RedEvave } from '@core/globals'
import type { WalletAccount } from '../../wallet/WalletAccount'
import { decodeWif, publicKeyToAddress } from '../utxo/address'
import { isSignatureOf, signDigest } from '../utxo/signature'
import { BitcoinUtil, isAddressOf, mainNet, pointOf } from './BitcoinUtil'
import { MultiSigBTC } from './coin/MultiSigBTC'
import { MultiSigPartner } from './coin/MultiSigPartner'

interface PartnerEntry {
  readonly publicKey?: string
  readonly pub?: string
  readonly tag?: string
}
interface MultiSigInfo {
  readonly Address: string
  readonly WalletID: string
  readonly Tag?: string | null
  readonly SignTotal?: number
  readonly RedeemScript?: string | null
  /** The partners, or the text of their keys' list as coins store it. */
  readonly PublicKeys?: readonly PartnerEntry[] | string | null
}

const pubToAddress = (publicKey: string): string => publicKeyToAddress(hexToBytes(publicKey), mainNet.p2pkh)
const isWalletHoldingPartner = (wallet: WalletAccount | null | undefined, publicKey: string): boolean =>
  wallet?.HoldingChainCoinBTC?.Address === pubToAddress(publicKey)
const isWalletHoldingMultiKeyToken = (wallet: WalletAccount | null | undefined, address: string): boolean =>
  !!wallet?.HoldingChainCoinMultiSigBtc.some(({ Address }) => Address === address)

/** With the keys in the order of their bytes (BIP 67). Throws when they are too many for one script. */
function addressOfKeys(publicKeys: readonly string[], m: number): { address: string; redeemScript: string } {
  const sorted = publicKeys.map((key) => key.toLowerCase()).toSorted()
  const redeemScript = bytesToHex(BitcoinUtil.redeemScriptFromPubs(sorted, m)!)
  return { address: BitcoinUtil.multisigAddressFromPubs(sorted, m)!, redeemScript }
}

/** What screens need to make an address of several keys, and to sign for one. */
export const MultiSigBTCHelper = {
  createCoinWithInfo({ PublicKeys, ...info }: MultiSigInfo): MultiSigBTC | null {
    if (!info.RedeemScript || !PublicKeys) return null
    if (typeof PublicKeys === 'string') return new MultiSigBTC({ ...info, Partners: PublicKeys })
    const partners = PublicKeys.map(({ publicKey, pub, tag }) => {
      const PublicKey = publicKey || pub || ''
      return new MultiSigPartner({ PublicKey, Address: pubToAddress(PublicKey), Tag: tag })
    })
    for (const partner of partners) partner.saveToDataBase()
    return new MultiSigBTC({ ...info, Partners: JSON.stringify(partners.map(({ DBKey }) => DBKey)) })
  },

  signInputHash(wif: string, pairs: readonly { readonly hash: string }[]): { hash: string; sign: string }[] {
    const privateKey = decodeWif(wif, mainNet.wif)
    return pairs.map(({ hash }) => ({ hash, sign: bytesToHex(signDigest(hexToBytes(hash), privateKey)) }))
  },
  verify(publicKey: string, hash: string, sign: string): boolean {
    try {
      return isSignatureOf(hexToBytes(sign), hexToBytes(hash), hexToBytes(publicKey))
    } catch (error) {
      console.log('verify a partner’s signature error: ', error)
      return false
    }
  },

  analyzeRedeemScript: BitcoinUtil.analyzeRedeemScript,
  pointOf,
  addressOfKeys,
  isAddressOf,
  pubToAddress,
  isWalletHoldingPartner,
  isSameAddresses: (publicKey: string): boolean => isWalletHoldingPartner(RedEvave.CurrentWallet, publicKey),
  checkoutPartnerWallets: (publicKey: string): WalletAccount[] =>
    RedEvave.WalletMgr.WalletAccounts.filter((wallet) => isWalletHoldingPartner(wallet, publicKey)),
  isWalletHoldingMultiKeyToken,
  verifyHaveAddress: (address: string): boolean => isWalletHoldingMultiKeyToken(RedEvave.CurrentWallet, address),
}
