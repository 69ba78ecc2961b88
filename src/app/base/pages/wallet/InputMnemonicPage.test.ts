import { beforeAll, expect, test, vi } from 'vitest'
import { filled } from '@test/filled'
import { openWorld } from '@test/world'
import { InputMnemonicPage } from './InputMnemonicPage'

vi.mock('antd-mobile', () => ({})) // its styles need a bundler
vi.mock('../../ui/kitSetup', () => ({}))
vi.stubGlobal('window', globalThis)
beforeAll(async () => void (await openWorld()))

const words = 'legal winner thank year wave sausage worth useful legal winner thank yellow'
test('a pasted note with a title says what doesn’t belong there', () => {
  const inputMnemonic = [`Wallet notes: ${words}`, ...Array<string>(11).fill('')]
  const page = filled(new InputMnemonicPage({} as never), { inputMnemonic })
  expect(page['whatIsWrong']()).toContain('notes')
  expect(page.isInputMnemonicValid()).toBe(false)
})

test.each([
  ['a date above', (list: string) => `5 May 2026\n${list}`],
  ['a password below', (list: string) => `${list}\nHappy7Tiger`],
])('a numbered list keeps its words with %s', (_, note) => {
  const page = filled(new InputMnemonicPage({} as never), {})
  const list = words.split(' ').map((word, i) => `${i + 1}. ${word}`)
  page.onInputMnemonicChanged(note(list.join('\n')), 0)
  expect(page.state.inputMnemonic.join(' ')).toBe(words)
})

test('whoever pastes eleven words reads how many there are', () => {
  const eleven = words.split(' ').slice(1)
  const inputMnemonic = [eleven.join(' '), ...Array<string>(11).fill('')]
  const page = filled(new InputMnemonicPage({} as never), { inputMnemonic })
  expect(page['whatIsWrong']()).toBe('Backup words: 11 / 12')
  filled(page, { inputMnemonic: [...eleven, ''] }) // an empty field shows it
  expect(page['whatIsWrong']()).toBeNull()
})

test('a slip in Japanese words names that one alone', () => {
  const japanese = 'あいこくしん '.repeat(11).trim().split(' ')
  const page = filled(new InputMnemonicPage({} as never), { inputMnemonic: [...japanese, 'あいこくしm'] })
  expect(page['whatIsWrong']()).toContain('あいこくしm')
  expect(page['whatIsWrong']()).not.toContain('あいこくしん')
})

test('traditional signs are the words that the wallet has shown in simplified ones', () => {
  const shown = '阅 规 伪 价 复 荡 是 在 不 了 有 和'
  const page = filled(new InputMnemonicPage({} as never), { inputMnemonic: [...'閱規偽價復蕩是在不了有和'] })
  expect(page['str']).toBe(shown)
})
