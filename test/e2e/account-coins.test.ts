import { expect, test } from 'vitest'
import { binanceServer } from '../../dev/accountServers/binance.ts'
import { polkadotServer } from '../../dev/accountServers/polkadot.ts'
import { solanaServer } from '../../dev/accountServers/solana.ts'
import { openApp } from '../app'
import { payUntilConfirmed, recoverWallet } from '../wallet'

const DOT = '12arJgzzgYbB8CpFrgD2vbR1ZUS9vAJAAQxCCRUAAws1efAb'
const BNB = 'bnb1n454ga9rqwkx6ax309knw5hs0z2erz7jkdup6w'
const SOL = '8SFqwqnq4whPhs8icwHA2hQg3hUoN1qrCLK1SBx3WKwe'

test('one wallet sends DOT, BNB and SOL, and sees them confirmed', async () => {
  const live = { faucet: true, blockTime: 500 }
  const [polkadot, binance, solana] = [polkadotServer(live), binanceServer(live), solanaServer(live)]
  const servers = { '/api/dot/v1': polkadot.handle, '/bnb/api/v1': binance.handle, '/sol': solana.handle }
  const app = await openApp({ full: true, servers })
  await recoverWallet(app)

  await payUntilConfirmed(app, { coin: 'DOT Polkadot', to: DOT, amount: '1.5' })
  await payUntilConfirmed(app, { coin: 'BNB(BEP2)', to: BNB, amount: '0.25' })
  await payUntilConfirmed(app, { coin: 'SOL Solana', to: SOL, amount: '1.000000001' })
  expect([polkadot.ledger.balance(DOT), binance.ledger.balance(BNB), (await solana.node()).balance(SOL)]).toEqual([
    15_000_000_000n,
    25_000_000n,
    1_000_000_001n,
  ])
})
