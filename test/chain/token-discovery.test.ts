import { expect, test } from 'vitest'
import { AppSetting, RedEvave } from '@core/globals'
import { wires } from '../../dev/evmServer/wires.ts'
import { openEthereum } from './ethereum'

const address = '0x9858effd232b4033e47d90003d41ec34ecaeda94'
const pebble = { address: `0x${'be'.repeat(20)}`, name: 'Pebble', symbol: 'PBL', decimals: 8 } as const
const evm = openEthereum({ wire: { ...wires.ethereum, tokens: [pebble, ...wires.ethereum.tokens] } })

test('a token that somebody sent appears by itself, once, when the user wants it', async () => {
  const tokenList = [{ Name: 'Ethereum ETH', Address: address }]
  const wallet = await RedEvave.WalletMgr.createOBWallet({ name: 'Watched', tokenList })
  await evm.pay(address, { coin: '1', token: '7' })

  expect(wallet.addUnbindRC20Token(() => {})).toBe(false)
  AppSetting.setting.AutoAddUnbindToken = true
  const coins = await new Promise<object[]>((callback) => wallet.addUnbindRC20Token(callback))
  expect(coins).toHaveLength(1)
  const [eth, token] = wallet.HoldingChainCoin
  expect(eth).toMatchObject({ Name: 'Ethereum ETH' })
  expect(token).toMatchObject({ Symbol: 'PBL', Contract: 'ERC20', Address: address, Balance: { defaultUnit: '7' } })

  const client = wallet.EthNetwork!.Network!
  const again: object[][] = []
  wallet.addUnbindRC20Token((found) => again.push(found))
  await new Promise((done) => client.getAllAttentionTokenList(address, done)) // queued behind the search
  expect([again, wallet.HoldingChainCoin.length]).toEqual([[], 2])

  // One that the user has deleted stays away
  wallet.removeCoinFromWallet(token!)
  RedEvave.Blockchain.TokenInfoMgr.deleteSupportToken(token!)
  wallet.addUnbindRC20Token((found) => again.push(found))
  await new Promise((done) => client.getAllAttentionTokenList(address, done))
  expect([again, wallet.HoldingChainCoin.length]).toEqual([[], 1])
})
