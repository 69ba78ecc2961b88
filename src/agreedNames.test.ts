import { readdirSync, readFileSync } from 'node:fs'
import { expect, test } from 'vitest'

const read = (path: string) => readFileSync(path, 'utf8')

test('operations with an agreed name are there, also while nothing calls them', () => {
  const files = readdirSync('src', { recursive: true, encoding: 'utf8' })
  const sources = files.filter((path) => /(?<!\.test)\.tsx?$/.test(path))
  const words = new Set(sources.flatMap((path) => read(`src/${path}`).match(/[\w$]+/g) ?? []))
  const names = [...read('docs/agreed-names.md').matchAll(/^- `(.+)`$/gm)].map(([, name]) => name!)
  expect(names.length).toBeGreaterThan(0)
  expect(names.filter((name) => !words.has(name))).toEqual([])
})
