import type { Source } from '../../model'
import { NorvikStableToken } from './stableToken'
import { unnamedTitle } from './supportToken'

/** These run on several chains and have one price. Their symbols name the chain: "USDT (BSC)". */
const onSeveralChains = ['USDT', 'KEP']

/** A chain's ordinary token: one contract, no administrators. The chain's stable token extends it. */
export class PlainToken extends NorvikStableToken {
  /** What the chain is called in the symbols of such tokens. */
  protected get symbolSuffix(): string | null {
    return null
  }

  override initWithSourceData(source: Source): void {
    super.initWithSourceData(source)
    const { Symbol: symbol, symbolSuffix } = this
    const known = onSeveralChains.includes(symbol) && this.chain.tokens?.[this.Contract ?? '']?.infos[symbol]
    if (symbolSuffix && known && known.ContractAddress === this.ContractAddress)
      this.Symbol = `${symbol} (${symbolSuffix})`
  }

  override get ShowName(): string {
    return this.Name || unnamedTitle(this.Contract ?? '')
  }
  protected override get priceKey(): string {
    const { Symbol: symbol } = this
    const isOf = (name: string) => symbol.startsWith(name) && symbol === `${name} (${this.symbolSuffix})`
    return onSeveralChains.find(isOf) ?? symbol
  }
}
