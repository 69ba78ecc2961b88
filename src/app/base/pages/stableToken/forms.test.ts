import { expect, test, vi } from 'vitest'
import { Alert, BlockchainDef, install, RedEvave } from '@core/globals'
import type { NorvikStableToken } from '@nk/blockchain/chain/evm/stableToken'
import { createCoinWithInfo } from '@nk/blockchain/chain/supportedCoins'
import { NorvikDAduriMultisigAccount } from '@nk/blockchain/multisig/account'
import { openWorld } from '@test/world'
import { BurnTokenPage, ChangeAdminPage } from './forms'

vi.mock('antd-mobile', () => ({})) // its styles need a bundler

test('no role goes to an account with partners, which could not use it', async () => {
  await openWorld()
  install({ Alert: vi.fn() })
  const [shared, own] = ['5a', '5b'].map((byte) => `0x${byte.repeat(20)}`) as [string, string]
  RedEvave.WalletMgr.MultisigAccountMgr.MultisigAccounts = [
    new NorvikDAduriMultisigAccount({ BelongToChain: 'Ethereum', Address: shared }),
  ]
  const proxyAdminChangeAdmin = vi.fn((admin: string) => admin)
  const token = { toMachineAddress: (address: string) => address, proxyAdminChangeAdmin } as object as NorvikStableToken
  const page = new ChangeAdminPage({ token, actionType: 'ProxyAdmin_ChangeAdmin' })
  for (const inputAddress of [shared, own]) {
    Object.assign(page.state, { inputAddress })
    page['actionToSign']()
  }
  expect(vi.mocked(Alert).mock.calls.map(([title]) => title)).toEqual([expect.stringContaining('multisig account')])
  expect(proxyAdminChangeAdmin.mock.calls).toEqual([[own]])
})

test('the contract decides what can be burnt while nobody has told the balance', async () => {
  await openWorld()
  const token = createCoinWithInfo({ ...BlockchainDef.TOKEN_INFO.ERC20!.USDT })! as object as NorvikStableToken
  const page = new BurnTokenPage({ token, actionType: 'PrintTokenAdmin_BurnToken' })
  Object.assign(page.state, { inputAmount: '5' })
  const shown = () => [page['available'], page['areParamsValid']()]
  expect(shown()).toEqual([null, true])
  token.updateTokenWithInfo({ Balance: '4000000' })
  expect(shown()).toEqual(['4000000', false])
})
