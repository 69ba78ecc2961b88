import { expect, test } from 'vitest'
import { RedEvave, StoreMgr } from '@core/globals'
import { bindCard, openCards, readWallet } from '@test/cards'
import { addressOfCard, CARD_WORDS, issuedCard, secretsOfCard } from '@test/peers/keyCard'
import { restart } from '@test/restart'
import { everyChain } from '@test/world'
import { HDWallet } from '../wallet/HDWallet'
import type { WalletAccount } from '../wallet/WalletAccount'
import { DUDWallet } from './DUDWallet'
import { CardWalletProtocol } from './tokens'

const coinsOf = (wallet: WalletAccount) => wallet.HoldingChainCoin.map(({ Name, Address }) => ({ Name, Address }))
const addressesOf = (wallet: WalletAccount) =>
  wallet.HoldingChainCoin.map((coin) => `${coin.BelongToChain} ${coin.Address}`)
const symbols =
  'BTC USDT(OMNI) ETH USDT(ERC20) RUDA ZAZA ZORG ANTS JXC JXDT BCH BCHA LTC BSV NMC XRP XMR YCoin OKU DOGE BNB(BEP2) DOT ZEC BSC ETHTest'

test('every symbol of a card becomes its coin, at the address that words and passphrase give in any wallet', async () => {
  const phone = await openCards(everyChain())
  const coins = symbols.split(' ')
  const card = issuedCard(phone.server, { coins: [...coins, 'USDT'] })
  const wallet = await bindCard(phone, card)
  expect(wallet.HoldingChainCoin.map(({ Name }) => CardWalletProtocol.tokenSymbolFromTokenName(Name!))).toEqual(coins)
  expect(wallet.HoldingChainCoinETH!.Address).toBe(addressOfCard(card))

  const sameWords = await RedEvave.WalletMgr.createHDWallet({
    Name: 'Twin',
    Mnemonic: { str: CARD_WORDS, language: 'en' },
    Password: secretsOfCard(card).passphrase,
    PasswordType: HDWallet.tPasswordType.Passphrase,
    isImported: true,
  })
  expect(addressesOf(wallet).filter((address) => !addressesOf(sameWords).includes(address))).toEqual([])
})

test('a card gives no key for chains that it or the build lacks', async () => {
  const phone = await openCards()
  const core = await readWallet(phone, issuedCard(phone.server, { coins: ['BTC', 'ETHTest', 'USDT(ERC20)'] }))
  expect(await DUDWallet.tokenListFromCardCoreData(core)).toHaveLength(2)
  for (const chain of ['Ethereum', 'Tron']) expect(await DUDWallet.mainTokenFromCardCoreData(core, chain)).toBeNull()
})

test('a bound card outlasts a restart and a backup, and keeps name and place when it is bound again', async () => {
  const phone = await openCards()
  const card = issuedCard(phone.server)
  const first = await bindCard(phone, card, 'First')
  await bindCard(phone, issuedCard(phone.server), 'Second')
  const { WalletID, CardID } = first
  const [bitcoin] = await DUDWallet.tokenListFromCardCoreData(await readWallet(phone, card))
  const fields = { WalletType: 'DUD', Name: 'First', WalletID, NFCID: card.id, CardID, TestingID: 0 }
  const coins = coinsOf(first)

  await restart()
  expect(RedEvave.walletWithID(WalletID)).toMatchObject(fields)
  expect(coinsOf(RedEvave.walletWithID(WalletID)!)).toEqual(coins)
  const backup = RedEvave.WalletMgr.exportWalletAccountsInfos()

  await RedEvave.WalletMgr.importKeystoreCardWallet('Renamed', WalletID, [bitcoin!], card.id, CardID)
  await restart()
  expect(RedEvave.WalletMgr.WalletAccounts.map(({ Name }) => Name)).toEqual(['First', 'Second'])
  expect(coinsOf(RedEvave.CurrentWallet!)).toEqual([coins[0]])

  await RedEvave.WalletMgr.deleteWalletAccount(first)
  expect(StoreMgr.DUDWalletMgr.getAllWallet()).toHaveLength(1)
  await RedEvave.WalletMgr.importWalletAccountsInfos(backup)
  await restart()
  expect(RedEvave.walletWithID(WalletID)).toMatchObject(fields)
  expect(coinsOf(RedEvave.walletWithID(WalletID)!), 'a backup has no tokens').toEqual(coins.slice(0, 2))
})

test('a card cannot take the id of a wallet of another kind', async () => {
  const { wallet } = await openCards()
  await expect(RedEvave.WalletMgr.importKeystoreCardWallet('Card', wallet.WalletID)).rejects.toThrow()
  expect(RedEvave.WalletMgr.WalletAccounts).toEqual([wallet])
})
