import { expect, test } from 'vitest'
import { openApp } from '../app'

test('texts that any kind of page translator has replaced can be changed, preceded and taken away', async () => {
  const { page } = await openApp()
  await page.getByText('More', { exact: true }).click()
  await page.getByText('Language').click()
  await page.getByRole('heading', { name: 'Language' }).waitFor()
  const seen = await page.evaluate(async () => {
    const ways = [true, false].flatMap((isElement) => {
      const create = (text: string) =>
        isElement ? Object.assign(document.createElement('font'), { textContent: text }) : new Text(text)
      return [
        (text: Text, word: string) => text.replaceWith(create(word)),
        (text: Text, word: string) => {
          const wrap = document.createElement('font')
          text.replaceWith(wrap)
          wrap.append(text)
          text.data = word
        },
        (text: Text, word: string) => {
          text.before(create(word))
          text.remove()
        },
        (text: Text, word: string) => {
          text.after(create(word))
          text.remove()
        },
        (text: Text, word: string) => {
          const { parentNode, nextSibling } = text
          text.remove()
          parentNode?.insertBefore(create(word), nextSibling)
        },
      ]
    })
    const results: string[] = []
    for (const translate of ways) {
      const line = document.createElement('p')
      const [one, two, three] = [new Text('1'), new Text('2'), new Text('3')]
      line.append(one, two, document.createElement('b'), three)
      document.body.append(line)
      await new Promise(requestAnimationFrame)
      for (const text of [one, two, three]) translate(text, `<${text.data}>`)
      await new Promise(requestAnimationFrame)
      const find = (word: string) => document.evaluate(`.//text()[.="${word}"]`, line).iterateNext() as Text
      const steps = [
        () => (two.nodeValue = 'II'),
        () => translate(two, '<2>'), // the answer for its former words
        () => translate(find('II'), '<II>'),
        () => {
          // Into another language
          const former = find('<II>')
          const latter = Object.assign(document.createElement('font'), { textContent: '[II]' })
          ;(former.parentElement!.closest('font') ?? former).replaceWith(latter)
        },
        () => (two.nodeValue = 'ii'),
        () => line.insertBefore(new Text('+'), three),
        () => line.removeChild(one),
        () => {
          three.nodeValue = '4'
          translate(find('4'), '<4>') // at once
          three.nodeValue = 'III'
        },
        () => line.removeChild(two),
      ]
      const texts = [line.textContent]
      for (const step of steps) {
        step()
        await new Promise(requestAnimationFrame)
        texts.push(line.textContent)
      }
      results.push(texts.join(' '))
      line.remove()
    }
    return results
  })
  expect(seen).toEqual(
    Array(10).fill('<1><2><3> <1>II<3> <1>II<3> <1><II><3> <1>[II]<3> <1>ii<3> <1>ii+<3> ii+<3> ii+III +III'),
  )
})
