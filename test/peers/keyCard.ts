import { createCipheriv, createDecipheriv, createHash, randomBytes, scryptSync } from 'node:crypto'
import type { BrowserContext } from 'playwright-core'
import { mnemonicToAccount } from 'viem/accounts'
import { type cardServer, numberOfTag } from '../../dev/cardServer.ts'
import type { Nfc } from '../../src/platform/nfc'

export interface KeyCard {
  readonly id: string
  text: string
}

/** As it leaves the factory: with its number and no wallet. */
export function emptyCard(): KeyCard {
  const id = randomBytes(7).toString('hex')
  return { id, text: numberOfTag(id) }
}

// The card format once more, on Node's own ciphers: cards that are in people's hands must open with every later build

const hash = (label: string, text: string) => createHash('sha256').update(`key card ${label}\n${text}`).digest('hex')
const stretch = (label: string, password: string) =>
  scryptSync(password, `key card password ${label}`, 32, { N: 2 ** 15, maxmem: 2 ** 26 }).toString('hex')

function seal(text: string, key: string): string {
  const nonce = randomBytes(12)
  const cipher = createCipheriv('aes-256-gcm', Buffer.from(key, 'hex'), nonce)
  return Buffer.concat([nonce, cipher.update(text), cipher.final(), cipher.getAuthTag()]).toString('base64')
}

export const CARD_WORDS = 'letter advice cage absurd amount doctor acoustic avoid letter advice cage above'
export const CARD_PASSWORD = '481526'

/** A card with a wallet of its own, whose record the server holds. Its owner has set its password, unless it is new. */
export function issuedCard(
  server: ReturnType<typeof cardServer>,
  { coins = ['BTC', 'ETH', 'USDT(ERC20)'], isNew = false } = {},
): KeyCard {
  const { id, text: number } = emptyCard()
  const payload = JSON.stringify({ Version: 1, Key0: randomBytes(6).toString('hex'), SupportToken: coins })
  const mke = seal(payload, hash('mnemonic cipher', CARD_WORDS))
  server.records.set(hash('index', mke), {
    psk: stretch('check', CARD_PASSWORD),
    encMnemonic: seal(CARD_WORDS, stretch('cipher', CARD_PASSWORD)),
    needResetPsk: isNew ? '1' : '0',
    mh: hash('mnemonic check', CARD_WORDS),
    mke,
  })
  return { id, text: `${number}|0${hash('wallet id', mke).slice(0, 23)}|${mke}` }
}

/** What the words and the password get out of a card. `passphrase` is that of the wallet's seed (BIP 39). */
export function secretsOfCard({ text }: KeyCard, words = CARD_WORDS, password = CARD_PASSWORD) {
  const [data, payloadKey] = [Buffer.from(text.split('|')[2]!, 'base64'), hash('mnemonic cipher', words)]
  const cipher = createDecipheriv('aes-256-gcm', Buffer.from(payloadKey, 'hex'), data.subarray(0, 12))
  cipher.setAuthTag(data.subarray(-16))
  const payload = Buffer.concat([cipher.update(data.subarray(12, -16)), cipher.final()]).toString()
  const { Key0 } = JSON.parse(payload) as { Key0: string }
  return { Key0, passphrase: hash('passphrase', Key0), payloadKey, wordsKey: stretch('cipher', password) }
}

/** The first Ethereum address of a card's wallet, as another library derives it. */
export function addressOfCard(card: KeyCard, words = CARD_WORDS) {
  const { address } = mnemonicToAccount(words, { passphrase: secretsOfCard(card, words).passphrase })
  return address.toLowerCase() as typeof address
}

/** Also runs in the browser, so it uses nothing but its arguments. */
function nfcOver(look: () => Promise<KeyCard | null>, write: (text: string) => Promise<void>): Nfc {
  return {
    isSupported: async () => true,
    isEnabled: async () => true,
    openSettings() {},
    async connect(session) {
      for (;;) {
        const card = await look()
        session.throwIfAborted()
        if (card) return { id: card.id, text: card.text, write }
        await new Promise((resolve) => setTimeout(resolve, 20))
      }
    },
  }
}

/** A phone's NFC service, and the hand that holds cards to it. */
export function cardReader() {
  let queue: KeyCard[] = []
  const look = async () => (queue.length > 1 ? queue.shift() : queue[0]) ?? null
  async function write(text: string) {
    const fault = reader.writeFaults.shift()
    if (fault === 'refused' || !queue[0]) throw new Error('The tag has left')
    if (fault !== 'lost') queue[0].text = text
  }
  const reader = {
    /** One card for each read. The last one stays at the phone. */
    tap: (...cards: KeyCard[]) => void (queue = cards),
    remove: () => void (queue = []),
    /** What becomes of the next writes. A lost one is reported as done. */
    writeFaults: [] as ('refused' | 'lost')[],
    /** For `platform.nfc` in a model test. */
    nfc: nfcOver(look, write),
    /** For `openApp`. */
    async prepare(context: BrowserContext) {
      await context.exposeFunction('cardAtPhone', look)
      await context.exposeFunction('writeToCard', write)
      const service = `(${nfcOver})(() => cardAtPhone(), (text) => writeToCard(text))`
      await context.addInitScript(`globalThis.nativePlatform = { ...globalThis.nativePlatform, nfc: ${service} }`)
    },
  }
  return reader
}
export type CardReader = ReturnType<typeof cardReader>
