import { type Fields, fieldsOf, textOf } from '@core/fields'
import { _t, StoreMgr } from '@core/globals'
import { HttpRequestBase, type HttpReply } from '@core/httpRequest'
import { reasonOf, Tools } from '@core/tools'
import { isSameToken } from '@nk/blockchain/chain/supportedCoins'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import { notNoted } from '@nk/blockchain/payment/journals'
import { UncertainError } from '@nk/blockchain/model'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import * as codec from './codec'
import type { BindRequest, SignedMessage, SignedPayment, SiteMessage, SiteOrder, SitePayment } from './codec'

class KepDCExchangeNetwork extends HttpRequestBase {
  /**
   * Resolves with the reply's data as JSON text.
   * @param isRaw sites read this answer as it stands in the body, without decoding it
   */
  async callUrl(url: string, orderID: string, text?: string | null, isRaw = false): Promise<string | null> {
    if (!url || !orderID || text === null) throw new Error('Incomplete info')
    const data = isRaw ? `orderID=${orderID}&data=${text}` : { orderID, data: text }
    const reply = await new Promise<HttpReply>((callback) => this.pushRequest({ model: 'POST', url, data, callback }))
    if (reply.error) throw new (reply.isUncertain ? UncertainError : Error)(reply.msg)
    const answer = fieldsOf(reply.data)
    if (answer.status !== true) throw new Error(textOf(answer.message) || 'server status is false')
    return answer.data ? JSON.stringify(answer.data) : null
  }
}

function readCode(code: Fields) {
  try {
    return codec.analysisQRData(code)
  } catch (error) {
    const isExpired = reasonOf(error) === codec.EXPIRED
    throw new Error(isExpired ? _t('DCExchange.codeExpired') : `Analysis qr code fail, ${reasonOf(error)}`, {
      cause: error,
    })
  }
}

/** Talks to an exchange site, which broadcasts what the wallet has signed. */
export class KepDCExchangeMgr {
  private readonly Network = new KepDCExchangeNetwork()

  async readRequest(code: Fields): Promise<BindRequest | SiteOrder> {
    const request = readCode(code)
    if (request.Action === 'bindWallet') return request
    const { Url, OrderID } = request.Callback
    return { ...codec.decodeServerCodeString(await this.Network.callUrl(Url, OrderID)), CodeHost: new URL(Url).host }
  }

  bindWalletForREZo(url: string, orderID: string, wallets: readonly WalletAccount[], chains: readonly string[]) {
    return this.Network.callUrl(url, orderID, codec.encodeBindWalletServerData(orderID, wallets, chains))
  }
  signTransactionActionFeedback(url: string, orderID: string, payments: readonly SignedPayment[]) {
    return this.handIn(url, orderID, codec.encodeTransactionServerData(orderID, payments))
  }
  signMessageActionFeedback(url: string, orderID: string, signatures: readonly SignedMessage[]) {
    return this.handIn(url, orderID, codec.encodeSignMessageServerData(orderID, signatures))
  }

  /**
   * Signatures are on disk before the site gets them, and leave it with a yes, or with a no to the first attempt. Signed
   * anew, a payment could spend other outputs: both would hold.
   */
  async handIn(url: string, orderID: string, signatures: string | null): Promise<string | null> {
    const [key, store] = [keyOfAnswer(url, orderID), StoreMgr.AppAsyncStore]
    const isRepeat = (await this.unansweredFor(url, orderID)) !== null
    if (signatures) await store.save({ key, data: signatures }).catch((cause: unknown) => cannotNote(cause))
    const forget = () =>
      store.remove({ key }).catch((error: unknown) => console.error('an answer stays noted: ', error))
    try {
      const reply = await this.Network.callUrl(url, orderID, signatures, true)
      await forget()
      return reply
    } catch (error) {
      if (error instanceof UncertainError) throw error
      if (isRepeat) throw new UncertainError(reasonOf(error), { cause: error }) // it may have the first attempt
      await forget()
      throw error
    }
  }
  /** What was signed for an order while nobody knows whether the site has it. */
  unansweredFor(url: string, orderID: string): Promise<string | null> {
    return StoreMgr.AppAsyncStore.load({ key: keyOfAnswer(url, orderID) }).catch(() => null) // nothing stored
  }
}

const keyOfAnswer = (url: string, orderID: string) => `SiteAnswer:${Tools.toHash(`${url} ${orderID}`)}`
function cannotNote(cause: unknown): never {
  throw new Error(notNoted(cause), { cause })
}

export const signTokenForMessageSign = (wallet: WalletAccount, { Chain }: Pick<SiteMessage, 'Chain'>) =>
  [wallet.mainTokenOfChain(Chain)].flat()[0] ?? null

export function paymentTokenForTxInfo(wallet: WalletAccount, payment: SitePayment): BlockChainCoin | null {
  if (!payment.isToken) return signTokenForMessageSign(wallet, payment)
  const { Chain, ContractAddress, PropertyID } = payment
  const isIt = (coin: BlockChainCoin) => {
    const id = coin.isNorvikDAduriToken ? { ContractAddress: coin.toMachineAddress(ContractAddress!) } : { PropertyID }
    return coin.BelongToChain === Chain && isSameToken(coin, { Contract: coin.Contract, ...id })
  }
  return wallet.HoldingChainCoin.find(isIt) ?? null
}
