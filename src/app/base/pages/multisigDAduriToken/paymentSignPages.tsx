import { _t } from '@core/globals'
import { Tools } from '@core/tools'
import { multisigWalletQRCoder } from '@coldwallet/qr/multisig'
import type { NorvikDAduriTransaction } from '@nk/blockchain/chain/evm/transaction'
import type { Checked } from '@nk/blockchain/multisig/check'
import type { NorvikDAduriMultisigTxOrder as Order } from '@nk/blockchain/multisig/order'
import {
  checkPayment,
  describePayment,
  type PaymentCandidate,
  type PaymentSignRequest,
} from '@nk/blockchain/multisig/payment'
import { isNft } from '@nk/blockchain/wallet/NFTHolder'
import { Call } from '../../ui/Address'
import { CallCard, callInWords } from '../../ui/callInWords'
import { ToldDecimals } from '../payment/ToldDecimals'
import { CoSignerPage, type CoSignerSubject } from './CoSignerPage'
import { AddressFact, Fact, NonceFact, PaymentFacts, type PaymentFactsProps, Verdict } from './parts'
import { type CollectionSubject, SignatureCollectionPage, type Standing } from './SignatureCollectionPage'

/** A symbol or a name proves nothing: a token shows its contract, an NFT its id too. */
export function TransactionFacts({
  transaction,
  isShort,
  children,
}: { transaction: NorvikDAduriTransaction<object> } & Pick<PaymentFactsProps, 'isShort' | 'children'>) {
  const { Coin: coin, BelongToChain: chain, ContractData } = transaction
  const nft = isNft(coin) ? coin : null
  const callText = coin && callInWords(coin, transaction.ToAddress ?? '', ContractData)
  return (
    <>
      <CallCard words={callText} />
      {ContractData && !callText && (
        <Verdict title={_t('MultisigEToken.callsToo')} text={_t('MultisigEToken.callsTooMsg')} />
      )}
      <PaymentFacts chain={chain} payment={describePayment(transaction)} nft={nft} isShort={isShort}>
        {coin?.ContractAddress && (
          <AddressFact title={_t('MultisigEToken.contract')} chain={chain} address={coin.ContractAddress} />
        )}
        {ContractData && (
          <>
            <small>{_t('paymentETHPage.contractData')}</small>
            <Call data={ContractData} />
          </>
        )}
        {nft?.TokenID && <Fact title={_t('NFTPage.tokenID')}>{BigInt(nft.TokenID).toString()}</Fact>}
        {children}
      </PaymentFacts>
      <ToldDecimals coin={coin} units={transaction.Amount} />
    </>
  )
}

function OrderFacts({ order, isInsufficientBalance, currentNonce }: { order: Order } & Standing) {
  const { Transaction: transaction, CreateTime, Tag } = order
  if (!transaction) return null
  return (
    <TransactionFacts transaction={transaction} isShort={isInsufficientBalance}>
      <NonceFact nonce={transaction.Nonce} current={currentNonce} />
      <Fact title={_t('MultisigEToken.createTime')}>{Tools.formatTimeStamp(CreateTime)}</Fact>
      {Tag && <Fact title={_t('MultisigEToken.tag')}>{Tag}</Fact>}
    </TransactionFacts>
  )
}

export class CollectDAduriMultisigTxSignPage extends SignatureCollectionPage<{ txOrder: Order }> {
  protected get subject(): CollectionSubject {
    const { txOrder: order } = this.props
    return {
      order,
      title: _t('MultisigEToken.transactionDetail'),
      deleteQuestion: [_t('MultisigEToken.deleteOrder'), _t('MultisigEToken.deleteOrderMsg')],
      renderInfo: (standing) => <OrderFacts order={order} {...standing} />,
      encode: () => multisigWalletQRCoder.encodeMultisigTxSignRequestCode(1, order),
      remove: () => order.MultisigAccount?.popMultisigTxOrder(order),
    }
  }
}

export class SignDAduriMultisigTxHashPage extends CoSignerPage<PaymentSignRequest, Checked<PaymentCandidate>> {
  protected get subject(): CoSignerSubject<PaymentSignRequest, Checked<PaymentCandidate>> {
    return {
      title: _t('MultisigEToken.signMultiPageTitle'),
      check: checkPayment,
      renderChecked: ({ transaction, nonce }) => (
        <TransactionFacts transaction={transaction}>
          <Fact title="Nonce">{nonce}</Fact>
        </TransactionFacts>
      ),
      renderClaim: ({ BelongToChain, Transaction: payment }) => {
        const [chain, uri] = [BelongToChain ?? '', payment.ImageUrl ?? '']
        const nft = /^https?:\/\//i.test(uri) ? { BelongToChain: chain, AccessibleImageUrl: { uri } } : null
        return <PaymentFacts chain={chain} payment={payment} nft={nft} />
      },
    }
  }
  override onSignOrderButtonClicked(order: Order): void {
    const { transaction, nonce } = this.state.match!
    order.Transaction = Object.assign(transaction, { Nonce: nonce })
    super.onSignOrderButtonClicked(order)
  }
}
