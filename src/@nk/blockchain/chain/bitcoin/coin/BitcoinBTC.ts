import { BigNumber } from '@core/bigNumber'
import { AppSetting, RedEvave } from '@core/globals'
import type { Source } from '../../../model'
import type { UtxoNetwork } from '../../utxo/NorvikUtxoClient'
import { UtxoCoin } from '../../utxo/UtxoCoin'
import { formatBTCValue } from '../BitcoinUtil'

export class BitcoinBTC extends UtxoCoin {
  override get ShowName(): string {
    return 'Bitcoin'
  }
  override formatValue(satoshis: string | number | null | undefined) {
    return formatBTCValue(satoshis)
  }

  /** In its own coin it is worth itself, whatever the market says. */
  override get BalanceValue() {
    return { ...super.BalanceValue, BTC: this.Balance.defaultUnit }
  }

  /** History and payments go through the app's line; the balance alone through the wallet's, unless that is another network. */
  override get RunInNetwork(): UtxoNetwork | null {
    const { walletNetwork } = this
    const ofApp = RedEvave.Blockchain.BtcNetwork
    return walletNetwork && !walletNetwork.servesSameChain(ofApp) ? walletNetwork : ofApp
  }
  protected override get keepsHistory(): boolean {
    return true
  }

  isDustValue(satoshis: string | number): boolean {
    return BigNumber(satoshis).lte(800)
  }
  /**
   * Somebody may have sent tiny amounts to follow the address: the user can have them left out. The balance counts more than
   * the list, such as the change of a payment that waits for its block.
   */
  override addUtxoListFromDataList(list: readonly Source[]) {
    if (!AppSetting.setting.FilterDustUtxoBTC) return super.addUtxoListFromDataList(list)
    const isDust = ({ Satoshis }: Source) => this.isDustValue(String(Satoshis))
    const dust = BigNumber.sum(0, ...list.filter(isDust).map(({ Satoshis }) => String(Satoshis)))
    this.setBalance(BigNumber.max(0, BigNumber(this.toldBalance ?? this._BalanceCache).minus(dust)).toFixed())
    return super.addUtxoListFromDataList(list.filter((row) => !isDust(row)))
  }
}
