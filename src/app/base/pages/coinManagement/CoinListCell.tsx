import { _t } from '@core/globals'
import { imageOfChain } from '@nk/blockchain/chain/blockchainTools'
import { SwipeToDelete } from '../../ui/lists/SwipeToDelete'
import { Toggle } from '../../ui/controls'
import { CoinIcon, CoinName, keyTypeOf, listedName } from '../../ui/figures'
import type { ListedCoin } from './chainSections'

interface Props {
  coin: ListedCoin
  icon: string
  isHeld: boolean
  canToggle: boolean
  onToggle(on: boolean): void
  /** For a token that the user added: its button lies behind the row. */
  onDelete(): void
}

/** A coin that a wallet can hold, with the switch that says whether it does. */
export function CoinListCell({ coin, icon, isHeld, canToggle, onToggle, onDelete }: Props) {
  const { ShowSymbol, ShowName, Contract, BelongToChain, CouldDelete } = coin
  const row = (
    <div className="row">
      <CoinIcon image={icon} symbol={ShowSymbol} chain={Contract && imageOfChain(BelongToChain)} />
      <span className="grow">
        <b>{ShowSymbol}</b>
        <small>{keyTypeOf(coin) ?? <CoinName text={listedName(coin)} />}</small>
        {CouldDelete && <small>{_t('manageCoinPage.addedByYou')}</small>}
      </span>
      <Toggle label={`${ShowSymbol}, ${ShowName}`} isOn={isHeld} disabled={!canToggle} onSwitch={onToggle} />
    </div>
  )
  return CouldDelete ? (
    <SwipeToDelete text={_t('manageCoinPage.deleteButton')} onDelete={onDelete}>
      {row}
    </SwipeToDelete>
  ) : (
    row
  )
}
