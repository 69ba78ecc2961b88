import { RedEvave } from '@core/globals'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import { type AssetInfo, heldAsset } from './assets'
import { EOkuTokenClaimOrder, OkuToErc20OkuOrder } from './claim'
import { ExchangeNetwork } from './ExchangeNetwork'
import type { T2TDExchanger } from './T2TDExchanger'

/** Finds what a wallet has still to claim of one pair, whichever key type has paid. */
export class reclaimer {
  static readonly MAX_NUMBER_CLAIM_ORDER_ONETIME = 20

  readonly ExchangeTag: string
  readonly ToTokenInfo: AssetInfo
  /** Its own, so that its lists don't wait for the exchanger's requests. */
  readonly ExchangeNetwork: ExchangeNetwork

  constructor({ ExchangeTag, ToTokenInfo, ServerAPI }: T2TDExchanger) {
    this.ExchangeTag = ExchangeTag
    this.ToTokenInfo = ToTokenInfo
    this.ExchangeNetwork = new ExchangeNetwork('claim', ServerAPI)
  }

  claimTokenOfWallet(wallet: WalletAccount | null): BlockChainCoin | null {
    return heldAsset(wallet, this.ToTokenInfo)
  }
  private claimToken(wallet: WalletAccount): BlockChainCoin {
    const token = this.claimTokenOfWallet(wallet)
    if (!token) throw new Error('no claim token')
    return token
  }

  /** The first orders that have their permits, as one batch. The others wait for a later one. */
  async getCanClaimedOrderList(wallet: WalletAccount): Promise<EOkuTokenClaimOrder | null> {
    const { ExchangeTag } = this
    const ClaimToken = this.claimToken(wallet)
    const records = await this.ExchangeNetwork.getCanClaimedOrderList(ExchangeTag, ClaimToken.Address)
    if (records.length === 0) return null
    const ExchangeOrderList = records.slice(0, reclaimer.MAX_NUMBER_CLAIM_ORDER_ONETIME)
    const batch = new EOkuTokenClaimOrder({ ExchangeTag, ClaimToken, ExchangeOrderList })
    batch.ExchangeNetwork = this.ExchangeNetwork
    await refreshGas(ClaimToken)
    return batch
  }

  /** Made afresh each time, so they have the service's current permits. */
  async getUnfinishedOrderList(wallet: WalletAccount): Promise<OkuToErc20OkuOrder[] | null> {
    const token = this.claimToken(wallet)
    const records = await this.ExchangeNetwork.getUnfinishedOrderList(this.ExchangeTag, token.Address)
    const orders = records
      .map((record) => RedEvave.AppT2TDExchangeMgr?.exchangerForOrderInfo(record, wallet)?.keepOrder(record))
      .filter((order) => order instanceof OkuToErc20OkuOrder)
    if (orders.length === 0) return null
    for (const order of orders) order.ClaimToken = token
    await refreshGas(token)
    return orders
  }
}

/** Screens show beside a claim what there is to pay its gas with. */
async function refreshGas({ GasToken }: BlockChainCoin): Promise<void> {
  if (!GasToken) throw new Error('get reclaim order but no token to reclaiming')
  await GasToken.getBalance()
}
