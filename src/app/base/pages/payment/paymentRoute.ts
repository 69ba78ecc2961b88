import { _t, BlockchainDef } from '@core/globals'
import type { MoneroXMR } from '@nk/blockchain/chain/monero/coin/MoneroXMR'
import { isNamed } from '@nk/blockchain/coin/blockchainCoinTools'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import type { RouteName } from '../../routes'
import { UIMgr } from '../../ui/navigation/navigation'

type Form = Extract<
  RouteName,
  `Payment${'BTC' | 'BTC20' | 'ZEC' | 'OKU' | 'ETH' | 'TRX' | 'APT' | 'XRP' | 'Monero' | 'DOT' | 'SOL'}Page`
>
type MultisigForm = 'PaymentDAduriMultisigTokenPage' | 'PaymentTronChainMultisigTokenPage'

interface PaymentRoute {
  readonly route: Form | MultisigForm
  readonly params: { readonly token: BlockChainCoin; readonly popBackToPageKey?: RouteName; readonly Trans?: 'null' }
}
type Fits = (coin: BlockChainCoin) => boolean

const isOfStandard = (coin: BlockChainCoin, standard: string | undefined) => !!standard && coin.Contract === standard

/** The first row that fits wins. The second route is that of accounts which several partners hold. */
const forms: readonly (readonly [fits: Fits, route: Form, multisig?: MultisigForm])[] = [
  [(coin) => isOfStandard(coin, BlockchainDef.COIN_CONTRACT_VERSION.BTC20), 'PaymentBTC20Page'],
  [(coin) => coin.isAPTChainToken, 'PaymentAPTPage'],
  [(coin) => coin.isETHChainToken || coin.isNorvikDAduriToken, 'PaymentETHPage', 'PaymentDAduriMultisigTokenPage'],
  [(coin) => coin.isRippldAduriToken, 'PaymentXRPPage'],
  [(coin) => coin.isMoneroChainToken, 'PaymentMoneroPage'],
  [(coin) => coin.isTronChainToken, 'PaymentTRXPage', 'PaymentTronChainMultisigTokenPage'],
  [(coin) => isNamed(coin, 'OKU'), 'PaymentOKUPage'],
  [(coin) => isNamed(coin, 'DOT', 'BNB'), 'PaymentDOTPage'],
  [(coin) => isNamed(coin, 'SOL'), 'PaymentSOLPage'],
  [(coin) => isNamed(coin, 'ZEC'), 'PaymentZECPage'],
  [(coin) => 'keyPrefix' in coin.chain, 'PaymentBTCPage'], // Bitcoin, its other relatives, and Omni tokens
]

/** Why nobody should fill in the form yet. Null for a coin that can be sent. */
export async function whyNotNow(coin: BlockChainCoin): Promise<string | null> {
  if (coin.BelongToWallet?.WalletType === 'Cold') {
    const codes = await import('@coldwallet/qr/cold').catch(() => null)
    if (!codes) return _t('common.codeNotLoaded') // nor could the device be asked to sign
    if (!codes.isPayable(coin)) return _t('receiptPage.cantBeSent')
  }
  const isSynced = !coin.isMoneroChainToken || (coin as object as MoneroXMR).canPaymentAction
  return isSynced ? null : _t('XMRTokenPage.waitSyncingThenPayment')
}

/** The form that pays with a coin, and its parameters. Null for a coin that has none. */
export function paymentRoute(token: BlockChainCoin, wallet: WalletAccount | null): PaymentRoute | null {
  if (isNamed(token, 'MultiSigBTC')) return { route: 'PaymentBTCPage', params: { token, Trans: 'null' } }
  const form = forms.find(([fits]) => fits(token))
  if (!form) return null
  const [, route, multisig] = form
  if (!multisig || !wallet?.isDAduriMultisigAccount) return { route, params: { token } }
  return { route: multisig, params: { token, popBackToPageKey: UIMgr.currentScene } }
}
