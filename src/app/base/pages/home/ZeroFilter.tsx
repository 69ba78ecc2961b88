import { Checkbox } from 'antd-mobile'
import { _t } from '@core/globals'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'

/** Hides the wallet's coins without balance. */
export function ZeroFilter({ wallet, onChanged }: { wallet: WalletAccount; onChanged(): void }) {
  return (
    <div className="section">
      <Checkbox
        checked={wallet.FilterZeroCurrency}
        onChange={(FilterZeroCurrency) => {
          wallet.setFilterZeroCurrency({ FilterZeroCurrency })
          onChanged()
        }}
      >
        {_t('assetHomePage.zeroCurrencyFilter')}
      </Checkbox>
    </div>
  )
}
