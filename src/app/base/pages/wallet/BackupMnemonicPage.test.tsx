import { entropyToMnemonic } from '@scure/bip39'
import { wordlist } from '@scure/bip39/wordlists/english.js'
import { renderToStaticMarkup } from 'react-dom/server'
import { beforeAll, expect, test, vi } from 'vitest'
import { openWorld } from '@test/world'
import { MnemonicCards } from './BackupMnemonicPage'

vi.mock('antd-mobile', () => ({})) // its styles need a bundler
beforeAll(async () => void (await openWorld()))

test.each([12, 15, 18, 21, 24])('the backup of %i words lists them all, in their order', (count) => {
  const Mnemonic = entropyToMnemonic(
    Uint8Array.from({ length: (count / 3) * 4 }, (_, i) => i * 37),
    wordlist,
  )
  const cells = renderToStaticMarkup(<MnemonicCards Mnemonic={Mnemonic} />).matchAll(/<li>(\w*)<\/li>/g)
  expect([...cells].map(([, word]) => word).join(' ')).toBe(Mnemonic)
})

test.each([
  ['直', 'zh-Hans'],
  ['ぎじゅつしゃ'.normalize('NFKD'), 'ja'],
  ['legal', 'en'],
])('%s is drawn and read as %s on every page', (word, lang) => {
  const Mnemonic = Array(12).fill(word).join(' ')
  expect(renderToStaticMarkup(<MnemonicCards Mnemonic={Mnemonic} />)).toContain(`lang="${lang}"`)
})
