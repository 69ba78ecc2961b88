import { Button } from 'antd-mobile'
import { PenLine } from 'lucide-react'
import type { ReactNode } from 'react'
import { _t } from '@core/globals'
import type { SignedMessage, SignOrder, SiteMessage } from '@function_module/dcExchange/codec'
import { signTokenForMessageSign } from '@function_module/dcExchange/KepDCExchangeMgr'
import { hashOfMessage, isDisguised, signedMessage } from '@function_module/dcExchange/messages'
import { hasEvmKey } from '@nk/blockchain/chain/keys'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import { EmptyView } from '../../ui/controls'
import { CoinIcon } from '../../ui/figures'
import { type Signing, SiteOrderPage, Warning } from './SiteOrderPage'

/** Only keys of EVM chains sign a site's texts. */
function signingCoin(wallet: WalletAccount, message: SiteMessage): BlockChainCoin | null {
  return hasEvmKey(message.Chain) ? signTokenForMessageSign(wallet, message) : null
}

function SignMessageCell({ message, coin }: { message: SiteMessage; coin: BlockChainCoin | null }) {
  return (
    <div className="card site-entry">
      {coin && (
        <header>
          <CoinIcon image={coin.ShowIcon} symbol={coin.Symbol} />
          <b>{coin.Symbol}</b>
        </header>
      )}
      <p className="site-message">{message.Message}</p>
      {!coin && <Warning text={_t('SignOrder.noKey')} />}
      {isDisguised(message) && <Warning text={_t('SignOrder.disguised')} />}
    </div>
  )
}

interface Props {
  signWallet: WalletAccount
  signAction: SignOrder
  signType?: 'isDCE'
}

/** Signs the messages of an exchange site's order. */
export class SignOrderPage extends SiteOrderPage<Props, SignedMessage> {
  protected get wallet() {
    return this.props.signWallet
  }
  protected get order() {
    return this.props.signAction
  }
  protected readonly unclear = 'SignOrder.unclear'

  protected async prepare(): Promise<Signing<SignedMessage> | null> {
    const { wallet, order } = this
    const requests = order.Messages.flatMap((message) => {
      const coin = signingCoin(wallet, message)
      return coin && !isDisguised(message) ? { message, coin } : []
    })
    if (requests.length < order.Messages.length) {
      this.showAlert(_t('SignOrder.createSignFail'), _t('SignOrder.createSignFailMsg'), { text: _t('common.ok') })
      return null
    }
    const forCard = {
      WalletID: wallet.WalletID,
      BelongToChain: requests[0]!.coin.BelongToChain,
      Messages: order.Messages.map((message) => ({ ...message, RawHash: hashOfMessage(message) })),
    }
    return {
      whatIsSigned: _t('SignOrder.signsMessages'),
      withPassword: (keys, password) =>
        requests.map(async ({ message, coin }) =>
          signedMessage(message, await keys.signMessageForToken(coin, message.Message, password, false)),
        ),
      withCard: (done) =>
        this.trySignDCHashSignMessagesWithCardWallet(wallet, forCard, ({ data }) => data && done(data)),
      onDevice: requests.map(({ message, coin }) => (navTitle, done) => [
        'RequestCSSignMessagePage',
        {
          navTitle,
          coin,
          hash: hashOfMessage(message),
          onSigned: (signature) => done(signedMessage(message, signature)),
        },
      ]),
    }
  }
  protected feedback(url: string, orderID: string, signatures: readonly SignedMessage[]) {
    return this.site.signMessageActionFeedback(url, orderID, signatures)
  }

  override renderNavigationTitle(): ReactNode {
    return _t('SignOrder.sign')
  }
  override renderPage(): ReactNode {
    const { Messages } = this.order
    if (Messages.length === 0) return <EmptyView icon={PenLine} title={_t('SignOrder.noSignRecorder')} />
    return (
      <>
        {this.renderOrderHead(_t('SignOrder.signWallet'))}
        <h2 className="section">{_t('SignOrder.signOrder')}</h2>
        {Messages.map((message, i) => (
          <SignMessageCell key={i} message={message} coin={signingCoin(this.wallet, message)} />
        ))}
        {this.renderDescription()}
      </>
    )
  }
  override renderFoot(): ReactNode {
    if (this.order.Messages.length === 0) return null
    return (
      <Button block color="primary" disabled={this.isDone} onClick={() => void this.sign()}>
        {_t('SignOrder.sign')}
      </Button>
    )
  }
}
