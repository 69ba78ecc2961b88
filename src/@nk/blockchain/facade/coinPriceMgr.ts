import { BigNumber } from '@core/bigNumber'
import { AppConfig, StoreMgr } from '@core/globals'
import { MultilineHttpRequest } from '@core/httpRequest'
import { DAY, SECOND } from '@core/spans'
import { isRecent } from '@core/tools'
import { chains } from '../chain/chains'
import { supportCoinSymbolList } from '../chain/supportedCoins'

export interface Price {
  readonly USD: number | string
  readonly CNY: number | string
  readonly JPY: number | string
  readonly BTC?: string
  /** When the service told it, in milliseconds. Those that earlier builds have stored lack it. */
  readonly time?: number
}
/** The phone keeps prices for months, each until another one comes. */
export const isOfToday = ({ time = 0 }: Price): boolean => isRecent(time, DAY)

export type PriceTable = Readonly<Record<string, Price | undefined>>

/** The tables of prices. Three chains have their own: their tokens have the names of others. */
const domains = {
  CoinPrice: { chain: null, storeKey: 'MarketCoinPrices', failure: 'get last token price error' },
  CoinPrice_RUDA: {
    chain: chains.DARUViduv.name,
    storeKey: 'MarketCoinPricesRUDA',
    failure: 'get last kepx token price error',
  },
  CoinPrice_JX: {
    chain: chains.VEZavov.name,
    storeKey: 'MarketCoinPricesJX',
    failure: 'get last jx token price error',
  },
  CoinPrice_YChain: {
    chain: chains.YChain.name,
    storeKey: 'MarketCoinPricesYChain',
    failure: 'get last ychain token price error',
  },
} as const
export type PriceDomain = keyof typeof domains
const domainNames = Object.keys(domains) as PriceDomain[]
const domainOf = new Map<string | null, PriceDomain>(domainNames.map((domain) => [domains[domain].chain, domain]))

/** The service's numbers for chains. */
const chainTypes: Readonly<Record<string, number>> = {
  [chains.DARUViduv.name]: 1,
  [chains.VEZavov.name]: 3,
  [chains.YChain.name]: 4,
  [chains.DOVUruv.name]: 5,
}

const usdt = /^(USDT \((ERC20|OMNI|TRC20|BSC|HT|VRC20|MultiKeyTRC20)\)|BUSD)$/
const shortName = (symbol: string) => (usdt.test(symbol) ? 'USDT' : symbol === 'KEP (ERC20)' ? 'KEP' : symbol)
const otherNames: Readonly<Record<string, string>> = {
  'BNB (BEP2)': 'BNB',
  'BNB (BSC)': 'BNB',
  'OKU(ZUL)': 'OKU',
  'OKU/ZUL': 'OKU',
  'OKU-ZUL': 'OKU',
  'ZUL-OKU': 'OKU',
}

/** Blanks are the number 0, too, but nothing can be worked out from them: no page with that coin could be drawn. */
const isAmount = (value: unknown): value is number | string =>
  typeof value !== 'object' && /^[\d.]{1,99}(e[+-]?\d+)?$/i.test(String(value)) && Number.isFinite(Number(value))

/** The entries that are prices: of a reply, only those that were asked for. Any number of others would be kept for good. */
function readPrices(data: unknown, symbols: readonly string[] = Object.keys(Object(data))): Record<string, Price> {
  const prices = Object(data) as Readonly<Record<string, Price | undefined>>
  return Object.fromEntries(
    symbols.flatMap((symbol) => {
      const { USD, CNY, JPY, time } = Object(prices[symbol]) as Price
      return [USD, CNY, JPY].every(isAmount) ? [[symbol, { USD, CNY, JPY, time }]] : []
    }),
  )
}

const fifth = (value: number | string) => BigNumber(value).div(5).toFixed(4, BigNumber.ROUND_HALF_UP)

interface PriceReply {
  readonly code: number
  readonly message?: string
  readonly data?: unknown
}

const FRESH = 2 * SECOND
const BATCH = 10

/** Market prices in dollars, yuan, yen and bitcoin. */
export class coinPriceMgr extends MultilineHttpRequest {
  private readonly tables: Record<PriceDomain, PriceTable> = {
    CoinPrice: {},
    CoinPrice_RUDA: {},
    CoinPrice_JX: {},
    CoinPrice_YChain: {},
  }
  /** When a table was last refreshed, in milliseconds. */
  private readonly times: Partial<Record<PriceDomain, number>> = {}

  prices(domain: PriceDomain): PriceTable {
    return this.tables[domain]
  }
  /** The main table, and those of the build's chains that have their own. */
  get domainsInUse(): PriceDomain[] {
    return domainNames.filter((domain) => {
      const { chain } = domains[domain]
      return !chain || AppConfig.isSupportChain(chain)
    })
  }
  domainOfChain(chain: string): PriceDomain {
    return domainOf.get(chain) ?? 'CoinPrice'
  }
  /** The prices of a chain's coins. */
  pricesOfChain(chain: string): PriceTable {
    return this.tables[this.domainOfChain(chain)]
  }
  get CoinPriceUpdateTime(): number | null {
    return this.times.CoinPrice ?? null
  }

  pushQueryCoinPriceRequest(
    chainType: number,
    symbols: readonly string[],
    currencies = 'USD,CNY,JPY',
  ): Promise<Record<string, Price>> {
    const { accessId } = AppConfig.Settings.prices
    const query = `method=getCoinRateBySymbols&sid=${accessId}&chain_type=${chainType}`
    const asked = `&fsyms=${encodeURIComponent(symbols.join(','))}&tsyms=${currencies}`
    const urls = (AppConfig.NetworkConfig.CoinPriceApiUrl ?? []).map((base) => `${base}?${query}${asked}`)
    return new Promise((resolve, reject) => {
      if (urls.length === 0) return reject(new Error('no coin price api'))
      this.pushRequest<PriceReply>({
        model: 'GET',
        urls,
        isGood: (reply) => reply?.code === 200,
        callback({ error, msg, data }) {
          if (error) reject(new Error(msg))
          else if (data?.code !== 200) reject(new Error(data?.message ?? 'unknown answer'))
          else resolve(readPrices(data.data, symbols))
        },
      })
    })
  }

  /** Asks in batches, one after the other. `callback` gets the prices of each, or nothing where one failed. */
  updateCoinPrice(
    symbols: readonly string[] | null,
    chain: string | null,
    callback: (prices?: Record<string, Price>) => void = () => {},
  ): void {
    const all = symbols ?? supportCoinSymbolList(chain)
    if (all.length === 0) callback()
    const size = symbols ? all.length : BATCH
    for (let start = 0; start < all.length; start += size)
      this.pushQueryCoinPriceRequest(chainTypes[chain ?? ''] ?? 0, all.slice(start, start + size)).then(
        callback,
        (error: Error) => {
          console.log('get coin price error: ' + error.message)
          callback()
        },
      )
  }

  /** Resolves with the first prices that come; the rest joins the table as it arrives. */
  getLastCoinPrice(symbols: readonly string[] | null = null, domain: PriceDomain = 'CoinPrice'): Promise<PriceTable> {
    const time = this.times[domain]
    if (time && isRecent(time, FRESH)) return Promise.resolve(this.tables[domain])
    const { chain, failure } = domains[domain]
    return new Promise((resolve, reject) =>
      this.updateCoinPrice(symbols, chain, (prices) => {
        if (!prices) return reject(new Error(failure))
        this.merge(domain, prices)
        this.times[domain] = Date.now()
        resolve(this.tables[domain])
      }),
    )
  }

  private merge(domain: PriceDomain, prices: Record<string, Price>): void {
    const table: Record<string, Price | undefined> = { ...this.tables[domain] }
    const time = Date.now()
    for (const [symbol, price] of Object.entries(prices)) table[symbol] = { ...price, time }
    const { USDT } = table
    if (domain === 'CoinPrice' && USDT)
      table.Y = { ...USDT, USD: fifth(USDT.USD), CNY: fifth(USDT.CNY), JPY: fifth(USDT.JPY) }
    this.use(domain, table)
    const data = JSON.stringify(this.tables[domain])
    StoreMgr.AppAsyncStore.save({ key: domains[domain].storeKey, data }).catch((error: unknown) =>
      console.error('saveCoinPriceToLocalStore error: ', error),
    )
  }

  /** With each price in bitcoin, too, once that of bitcoin is known. */
  private use(domain: PriceDomain, table: PriceTable): void {
    this.tables[domain] = table
    const bitcoin = this.tables.CoinPrice.BTC?.USD
    if (!Number(bitcoin)) return
    const patched = Object.entries(table).map(([symbol, price]) => [
      symbol,
      price && { ...price, BTC: BigNumber(price.USD).div(bitcoin!).toFixed() },
    ])
    this.tables[domain] = Object.fromEntries(patched)
  }

  checkCoinPrice(symbol: string, domain: PriceDomain = 'CoinPrice'): Price | null {
    return this.tables[domain][otherNames[symbol] ?? shortName(symbol)] ?? null
  }

  /** The price of one whole token, 0 while it is unknown. */
  checkoutTokenPrice(
    token: { readonly BelongToChain: string; readonly Symbol: string },
    currency: keyof Omit<Price, 'time'>,
  ): number | string {
    return this.pricesOfChain(token.BelongToChain)[shortName(token.Symbol)]?.[currency] || 0
  }

  /** Never fails: without stored prices the table stays as it is. */
  async loadCoinPriceFromStore(domain: PriceDomain = 'CoinPrice'): Promise<PriceTable> {
    try {
      const text = await StoreMgr.AppAsyncStore.load({ key: domains[domain].storeKey })
      const stored = readPrices(JSON.parse(text))
      if (domain === 'CoinPrice') delete stored.OKU // the build's own coin is always priced anew
      this.use(domain, stored)
    } catch (error) {
      console.log('loadCoinPriceFromStore error: ', error)
    }
    return this.tables[domain]
  }
}
