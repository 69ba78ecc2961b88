import { type Fields, fieldsOf, textOf } from '@core/fields'
import { HttpRequestBase, type HttpReply } from '@core/httpRequest'
import { reasonOf } from '@core/tools'
import { isSameToken } from '@nk/blockchain/chain/supportedCoins'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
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
    throw new Error(`Analysis qr code fail, ${reasonOf(error)}`, { cause: error })
  }
}

/** Talks to an exchange site, which broadcasts what the wallet has signed. */
export class KepDCExchangeMgr {
  private readonly Network = new KepDCExchangeNetwork()

  async readRequest(code: Fields, mayAsk: (site: URL) => Promise<boolean>): Promise<BindRequest | SiteOrder | null> {
    const request = readCode(code)
    if (request.Action === 'bindWallet') return request
    const { Url, OrderID } = request.Callback
    return (await mayAsk(new URL(Url))) ? codec.decodeServerCodeString(await this.Network.callUrl(Url, OrderID)) : null
  }

  bindWalletForREZo(url: string, orderID: string, wallets: readonly WalletAccount[], chains: readonly string[]) {
    return this.Network.callUrl(url, orderID, codec.encodeBindWalletServerData(orderID, wallets, chains))
  }
  signTransactionActionFeedback(url: string, orderID: string, payments: readonly SignedPayment[]) {
    return this.Network.callUrl(url, orderID, codec.encodeTransactionServerData(orderID, payments), true)
  }
  signMessageActionFeedback(url: string, orderID: string, signatures: readonly SignedMessage[]) {
    return this.Network.callUrl(url, orderID, codec.encodeSignMessageServerData(orderID, signatures), true)
  }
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
