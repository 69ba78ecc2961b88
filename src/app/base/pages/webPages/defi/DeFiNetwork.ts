import { rowsOf, textOf } from '@core/fields'
import { _t, AppConfig, DeFiBusinessUtil } from '@core/globals'
import { type Fields, HttpRequestBase } from '@core/httpRequest'
import { BitcoinUtil } from '@nk/blockchain/chain/bitcoin/BitcoinUtil'
import { ask } from '@nk/blockchain/model'
import type { RelatedCoins } from '../requests'
import { isRelatedCoins } from './DeFiWebProtocol'

/** One product. */
export interface DeFiWebsite {
  /** Its place in the server's order. */
  readonly DEFI: unknown
  readonly Icon: { readonly uri: string } | null
  readonly Name: string
  readonly Description: string
  readonly Url: string
  readonly SupportToken: readonly string[]
  readonly RelatedToken?: RelatedCoins
}

const NOT_IN_COUNTRY = 10001

/** A product without a web site is left out. */
export function decodeFinancialList(items: unknown): DeFiWebsite[] {
  return rowsOf(items)
    .map(({ order, icon_url, product_name, product_introduce, link_url, chain_coins, related_coins }) => ({
      DEFI: order,
      Icon: textOf(icon_url) ? { uri: textOf(icon_url) } : null,
      Name: textOf(product_name),
      Description: textOf(product_introduce),
      Url: textOf(link_url),
      SupportToken: Array.isArray(chain_coins) ? chain_coins.map(textOf) : ['ETH'],
      ...(isRelatedCoins(related_coins) && { RelatedToken: related_coins }),
    }))
    .filter(({ Url }) => /^https?:\/\//i.test(Url))
}

/** The client of the DeFi service. A list that the build has no address for is empty. */
export class DeFiNetwork extends HttpRequestBase {
  async getDeFiFinancial(): Promise<DeFiWebsite[]> {
    const url = DeFiBusinessUtil.DeFiBusinessItemsUrl
    return url ? decodeFinancialList(await this.get(url, DeFiBusinessUtil.getDeFiListUrlParams())) : []
  }

  async getPowerFinancial({ btcAddress }: { btcAddress?: string | null }): Promise<DeFiWebsite[]> {
    const url = AppConfig.PowerBusinessItemsUrl // has a query of its own
    if (!url) return []
    const isAddress = !!btcAddress && BitcoinUtil.isValidatdAduriAddress(btcAddress)
    return decodeFinancialList(await this.get(isAddress ? `${url}&wallet_address=${btcAddress}` : url))
  }

  async _registerWalletDevice(url: string, parameters: Fields | null): Promise<void> {
    if (!url || !parameters) throw new Error('No register api')
    await this.get(url, parameters)
  }

  private async get(url: string, data?: Fields): Promise<unknown> {
    const reply = await ask<Fields | null>((callback) => this.pushRequest({ model: 'GET', url, data, callback }))
    if (reply?.code === 200) return reply.data
    if (reply?.code === NOT_IN_COUNTRY) throw new Error(_t('DEFIPage.invalidCountry'))
    throw new Error(textOf(reply?.message) || _t('common.unclearAnswer'))
  }
}
