import { expect, test, vi } from 'vitest'
import { install } from '@core/globals'
import { bindCard, openCards } from '@test/cards'
import { CARD_WORDS, issuedCard } from '@test/peers/keyCard'
import { WalletDetailInfoPage } from './WalletDetailInfoPage'

vi.mock('antd-mobile', () => ({})) // its styles need a bundler
vi.mock('../../ui/kitSetup', () => ({}))
vi.stubGlobal('window', globalThis)

test('the words of a card wallet are shown after its own card was read', async () => {
  const phone = await openCards()
  const card = issuedCard(phone.server)
  const page = new WalletDetailInfoPage({ wallet: await bindCard(phone, card) })
  const pushPage = vi.spyOn(page, 'pushPage').mockReturnValue()
  const alert = vi.fn()
  install({ Alert: alert })

  for (const wrong of [issuedCard(phone.server), { ...card, text: card.text.slice(0, -4) }]) {
    phone.reader.tap(wrong)
    await page.prepareCardWalletMnemonic()
  }
  expect(alert.mock.calls.map(([title]) => title)).toEqual(['Different card', 'The card cannot be read'])
  expect(pushPage).not.toHaveBeenCalled()

  phone.reader.tap(card)
  await page.prepareCardWalletMnemonic()
  expect(pushPage).toHaveBeenCalledExactlyOnceWith('BackupMnemonicPage', { Mnemonic: CARD_WORDS, isOnCard: true })
})
