import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'
import { MultilineHttpRequest } from './httpRequest'
import { LIMIT } from './spans'
import { fewWords, PROMISE_TIMEOUT, Tools } from './tools'

/** The `Hash` of an order is only its key. */
type Paid = Pick<BlockchainTransaction, 'Hash' | 'SendFeedback'> & Partial<Pick<BlockchainTransaction, 'signedHash'>>

/** Tells the service that asked for a payment whether it is made. */
export class paymentFeedback extends MultilineHttpRequest {
  confirmTxBeforeSend(transaction: Paid): Promise<string> {
    return this.report(transaction, 'prepare')
  }
  feedbackTxSendResult(transaction: Paid, ok = true): Promise<string> {
    return this.report(transaction, ok ? 'send_success' : 'send_fail')
  }

  /** The target comes from a QR code: its texts must not add fields, and only web addresses are asked. */
  private async report({ Hash, signedHash, SendFeedback }: Paid, status: string): Promise<string> {
    if (!SendFeedback) return 'no need feed back'
    const { Url, OrderID } = SendFeedback
    if (!/^https?:\/\//i.test(Url)) throw new Error('invalid url')
    return this.sendTxFeedback(`${Url}&${this.toQueryString({ orderID: OrderID, txHash: signedHash || Hash, status })}`)
  }

  async sendTxFeedback(url: string): Promise<string> {
    const answer = new Promise<void>((resolve, reject) =>
      this.pushRequestSerial<{ error?: unknown; msg?: string } | null>({
        model: 'GET',
        urls: [url],
        callback: ({ error, msg, data }) => {
          if (error) reject(new Error(msg))
          // The maker of the scanned code chooses these words, and the user must not take them for the app's
          else if (data?.error) reject(new Error(`${new URL(url).host}: ${fewWords(data.msg || 'error')}`))
          else resolve()
        },
      }),
    )
    await Tools.timeoutForPromise(answer, LIMIT.patient).catch((error: Error) => {
      throw error === PROMISE_TIMEOUT ? new Error('Network time out') : error
    })
    return 'Feedback check done'
  }
}
