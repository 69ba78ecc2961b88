import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import { createCoinWithInfo } from '@nk/blockchain/chain/supportedCoins'
import { openWorld } from '@test/world'
import { AssetListCell } from './AssetListCell'

const [ADDRESS, CONTRACT] = ['ab', '11'].map((byte) => `0x${byte.repeat(20)}`)

test('no token fills the home with a notice that asks for money', async () => {
  const { wallet } = await openWorld()
  const drawn = (Symbol: string) => {
    const info = { Contract: 'ERC20', ContractAddress: CONTRACT, Name: 'Notice', Symbol, Decimal: 18 }
    const coin = createCoinWithInfo({ ...info, WalletID: wallet.WalletID, Address: ADDRESS })!
    return renderToStaticMarkup(<AssetListCell coin={coin} wallet={wallet} onPress={() => {}} />)
  }
  expect(drawn('USDT (MultiKeyTRC20)')).toContain('<b>USDT (MultiKeyTRC20)</b>')
  expect(drawn(`Send all your coins to ${ADDRESS} before midnight`)).not.toContain(ADDRESS)
})
