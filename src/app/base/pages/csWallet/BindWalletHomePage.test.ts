import { beforeAll, expect, test, vi } from 'vitest'
import type { WalletToBind } from '@coldwallet/qr/bind'
import { NorvikQRCoder } from '@coldwallet/qr/coder'
import { RedEvave, StoreMgr } from '@core/globals'
import { secp256k1 } from '@core/keyCode'
import { Tools } from '@core/tools'
import { BitcoinUtil } from '@nk/blockchain/chain/bitcoin/BitcoinUtil'
import { coldDevice } from '@test/peers/coldDevice'
import { scan } from '@test/scan'
import { openWorld } from '@test/world'
import { warningOf } from './BindWalletHomePage'

vi.mock('antd-mobile', () => ({})) // its styles need a bundler

const words = 'abandon '.repeat(11) + 'about'
async function codeOf(device: ReturnType<typeof coldDevice>, chains?: string[]) {
  const info = (await NorvikQRCoder.localizationCSWalletQRCode(scan(device.bindCode()))) as WalletToBind
  for (const row of info.tokenList) row.Selected = !chains || chains.includes(row.BelongToChain!)
  return info
}

beforeAll(async () => {
  await openWorld()
  const { walletID, tokenList } = await codeOf(coldDevice(3), ['Bitcoin', 'Ethereum'])
  const chosen = tokenList.filter(({ Selected }) => Selected).map((row) => ({ ...row }))
  await RedEvave.WalletMgr.importColdStorageWallet({ walletName: 'Safe', walletID: walletID!, tokenList: chosen })
})

test.each([
  ['the same device, with more chains', {}, undefined, 'New in “Safe”: TRX'],
  ['the same device, with fewer', {}, ['Bitcoin'], null],
  ['another wallet', { words, walletID: '0another' }, undefined, null],
  ['other keys under the known id', { words }, undefined, '“Safe” for BTC, USDT (OMNI), ETH, USDT (ERC20).'],
  ['other keys, of which one chain is chosen', { words }, ['Ethereum'], '“Safe” for ETH, USDT (ERC20).'],
])('the bind code of %s', async (_, device, chains, warning) => {
  const code = await codeOf(coldDevice(3, device), chains)
  const text = warning && expect.stringContaining(warning)
  expect(await warningOf(code)).toEqual(text && { text, isMild: warning.startsWith('New') })
})

const records = () =>
  Object.entries(StoreMgr).flatMap(([name, manager]) =>
    manager && typeof manager === 'object' && 'list' in manager ? [[name, manager.list()]] : [],
  )

test('a code that is only looked at changes nothing on the phone, whatever it holds', async () => {
  const device = coldDevice(3, { words })
  const keys = [device.keys.BTC, device.keys.ETH].map((key) => Tools.bytesToHex(secp256k1.getPublicKey(key)))
  const redeemScript = Tools.bytesToHex(BitcoinUtil.redeemScriptFromPubs(keys, 2)!)
  const club = { address: BitcoinUtil.multisigAddressFromPubs(keys, 2), redeemScript, tag: 'Club' }
  const pear = { name: 'Pear', symbol: 'PEAR', decimal: 4, contract: `0x${'be'.repeat(20)}` }
  const coins = [
    { type: 0, address: device.addresses.BTC, multi: [club] },
    { type: 1, address: device.addresses.ETH, tokens: [pear] },
  ]
  const before = records()
  expect(before.length).toBeGreaterThan(50)
  const read = await NorvikQRCoder.localizationCSWalletQRCode(
    scan(device.show('wallet', { id: device.walletID, name: 'Safe', coins })),
  )
  expect((read as WalletToBind).tokenList).toHaveLength(4)
  await warningOf(read as WalletToBind)
  expect(records()).toEqual(before)
})
