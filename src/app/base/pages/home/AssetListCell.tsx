import { AppConfig, AppSetting } from '@core/globals'
import { Tools } from '@core/tools'
import { imageOfChain } from '@nk/blockchain/chain/blockchainTools'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import { Amount, CoinIcon, CoinName, keyTypeOf, listedName } from '../../ui/figures'
import { balanceText, HIDDEN, valueText } from './amounts'
import { ToldBy } from './ToldBy'
import { Worth } from './Worth'

interface Props {
  coin: BlockChainCoin
  wallet: WalletAccount
  /** False while the wallet waits for its PIN. */
  unlockPinCode?: boolean
  disabled?: boolean
  /** In place of the coin's name. */
  subTitle?: string
  onPress(wallet: WalletAccount, coin: BlockChainCoin): void
}

/** One coin of a wallet, with what it holds. */
export function AssetListCell({ coin, wallet, unlockPinCode = true, disabled, subTitle, onPress }: Props) {
  const { Symbol: symbol, ShowSymbol, ShowName, ShowIcon, isGasToken, BelongToChain } = coin
  const hidden = !unlockPinCode || !AppSetting.setting.ShowBalance
  return (
    <button type="button" className="row" disabled={disabled} onClick={() => onPress(wallet, coin)}>
      <CoinIcon image={ShowIcon} symbol={symbol} chain={isGasToken ? null : imageOfChain(BelongToChain)} />
      <span className="grow">
        {/* A device's code may bring a notice that asks for money: no address fits in */}
        <b>{Tools.ellipsizeStrMiddle(ShowSymbol, 20, 10)}</b>
        <small>
          {subTitle ?? keyTypeOf(coin) ?? (
            <CoinName text={listedName(coin, ShowSymbol === symbol ? ShowName : symbol)} />
          )}
        </small>
        <ToldBy coin={coin} />
      </span>
      <span>
        <b>{hidden ? '---.------' : <Amount text={balanceText(coin)} size="row" />}</b>
        {AppConfig.isShowCoinPriceInfo && <Worth amount={hidden ? HIDDEN : valueText(coin)} />}
      </span>
    </button>
  )
}
