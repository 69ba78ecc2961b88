import type { ReactNode } from 'react'
import { _t } from '@core/globals'
import { Tools } from '@core/tools'
import { plainAddress } from '@core/plainAddress'
import type { NftTransfer } from '@nk/blockchain/chain/evm/nftTx'
import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import type { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import type { NFT } from '@nk/blockchain/wallet/NFTHolder'
import { type AmountRule, plainDigits } from '../../ui/amount'
import { emptyGasForm, PaymentETHPage } from '../payment/PaymentETHPage'
import { NFTImageComp } from '../token/NFTImageComp'

/** Until the network has estimated. */
const GAS = 200_000

/** Sends an NFT of which there is one: the form has no amount. */
export class SendRC721Page extends PaymentETHPage<NFT> {
  override state = { ...emptyGasForm, inputAmount: '1', selectGasLimit: String(GAS) }

  protected override amountRule(): AmountRule {
    return { balance: '1', all: true }
  }
  protected override probeTransaction(address: string): NftTransfer | null {
    return this.Token.createTransfer(address, 1, 100, GAS)
  }
  protected override newTransaction(): NftTransfer | null {
    const { inputAddress, inputAmount, selectGasLimit } = this.state
    const amount = this.Token.isNorvikDAduriRC1155Token ? inputAmount : 0
    return this.Token.createTransfer(inputAddress, amount, this.gasPrice(), selectGasLimit, this.nonce())
  }
  /** Never by biometrics. */
  override tryHDSignWithInputPassword(wallet: HDWallet, transaction: BlockchainTransaction): Promise<void> {
    return this.inputPasswordPrompt(wallet, transaction)
  }

  // Only a plain address is taken from a code: a request for a payment counts as no address

  override _dealTheQRCodeReturn(text: string | null): void {
    super._dealTheQRCodeReturn(text && !this.isValidateAddress(plainAddress(text)) ? '' : text)
  }
  override _dealReceiptQRCode(): void {
    this._dealTheQRCodeReturn('')
  }

  override renderNavigationTitle(): ReactNode {
    return this.props.navTitle ?? _t('paymentETHPage.payment').replace('{}', 'NFT')
  }
  override _renderInputAmountView(): ReactNode {
    const { Token } = this
    if (Token.isNorvikDAduriRC1155Token) return super._renderInputAmountView()
    return (
      <div className="card">
        <div className="row">
          <NFTImageComp nftoken={Token} />
          <span className="grow">
            <b className="one-line">{Token.Name}</b>
            <small>{Token.ShowContract}</small>
          </span>
        </div>
      </div>
    )
  }
}

/** Sends a whole number of an NFT of which there are several. */
export class SendRC1155Page extends SendRC721Page {
  override state = { ...emptyGasForm, selectGasLimit: String(GAS) }

  protected override amountRule(): AmountRule {
    return { balance: this.Token.Balance.defaultUnit, all: true, least: '1' }
  }
  override onInputAmountChanged(typed: string): void {
    const text = plainDigits(typed).replace(/^0+(?=[^.])|^\.$/, '')
    if (/^\d*$/.test(text)) this.change({ inputAmount: text })
  }
  override ifAmountInputCanEdit(): boolean {
    return !this.props.txInfo?.Amount
  }

  protected override renderCoin(): ReactNode {
    return Tools.ellipsizeStrMiddle(this.Token.Name ?? '', 6, 6)
  }
}
