import { RedEvave } from '@core/globals'
import { Tools } from '@core/tools'
import { NorvikDAduriMainToken } from '../chain/evm/coin'
import type { CSWallet } from '../wallet/CSWallet'
import type { HDWallet } from '../wallet/HDWallet'
import type { WalletAccount } from '../wallet/WalletAccount'

export interface Partner {
  readonly Address: string
  /** What the user calls the partner. It never leaves the phone. None: the user hasn't seen this partner yet. */
  readonly Tag?: string
}
export interface PayWallet {
  readonly PayWallet: HDWallet
  readonly PayToken: NorvikDAduriMainToken
}
export interface PartnerWallet {
  readonly Partner: Partner
  readonly PartnerWallet: HDWallet
  readonly PartnerToken: NorvikDAduriMainToken
}

export const autoName = (address: string): string => address.slice(0, 12)
export const autoTag = (address: string): string => address.slice(0, 10)

/** The wallets with keys on this phone that hold the chain's coin. */
export const payWallets = (chain: string): PayWallet[] =>
  RedEvave.WalletMgr.AllHDWallets.flatMap((PayWallet) => {
    const PayToken = PayWallet.mainTokenOfChain(chain)
    return PayToken instanceof NorvikDAduriMainToken ? { PayWallet, PayToken } : []
  })

/** For an address of several keys. Cards and older devices can't read what partners ask. */
export const signsAsPartner = (wallet: WalletAccount): boolean =>
  wallet.WalletType === 'HD' || (wallet.WalletType === 'Cold' && (wallet as CSWallet).QRCodeVersion >= 3)

const holdersOf = (chain: string, address: string): WalletAccount[] =>
  RedEvave.WalletMgr.WalletAccounts.filter((wallet) =>
    [wallet.mainTokenOfChain(chain)].flat().some((coin) => Tools.isSameAddress(coin?.Address, address)),
  )
/** An observed wallet's address is somebody else's. */
export const isOwnAddress = (chain: string, address: string): boolean =>
  holdersOf(chain, address).some(({ WalletType }) => WalletType !== 'OB')

/** Only a phone's keys sign orders: a device or a card of this phone that has the address would be a partner who can't. */
export function isBeyondSigning(
  chain: string,
  address: string,
  signs = ({ WalletType }: WalletAccount) => WalletType === 'HD',
): boolean {
  const holders = holdersOf(chain, address)
  return !holders.some(signs) && holders.some(({ WalletType }) => WalletType !== 'OB')
}

/** For each partner whose key is on this phone, the first wallet that has it. */
export function partnerWallets(chain: string, partners: readonly Partner[]): PartnerWallet[] {
  const wallets = payWallets(chain)
  return partners.flatMap((Partner) => {
    const own = wallets.find(({ PayToken }) => Tools.isSameAddress(PayToken.Address, Partner.Address))
    return own ? { Partner, PartnerWallet: own.PayWallet, PartnerToken: own.PayToken } : []
  })
}
