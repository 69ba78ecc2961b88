import { aptosServer } from '../../../dev/accountServers/aptos.ts'
import { polkadotServer } from '../../../dev/accountServers/polkadot.ts'
import { rippleServer } from '../../../dev/accountServers/ripple.ts'
import { moneroServer } from '../../../dev/moneroServer/index.ts'
import { paymentScreens, tour } from '../../tour'
import { PASSWORD } from '../../wallet'

const live = { faucet: true, blockTime: 1000 }

tour(
  'chains with accounts',
  () => ({
    servers: {
      '/xrp': rippleServer(live).handle,
      '/api/dot/v1': polkadotServer(live).handle,
      '/apt/v1': aptosServer(live).handle,
    },
  }),
  async function* (guide) {
    await guide.makeWallet()
    yield* paymentScreens(guide, 'XRP', 'rEMKGZuv1rjuFjKzsyjHsh5tnLY5KL3NUk', '25')
    yield* paymentScreens(guide, 'DOT', '12arJgzzgYbB8CpFrgD2vbR1ZUS9vAJAAQxCCRUAAws1efAb', '1.5')
    yield* paymentScreens(guide, 'APT', '0x7d89318c0cab59e1ba83ac392b747ed2e5ab7222aa8edc425e6b3b42ae8d5199', '1.5')
  },
)

tour(
  'Monero',
  () => ({ servers: { '/api/xmr/v1': moneroServer(live).handle } }),
  async function* (guide) {
    const { page, top, foot } = guide
    await guide.makeWallet()
    await guide.open('TokenHomePage_XMR', {}, 'XMR')
    await top.locator('.empty').waitFor()
    yield 'not registered'
    await top.locator('.actions .send').click()
    await foot.waitFor()
    yield 'registration'
    await top.locator('[type=date]').fill('2024-05-31')
    await foot.click()
    await page.locator('.adm-dialog input').fill(PASSWORD)
    await page.locator('.adm-dialog-button').last().click()
    await top.locator('p.sync').waitFor()
    yield 'syncing'
    await top.locator('button.sync').waitFor()
    await guide.back()
    const to = '43zxvpcj5Xv9SEkNXbMCG7LPQStHMpFCQCmkmR4u5nzjWwq5Xkv5VmGgYEsHXg4ja2FGRD5wMWbBVMijDTqmmVqm93wHGkg'
    yield* paymentScreens(guide, 'XMR', to, '1.5')
  },
)
