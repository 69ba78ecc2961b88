import type { Source } from '../../model'
import type { TxDirection } from '../registry'
import { AltCoin, AltTransaction, unchangedAddresses } from './altChain'
import { CASH_PREFIX, cashAddr, cashNet } from './cashAddr'
import { CrystalBTC } from './Crystal'
import type { Target } from './selectCoins'

// Bitcoin Cash and its forks. Users may give either form of an address; models and records keep the legacy one.

/** What is no address, such as the sender of newly mined coins, stays as it is. A server may add blanks. */
const legacy = (address: string) => cashAddr.toLegacyAddress(address.trim()) ?? address
function cash(address: string, prefix = CASH_PREFIX): string {
  const bare = cashAddr.toCashAddress(address)
  return bare ? prefix + bare : address
}

/** `prefix` stands before the cash form on screens. */
export const cashAddresses = (prefix: string) => ({
  ...unchangedAddresses,
  ...cashAddr,
  addressForms: (address: string) => ({ legacy: legacy(address), cash: cash(address, prefix) }),
})

/** The columns in which the three records agree. */
export const cashRules = { net: cashNet, signing: 'forkId', dust: 546, gasFloor: 100, gasPriceAtStart: true } as const

export class CashCrystal extends CrystalBTC {
  override initWithSourceData(source: Source): void {
    super.initWithSourceData(source)
    this.OwnerAddress &&= legacy(this.OwnerAddress)
  }
}

export class CashTransaction extends AltTransaction {
  override initWithSourceData(source: Source): void {
    super.initWithSourceData(source)
    // The legacy form has 35 characters at most: long histories skip the checksum
    if (this.FromAddress.length > 35) this.FromAddress = legacy(this.FromAddress)
    if (this.ToAddress.length > 35) this.ToAddress = legacy(this.ToAddress)
  }
  override _analysisTxDirection(owner = this.Coin?.Address): { Direction: TxDirection; Amount: string } {
    return super._analysisTxDirection(owner && legacy(owner))
  }
}

export class CashCoin extends AltCoin {
  override isSameAddress(a: string | null | undefined, b: string | null | undefined): boolean {
    return !!a && !!b && legacy(a) === legacy(b)
  }
  override choose(targets: readonly Target[], ...fee: Tail<Parameters<AltCoin['choose']>>) {
    const inLegacyForm = targets.map(({ address, value }) => ({ address: legacy(address), value }))
    return super.choose(inLegacyForm, ...fee)
  }
}
type Tail<List> = List extends [unknown, ...infer Rest] ? Rest : never

// On BCH and BCHA, cold wallets know addresses by their cash form

export class PrefixedCashCoin extends CashCoin {
  get CashAddress(): string | null {
    return this.Address && cash(this.Address)
  }
  get LegacyAddress(): string | null {
    return this.Address
  }
}

export class PrefixedCashTransaction extends CashTransaction {
  get FromCashAddress(): string {
    return cash(this.FromAddress)
  }
  get ToCashAddress(): string {
    return cash(this.ToAddress)
  }
  get FromLegacyAddress(): string {
    return this.FromAddress
  }
  get ToLegacyAddress(): string {
    return this.ToAddress
  }
}
