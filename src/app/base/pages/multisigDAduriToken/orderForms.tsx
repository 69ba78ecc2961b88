import type { ReactNode } from 'react'
import { TAG_LENGTH } from '@core/fields'
import { _t } from '@core/globals'
import { MINUTE } from '@core/spans'
import { PROMISE_TIMEOUT } from '@core/tools'
import { contractAccount } from '@nk/blockchain/chain/evm/source'
import type { NorvikDAduriTransaction } from '@nk/blockchain/chain/evm/transaction'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import { TextInputA } from '../../ui/controls'
import { SendRC1155Page, SendRC721Page } from '../nft/send'
import { PaymentETHPage } from '../payment/PaymentETHPage'
import { PaymentTRXPage } from '../payment/PaymentTRXPage'

/** The questions follow one another, and a slow line may take five seconds for each. */
const ORDER_LIMIT = MINUTE

/** A payment form whose Next signs nothing: it makes an order of the account, and opens the page that collects for it. */
// oxlint-disable-next-line typescript/no-explicit-any -- TypeScript takes no other constructor for a mixin
function ordering<Form extends new (...args: any[]) => PaymentETHPage<any>>(Parent: Form) {
  return class OrderForm extends Parent {
    private orderTag = ''

    protected override dispatchByWallet(transaction: BlockchainTransaction): void {
      this.note(transaction)
      this.waitFor(this.placeOrder(transaction as NorvikDAduriTransaction), {
        busy: _t('paymentETHPage.creatingTx'),
        limit: ORDER_LIMIT,
      }).then(
        (txOrder) =>
          this.pushPage('CollectDAduriMultisigTxSignPage', { txOrder, popBackToPageKey: this.props.popBackToPageKey }),
        (error: unknown) => this.alertNotCreated(error === PROMISE_TIMEOUT ? _t('common.timeout') : error),
      )
    }
    private async placeOrder(transaction: NorvikDAduriTransaction) {
      const account = contractAccount(this.PaymentWallet)
      if (!account) throw new Error(_t('paymentETHPage.notLocalWalletMsg'))
      // Another phone may have carried an order out since this one has asked
      if (this.typedNonce() === null) transaction.Nonce = await account.updateNonce()
      return account.placeOrder(transaction, this.orderTag)
    }

    protected override renderFeeView(): ReactNode {
      return (
        <>
          <TextInputA
            label={_t('MultisigEToken.txTag')}
            placeholder={_t('MultisigEToken.tagInputPrompt')}
            maxLength={TAG_LENGTH}
            value={this.orderTag}
            onChangeText={(text) => this.onInputTagChanged(text)}
          />
          <p className="card info">{_t('MultisigEToken.feePaidLater')}</p>
          {super.renderFeeView()}
        </>
      )
    }
    onInputTagChanged(text: string): void {
      this.orderTag = text
      this.refreshPage()
    }
  }
}

export class PaymentDAduriMultisigTokenPage extends ordering(PaymentETHPage) {}
export class SendDAduriMultisigRC721Page extends ordering(SendRC721Page) {}
export class SendDAduriMultisigRC1155Page extends ordering(SendRC1155Page) {}

export class PaymentTronChainMultisigTokenPage extends ordering(PaymentTRXPage) {
  /** The account needs no TRX: the wallet that carries the order out pays. */
  override async checkGasFee(): Promise<boolean> {
    return true
  }
}
