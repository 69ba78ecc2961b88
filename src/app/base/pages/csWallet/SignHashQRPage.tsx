import type { ParsedMessage } from '@coldwallet/qr/coder'
import { codeVersionOf, csWalletQRCoder } from '@coldwallet/qr/cold'
import { Tools } from '@core/tools'
import { isSignedBy } from '@nk/blockchain/chain/evm/signedOutside'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import { AnswerQRPage, signatureOfHash } from '../qr/AnswerQRPage'

export interface HashRequest {
  /** Of an EVM chain, or of TRON. */
  coin: BlockChainCoin & { chainAddressToHexAddress?(address: string): string }
  hash: string
  /** For the device to show, where the hash is that of a call. */
  contract?: string | null
  /** Gets r, s and v in a row, without "0x". */
  onSigned(signature: string): void
}

const digits = (text: string, length: number) => Tools.removeHexHeader(text).padStart(length, '0')

/** Has an offline device sign a hash with a coin's key. */
export abstract class SignHashQRPage<P> extends AnswerQRPage<P> {
  protected readonly refusal: 'notThisTxResponse' | 'notThisOrderResponse' = 'notThisOrderResponse'

  protected abstract get request(): HashRequest

  protected override encode(): string[] {
    const { coin, hash, contract } = this.request
    return csWalletQRCoder.encodeMessageSignRequest(
      codeVersionOf(coin.BelongToWallet),
      coin.WalletID!,
      coin.BelongToChain,
      hash,
      contract,
    )
  }
  protected override _dealTheQRCodeReturn(answer: ParsedMessage): void {
    const { coin, hash, onSigned } = this.request
    const signature = signatureOfHash(answer, hash)
    const signer = coin.chainAddressToHexAddress?.(coin.Address!) ?? coin.Address!
    if (!signature || !isSignedBy(signer, hash, signature)) return this.refuseAnswer(this.refusal)
    onSigned(digits(signature.r, 64) + digits(signature.s, 64) + digits(signature.v, 2))
  }
}

export class RequestCSSignMessagePage extends SignHashQRPage<HashRequest> {
  protected get request() {
    return this.props
  }
}

export class RequestCSSignAdminActionTXPage extends RequestCSSignMessagePage {
  protected override readonly refusal = 'notThisTxResponse'
}
