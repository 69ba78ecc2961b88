import { RedEvave } from '@core/globals'
import { Tools } from '@core/tools'
import { NorvikDAduriMainToken } from '../chain/evm/coin'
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

/** Only a phone's keys sign orders: a device or a card of this phone that has the address would be a partner who can't. */
export function isBeyondSigning(
  chain: string,
  address: string,
  signs = ({ WalletType }: WalletAccount) => WalletType === 'HD',
): boolean {
  const holders = RedEvave.WalletMgr.WalletAccounts.filter((wallet) =>
    [wallet.mainTokenOfChain(chain)].flat().some((coin) => Tools.isSameAddress(coin?.Address, address)),
  )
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
