import { _t, AppConfig, StoreMgr } from '@core/globals'
import { DAY } from '@core/spans'
import { isRecent } from '@core/tools'
import { registered } from '../chain/registry'
import type { ChainDataSource, GasPrices } from '../network/ChainDataSource'
import type { ChainNetworkDescriptor as Line } from '../network/ChainNetworkDescriptor'
import type { chainNetworkSet } from '../network/chainNetworkSet'

const STORE_KEY = 'RecommendedGasPrices'
/** While no server answers, a fee of last week may be two hundred times as high as today's. */
const LONGEST_USE = DAY

/** The last recommended fee rates of each chain. The app's line tells them, unless a given line serves another network. */
export class recommendedGasPricesHelper {
  private _RecommendedGasPrices: Record<string, GasPrices> = {}
  /** Of other networks than the app's, such as that of a wallet's own node. Never stored. */
  private readonly ofOtherNetworks = new WeakMap<Line, GasPrices>()
  /** Questions without an answer yet. A line takes one after the other, so a second one would hold up the payment. */
  private readonly asked = new Map<ChainDataSource, Promise<GasPrices>>()

  /** The facade replaces its network set once at start: ask for it each time. */
  constructor(private readonly networks: () => chainNetworkSet) {}

  getRecommendTxFeeRateOfChain(chain: string, line?: Line | null): GasPrices | null {
    const prices = this.lastHeard(chain, line)
    return prices && isRecent(prices.updateTime, LONGEST_USE) ? prices : null
  }
  /** However old. A phone that only signs for others may have no network for months. */
  lastHeard(chain: string, line?: Line | null): GasPrices | null {
    const other = this.otherNetwork(chain, line)
    return (other ? this.ofOtherNetworks.get(other) : this._RecommendedGasPrices[chain]) ?? null
  }

  private otherNetwork(chain: string, line?: Line | null): Line | null {
    return line && !line.servesSameChain(this.networks().getNetworkOfChain(chain)) ? line : null
  }

  _networkOfChain(chain: string): ChainDataSource | null {
    return this.networks().getNetworkOfChain(chain)?.Network ?? null
  }

  /** Resolves with the new rates, or with "unsupported chain" where there is no such thing. */
  async updateRecommendGasPricesOfChain(chain: string, line?: Line | null): Promise<GasPrices | 'unsupported chain'> {
    const record = registered.get(chain)
    if (!record && !AppConfig.isSupportChain(chain)) throw new Error('Not support chain')
    if (!record || record.gasPriceAtStart === null) return 'unsupported chain'
    const other = this.otherNetwork(chain, line)
    const ofApp = this.networks().getNetworkOfChain(chain)
    const network = other ? other.Network : this._networkOfChain(chain)
    if (!network?.getRecommendedGasPrices) throw new Error('chain network null')
    const asked = this.asked.get(network) ?? network.getRecommendedGasPrices()
    this.asked.set(network, asked)
    const prices = await asked.finally(() => this.asked.delete(network))
    // They go into the fee of the next payment
    const { safeLow, standard, fast, fastest } = prices
    if (![safeLow, standard, fast, fastest].every((price) => price > 0 && price < Infinity))
      throw new Error(_t('common.unclearAnswer'))
    if (other) {
      this.ofOtherNetworks.set(other, prices)
    } else {
      // The app may have moved to another network meanwhile
      if (!ofApp?.servesSameChain(this.networks().getNetworkOfChain(chain))) throw new Error(_t('common.noAnswer'))
      this._RecommendedGasPrices[chain] = prices
      this.saveRecommendedGasPricesToLocalStore()
    }
    return prices
  }

  /** The app leaves the chain's network: a fee there says nothing of one on the next. */
  forgetPricesOfChain(chain: string): void {
    delete this._RecommendedGasPrices[chain]
    this.saveRecommendedGasPricesToLocalStore()
  }

  /** Starts the refreshes and waits for none: a failure leaves the rates as they were. */
  updateAllRecommendGasPrices(): void {
    for (const [chain, { gasPriceAtStart }] of registered)
      if (gasPriceAtStart)
        this.updateRecommendGasPricesOfChain(chain).catch((error: unknown) =>
          console.log(`updateRecommendGasPricesOfChain ${chain} error: `, error),
        )
  }

  async loadRecommendedGasPricesFromStore(): Promise<Readonly<Record<string, GasPrices>>> {
    const stored = JSON.parse(await StoreMgr.AppAsyncStore.load({ key: STORE_KEY })) as Record<string, GasPrices>
    return Object.assign(this._RecommendedGasPrices, stored)
  }

  saveRecommendedGasPricesToLocalStore(): void {
    const data = JSON.stringify(this._RecommendedGasPrices)
    StoreMgr.AppAsyncStore.save({ key: STORE_KEY, data }).catch((error: unknown) =>
      console.error('saveRecommendedGasPrices error: ', error),
    )
  }
}
