import { beforeAll, expect, test, vi } from 'vitest'
import { filled } from '@test/filled'
import { openWorld } from '@test/world'
import { InputMnemonicPage } from './InputMnemonicPage'

vi.mock('antd-mobile', () => ({})) // its styles need a bundler
vi.mock('../../ui/kitSetup', () => ({}))
vi.stubGlobal('window', globalThis)
beforeAll(async () => void (await openWorld()))

const words = 'legal winner thank year wave sausage worth useful legal winner thank yellow'
const paste = (text: string) => {
  const page = filled(new InputMnemonicPage({} as never), {})
  page.onInputMnemonicChanged(text, 0)
  return page
}

test.each([
  ['a title', `Wallet words: ${words}`],
  ['a password', `${words} password: Correct horse 7`],
])('words are found in a pasted note that has %s, too', (_, note) => {
  expect(paste(note).state.inputMnemonic.join(' ')).toBe(words)
})

test('no part of a longer phrase is taken', () => {
  expect(paste(`${words} letter advice cage`).isInputMnemonicValid()).toBe(false)
})

test('a slip in Japanese words names that one alone', () => {
  const japanese = 'あいこくしん '.repeat(11).trim().split(' ')
  const page = paste([...japanese, 'あいこくしm'].join(' '))
  expect(page['whatIsWrong']()).toContain('あいこくしm')
  expect(page['whatIsWrong']()).not.toContain('あいこくしん')
})
