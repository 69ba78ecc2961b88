import { Wallet } from 'lucide-react'
import { _t } from '@core/globals'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import type { RelatedTokens } from '@nk/blockchain/wallet/walletTools'
import { EmptyView } from '../../../ui/controls'
import { headTail } from '../../../ui/figures'
import { WalletChoiceRow } from '../../exchange/WalletChoiceRow'
import { walletHoldChainTokenOfRelated, walletHoldMainToken } from '../defi/DeFiWebProtocol'
import type { RelatedCoins } from '../requests'
import { Balance, type PanelProps, WebviewBasePopView } from './WebviewBasePopView'

const Missing = ({ name }: { name: string }) => (
  <small className="pair">
    <span>{name}</span>
    <span className="missing">{_t('qrPaymentReceiptPage.haveNoToken')}</span>
  </small>
)

function ChainLines({ wallet, code, tokens }: { wallet: WalletAccount; code: string; tokens: RelatedTokens }) {
  const main = walletHoldMainToken(wallet, code)
  if (!main) return <Missing name={`${code}:`} />
  return (
    <>
      <small className="pair">
        <b>{code}:</b>
        <span>{main.ShowAddress && headTail(main.ShowAddress, 12, 10)}</span>
      </small>
      {Object.entries(tokens).map(([key, entry]) => {
        const token = walletHoldChainTokenOfRelated(wallet, code, key, entry)
        if (!token) return isSymbol(key) && <Missing key={key} name={key} />
        return (
          <small key={key} className="pair">
            <span>{token.Symbol}</span>
            <Balance wallet={wallet} coin={token} />
          </small>
        )
      })}
    </>
  )
}

/** Whatever else a site writes there would read as the wallet's own words. */
const isSymbol = (key: string) => /^[\w.-]{1,12}$/.test(key)

/** What a wallet holds of the coins that a site names. */
export function RelatedTokenBlock({ wallet, related }: { wallet: WalletAccount; related: RelatedCoins }) {
  const chains = Object.entries(related).filter(([code, tokens]) => isSymbol(code) && Object.keys(tokens).length > 0)
  return chains.map(([code, tokens]) => (
    <span key={code} className="related">
      <ChainLines wallet={wallet} code={code} tokens={tokens} />
    </span>
  ))
}

interface Props extends PanelProps<WalletAccount> {
  /** The caller judges which wallets can serve. */
  walletList: readonly WalletAccount[]
  invalidWalletList: readonly WalletAccount[]
  showTokenList: RelatedCoins
}

/** Lets the user choose the wallet that a site works with. */
export function WalletListPopView({ walletList, invalidWalletList, showTokenList, ...panel }: Props) {
  const cell = (wallet: WalletAccount, isValid: boolean) => {
    const isActive = isValid && wallet.WalletID === panel.currentWallet?.WalletID
    return (
      <WalletChoiceRow
        key={wallet.UID}
        wallet={wallet}
        isValid={isValid}
        isCurrent={isActive}
        onPress={() => panel.callback(false, 'ReSelected wallet', wallet)}
      >
        <RelatedTokenBlock wallet={wallet} related={showTokenList} />
      </WalletChoiceRow>
    )
  }
  return (
    <WebviewBasePopView panel={panel} title={_t('DEFIPage.wallet')}>
      {walletList.map((wallet) => cell(wallet, true))}
      {invalidWalletList.map((wallet) => cell(wallet, false))}
      {walletList.length + invalidWalletList.length === 0 && (
        <EmptyView icon={Wallet} title={_t('DEFIPage.noValidWallet')} />
      )}
    </WebviewBasePopView>
  )
}
