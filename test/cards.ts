import { IDBFactory } from 'fake-indexeddb'
import { onTestFinished, vi } from 'vitest'
import type { AppConfig } from '@app/okuwallet/appConfig'
import { install, RedEvave } from '@core/globals'
import { DUDWallet, installCards } from '@nk/blockchain/card/DUDWallet'
import type { CardListener, CardReport, WalletCardCore } from '@nk/blockchain/card/reader'
import { platform } from '@platform'
import { cardServer } from '../dev/cardServer.ts'
import { listen, type Server, type Servers } from '../dev/servers.ts'
import { CARD_PASSWORD, cardReader, type KeyCard } from './peers/keyCard'
import { openWorld } from './world'

/** The world of a model test with key cards: their server, a phone with NFC, and a user who types the password. */
export async function openCards(config?: AppConfig, beside: Servers = {}) {
  const server = cardServer()
  /** Stands before the server, for answers that are lost or false. */
  const line = vi.fn<Server>(server.handle)
  const { url, close } = await listen({ '/card': line, ...beside })
  onTestFinished(close)
  globalThis.indexedDB = new IDBFactory()
  const world = await openWorld({ url, config })
  const reader = cardReader()
  platform.nfc = reader.nfc
  const prompt = vi.fn(async () => CARD_PASSWORD)
  install({ passwordPrompt: prompt })
  await installCards()
  return { ...world, server, line, reader, prompt }
}
export type CardPhone = Awaited<ReturnType<typeof openCards>>

/** The final report of a read. */
export function finalReport(start: (listener: CardListener) => void): Promise<CardReport> {
  return new Promise((resolve) => start((report) => !report.message.startsWith('Start') && resolve(report)))
}

/** The card stays at the phone. */
export async function readWallet({ reader }: CardPhone, card: KeyCard): Promise<WalletCardCore> {
  reader.tap(card)
  const { message, data } = await finalReport((listener) => DUDWallet.startReadNFCCardWallet(null, listener))
  if (message !== 'GetCardWalletInfo') throw new Error(message)
  return data as WalletCardCore
}

/** With all its coins. */
export async function bindCard(phone: CardPhone, card: KeyCard, name = 'Card'): Promise<DUDWallet> {
  const core = await readWallet(phone, card)
  const coins = await DUDWallet.tokenListFromCardCoreData(core)
  return RedEvave.WalletMgr.importKeystoreCardWallet(name, core.WalletID, coins, core.NFCID, core.CardID)
}
