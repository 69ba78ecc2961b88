import { useMemo } from 'react'
import { _t } from '@core/globals'
import { Tools } from '@core/tools'
import { selectCoin } from '@coldwallet/qr/bind'
import type { BindCoin } from '@coldwallet/qr/protocol'
import { chainAddressToHumanAddress, imageOfChain } from '@nk/blockchain/chain/blockchainTools'
import { createCoinWithInfo } from '@nk/blockchain/chain/supportedCoins'
import { Toggle } from '../../ui/controls'
import { CoinIcon, CoinName, listedName } from '../../ui/figures'
import './csWallet.css'

function BindCoinListCell({ row, onSwitch }: { row: BindCoin; onSwitch(on: boolean): void }) {
  const coin = useMemo(() => {
    const made = createCoinWithInfo({ ...row })
    if (!made) console.log('unknown coin: ' + row.Name)
    return made
  }, [row])
  const chain = row.BelongToChain ?? ''
  const symbol = (coin?.Symbol || row.Symbol || '--').toUpperCase()
  const address = row.Address ? Tools.ellipsizeStrMiddle(chainAddressToHumanAddress(chain, row.Address), 14, 6) : '0x'
  return (
    <div className="row">
      <CoinIcon
        image={coin?.ShowIcon ?? imageOfChain('')}
        symbol={symbol}
        chain={row.Contract && imageOfChain(chain)}
      />
      <span className="grow">
        <b>{symbol}</b>
        {coin && (
          <small>
            <CoinName text={listedName(coin)} />
          </small>
        )}
        <small className="bind-address">{address}</small>
      </span>
      <Toggle label={`${symbol} ${coin?.ShowName ?? ''}`} isOn={row.Selected} onSwitch={onSwitch} />
    </div>
  )
}

/** The coins that a device or a card offers. A switch changes `Selected` of its row, and of those that go with it. */
export function BindCoinList({ rows, onChange }: { rows: readonly BindCoin[]; onChange(): void }) {
  if (rows.length === 0) return <p className="card info">{_t('bindWalletPage.noCoins')}</p>
  const select = (row: BindCoin, on: boolean) => {
    selectCoin(rows, row, on)
    onChange()
  }
  return (
    <div className="card">
      {rows.map((row, i) => (
        <BindCoinListCell key={i} row={row} onSwitch={(on) => select(row, on)} />
      ))}
    </div>
  )
}
