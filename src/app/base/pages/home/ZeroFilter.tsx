import { _t } from '@core/globals'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import { CheckBox } from '../../ui/choices'

/** Hides the wallet's coins without balance. */
export function ZeroFilter({ wallet, onChanged }: { wallet: WalletAccount; onChanged(): void }) {
  return (
    <div className="section">
      <CheckBox
        isOn={wallet.FilterZeroCurrency}
        onChange={(FilterZeroCurrency) => {
          wallet.setFilterZeroCurrency({ FilterZeroCurrency })
          onChanged()
        }}
      >
        {_t('assetHomePage.zeroCurrencyFilter')}
      </CheckBox>
    </div>
  )
}
