import { _t, RedEvave } from '@core/globals'
import { createCoinWithInfo } from '@nk/blockchain/chain/supportedCoins'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import { builtLine } from '@nk/blockchain/network/chainNetworkSet'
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
  /** A token has the address of its chain's coin, so the wallet needn't hold it. */
  private ownerIn(wallet: WalletAccount): BlockChainCoin | null {
    const [mainCoin] = [wallet.mainTokenOfChain(this.ToTokenInfo.BelongToChain)].flat()
    return this.claimTokenOfWallet(wallet) ?? mainCoin ?? null
  }
  /** Where it is switched off, as the wallet would hold it. */
  private tokenIn(wallet: WalletAccount): BlockChainCoin | null {
    const { Address, AddressIndex } = this.ownerIn(wallet) ?? {}
    const token = { ...this.ToTokenInfo, WalletID: wallet.WalletID, Address, AddressIndex }
    return this.claimTokenOfWallet(wallet) ?? (Address ? createCoinWithInfo(token) : null)
  }
  /** To claim with. The wallet takes it back where it was switched off: the user wants to see what arrives. */
  claimTokenFor(wallet: WalletAccount): BlockChainCoin {
    const { BelongToChain: chain } = this.ToTokenInfo
    if (!wallet.networks.getNetworkOfChain(chain)?.servesSameChain(builtLine(chain)))
      throw new Error(_t('T2TExchange.claimElsewhere').replace('{}', chain))
    const token = this.tokenIn(wallet)
    if (!token) throw new Error(_t('T2TExchange.claimLacksCoin').replace('{}', chain))
    const held = this.claimTokenOfWallet(wallet) ?? wallet.insertCoinToWallet(token, true)
    if ('error' in held) throw new Error(held.message)
    return held
  }

  /** The first orders that have their permits, as one batch. The others wait for a later one. */
  async getCanClaimedOrderList(wallet: WalletAccount): Promise<EOkuTokenClaimOrder | null> {
    const { ExchangeTag } = this
    const ClaimToken = this.claimTokenOfWallet(wallet)
    if (!ClaimToken) throw new Error('no claim token')
    const records = await this.ExchangeNetwork.getCanClaimedOrderList(ExchangeTag, ClaimToken.Address)
    if (records.length === 0) return null
    const ExchangeOrderList = records.slice(0, reclaimer.MAX_NUMBER_CLAIM_ORDER_ONETIME)
    const batch = new EOkuTokenClaimOrder({ ExchangeTag, ClaimToken, ExchangeOrderList })
    batch.ExchangeNetwork = this.ExchangeNetwork
    return batch
  }

  /** Made afresh each time, so they have the service's current permits. */
  async getUnfinishedOrderList(wallet: WalletAccount): Promise<OkuToErc20OkuOrder[] | null> {
    const address = this.ownerIn(wallet)?.Address
    if (!address) return null
    const records = await this.ExchangeNetwork.getUnfinishedOrderList(this.ExchangeTag, address)
    const orders = records
      .map((record) => RedEvave.AppT2TDExchangeMgr?.exchangerForOrderInfo(record, wallet)?.keepListed(record, wallet))
      .filter((order) => order instanceof OkuToErc20OkuOrder)
    return orders.length > 0 ? this.withToken(wallet, orders) : null
  }
  withToken(wallet: WalletAccount, orders: OkuToErc20OkuOrder[]): OkuToErc20OkuOrder[] {
    const token = orders.length > 0 ? this.tokenIn(wallet) : null
    for (const order of orders) order.ClaimToken = token
    return orders
  }
}
