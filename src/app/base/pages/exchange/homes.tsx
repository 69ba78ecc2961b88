import { Button } from 'antd-mobile'
import { ArrowLeftRight } from 'lucide-react'
import type { ReactNode } from 'react'
import { _t, AppConfig, RedEvave } from '@core/globals'
import { LIMIT } from '@core/spans'
import { reasonOf } from '@core/tools'
import { blockchainCoinTools } from '@nk/blockchain/coin/blockchainCoinTools'
import { heldAsset } from '@function_module/exchange/assets'
import { type ExchangePair, T2TDexExchangeTag } from '@function_module/exchange/pairs'
import { pairOfTag } from '@function_module/exchange/pairTable'
import type { TextKey } from '../../texts'
import { UIMgr } from '../../ui/navigation/navigation'
import { CustomizeActionSheetPrompt } from '../../ui/sheets'
import { TokenHomePagePro } from '../token/TokenHomePagePro'
import './exchange.css'

/** The page of each pair. */
const routes = {
  KEPErc20_to_RUDA: 'PaymentMappingRUDAPage',
  ZAZAKrc20_to_USDTOmni: 'PaymentZAZA2USDTPage',
  ZAZAKrc20_to_USDTErc20: 'PaymentZAZA2USDTPage',
  USDTOmni_to_ZAZAKrc20: 'PaymentUSDTOmni2ZAZAPage',
  USDTErc20_to_ZAZAKrc20: 'PaymentUSDTERC202ZAZAPage',
  USDTOmni_to_YCoin: 'PaymentUSDTOmni2YCoinPage',
  USDTErc20_to_YCoin: 'PaymentUSDTERC202YCoinPage',
  USDTTrc20_to_YCoin: 'PaymentUSDTTRC202YCoinPage',
} as const satisfies Partial<Record<ExchangePair, string>>
type FixedPair = keyof typeof routes

/** What an exchange button does between the balance's refresh and its page. */
interface Offer {
  /** For a wallet without the token that is paid out. */
  readonly missing: readonly [title: TextKey, message: TextKey]
  readonly failure: readonly [title: TextKey, message: TextKey]
  readonly prices?: readonly string[]
  /** The service tells rate and lock addresses. */
  readonly hasTerms?: true
}

const zazaPrices = {
  prices: ['USDT', 'ZAZA'],
  failure: ['USDT2ZAZAPage.updateInfoFail', 'USDT2ZAZAPage.updateInfoFailMsg'],
} as const
const offers = {
  RUDA: {
    missing: ['mappingRUDAPage.noRUDAAttention', 'mappingRUDAPage.noRUDAAttentionMsg'],
    failure: zazaPrices.failure,
  },
  ZAZA: { ...zazaPrices, missing: ['USDT2ZAZAPage.noZAZAAttention', 'USDT2ZAZAPage.noZAZAAttentionMsg'] },
  USDT: { ...zazaPrices, missing: ['ZAZA2USDT.noUSDTAttention', 'ZAZA2USDT.noUSDTAttentionMsg'] },
  YCoin: {
    missing: ['USDT2YCoinPage.noYCoinAttention', 'USDT2YCoinPage.noYCoinAttentionMsg'],
    failure: ['USDT2YCoinPage.updateInfoFail', 'USDT2YCoinPage.updateInfoFailMsg'],
    prices: ['USDT', 'Y'],
    hasTerms: true,
  },
} as const satisfies Record<string, Offer>

/** The home of a token that the service exchanges at a fixed rate. */
abstract class ExchangeTokenHome extends TokenHomePagePro {
  protected abstract exchangeButtons(): (readonly [title: TextKey, run: () => void])[]

  override _tradingButtonView(): ReactNode {
    const buttons = ['HD', 'DUD', 'Cold'].includes(this.props.wallet.WalletType) ? this.exchangeButtons() : []
    return (
      <>
        {super._tradingButtonView()}
        {buttons.length > 0 && (
          <div className="exchange-actions">
            {buttons.map(([title, run]) => (
              <Button key={title} onClick={() => this.runInCurrentScene(run)}>
                <ArrowLeftRight />
                {_t(title)}
              </Button>
            ))}
          </div>
        )}
      </>
    )
  }

  protected async exchange(offer: Offer, pair: FixedPair): Promise<void> {
    const orderType = T2TDexExchangeTag[pair]
    const info = pairOfTag(orderType)?.receives.info()
    const payout = info && heldAsset(this.props.wallet, info)
    if (!payout) return this.showAlert(_t(offer.missing[0]), _t(offer.missing[1]))
    if (this.updateBalanceLocker.isLocked) return
    await this.updateBalanceLocker.asyncLockRun(async () => {
      try {
        await this.updateCoinBalanceInfo()
        const terms = refreshTerms(offer, orderType)
        if (!(await this.waitFor(terms, { busy: _t('coinPage.updating'), limit: LIMIT.long })))
          return this.showAlert(_t('T2TExchange.exchangeDisable'))
      } catch (error) {
        console.log(`exchange info update fail: ${reasonOf(error)}`)
        this.showAlert(_t(offer.failure[0]), _t(offer.failure[1]))
        return
      }
      await this.pause(100)
      const params = { token: this.Token, orderInfo: { orderType, provideToAddress: payout.Address } }
      this.runInCurrentScene(() => UIMgr.pushForCoin(routes[pair], params))
    })
  }
}

/** False while the service takes no such payment. */
async function refreshTerms({ hasTerms, prices }: Offer, tag: string): Promise<boolean> {
  const manager = RedEvave.AppT2TDExchangeMgr
  // The service may have moved or changed its rates since the app was opened, and is asked again before a payment
  await manager
    ?.updateSupportExchangeList()
    .catch((error: unknown) => console.log(`exchange settings update fail: ${reasonOf(error)}`))
  const exchanger = manager?.exchangeManagerForExchangeTag(tag)
  if (!exchanger) throw new Error('the service does not offer this pair')
  if (hasTerms) await exchanger.updateExchangeRate()
  if (!manager!.AppExchangeEnable || !exchanger.ExchangeEnable) return false
  if (hasTerms) await exchanger.updateLockAddressList()
  if (!exchanger.ExchangeRate) throw new Error('nobody has told a rate')
  if (prices) await RedEvave.Blockchain.getLastCoinPrice(prices)
  return true
}

export class TokenHomePage_RUDAMapping extends ExchangeTokenHome {
  protected override exchangeButtons() {
    return [['mappingRUDAPage.mapping', () => this.onMappingButtonClicked()] as const]
  }
  onMappingButtonClicked(): void {
    void this.exchange(offers.RUDA, 'KEPErc20_to_RUDA')
  }
}

export class TokenHomePage_ZAZA2USDT extends ExchangeTokenHome {
  protected override exchangeButtons() {
    return [['ZAZA2USDT.exchange', () => this.onZAZA2USDTButtonClicked()] as const]
  }
  onZAZA2USDTButtonClicked(): void {
    const choices = [
      { key: 'ZAZAKrc20_to_USDTOmni', text: _t('coinPage.zaza2usdtOmni') },
      { key: 'ZAZAKrc20_to_USDTErc20', text: _t('coinPage.zaza2usdtErc20') },
    ] as const
    this.showPrompt(
      <CustomizeActionSheetPrompt
        title={_t('ZAZA2USDT.exchange')}
        data={choices}
        onCellClicked={(pair) => void this.exchange(offers.USDT, pair)}
      />,
    )
  }
}

export class TokenHomePage_USDTMapping extends ExchangeTokenHome {
  private get kind() {
    const { isUSDTOmni, isUSDTERC20 } = blockchainCoinTools
    return isUSDTOmni(this.Token) ? 'Omni' : isUSDTERC20(this.Token) ? 'Erc20' : 'Trc20'
  }
  protected override exchangeButtons() {
    const yCoin = ['USDT2YCoinPage.exchange', () => this.onUSDT2YCoinButtonClicked()] as const
    const zaza = ['USDT2ZAZAPage.exchange', () => this.onUSDT2ZAZAButtonClicked()] as const
    return [
      ...(AppConfig.isSupportUSDT2YCoinMapping ? [yCoin] : []),
      ...(AppConfig.isSupportUSDT2ZAZAMapping && this.kind !== 'Trc20' ? [zaza] : []),
    ]
  }
  onUSDT2YCoinButtonClicked(): void {
    void this.exchange(offers.YCoin, `USDT${this.kind}_to_YCoin`)
  }
  onUSDT2ZAZAButtonClicked(): void {
    const { kind } = this
    if (kind !== 'Trc20') void this.exchange(offers.ZAZA, `USDT${kind}_to_ZAZAKrc20`)
  }
}
