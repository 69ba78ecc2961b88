import 'fake-indexeddb/auto'
import { expect, test, vi } from 'vitest'
import { AppFileSys } from './files'

const text = async (path: string) => (await AppFileSys.read(path)).text()

test('files are found, moved and deleted without losing one', async () => {
  await AppFileSys.write('/icons/coin.png', new Blob(['old']))
  await AppFileSys.write('/tmp/new', new Blob(['new']))
  await AppFileSys.write('/icons/more/coin.svg', new Blob(['deeper']))

  expect(await AppFileSys.existsWithoutSuffix('/icons/coin')).toBe('/icons/coin.png')
  await expect(AppFileSys.existsWithoutSuffix('/icons/token')).rejects.toThrow('no cache file')
  await expect(AppFileSys.existsWithoutSuffix('/icons/')).rejects.toThrow('empty dir to check')

  expect(await AppFileSys.moveFile('/tmp/new', '/icons/coin.png', false)).toBe('/icons/coin.png')
  expect([await text('/tmp/new'), await text('/icons/coin.png')]).toEqual(['new', 'old'])
  await AppFileSys.moveFile('/tmp/new', '/icons/coin.png')
  expect(await AppFileSys.exists('/tmp/new')).toBe(false)
  expect(await text('/icons/coin.png')).toBe('new')
  await expect(AppFileSys.moveFile('/tmp/new', '/x/y')).rejects.toThrow('src file not exist')

  expect(await AppFileSys.fileMD5('/icons/coin.png')).toBe('22af645d1859cb5ca6da0c484f1f37ea')
  await AppFileSys.deleteFile('/icons/coin.png')
  await AppFileSys.deleteFile('/icons/coin.png')
  expect(await AppFileSys.exists('/icons/coin.png')).toBe(false)
})

test('the oldest files of a folder make room, and a page no longer finds their addresses', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  for (const name of ['c', 'a', 'b']) {
    await AppFileSys.write(`/pictures/${name}`, new Blob(['1234']))
    await AppFileSys.url(`/pictures/${name}`)
    vi.advanceTimersByTime(1)
  }
  vi.useRealTimers()
  await AppFileSys.write('/others/a', new Blob(['1234']))
  await AppFileSys.trim('/pictures/', 8)
  expect(await AppFileSys.list('/pictures/')).toEqual(['/pictures/a', '/pictures/b'])
  expect(['c', 'a'].map((name) => typeof AppFileSys.knownUrl(`/pictures/${name}`))).toEqual(['undefined', 'string'])
  expect(await text('/others/a')).toBe('1234')
})

test.each([
  ['/dir/a.png', '/dir/', 'a.png'],
  ['/a.png', null, null],
  ['a.png', null, null],
])('%s lies in %s and is named %s', (path, folder, name) => {
  expect(AppFileSys.dirPathFromPath(path)).toBe(folder)
  expect(AppFileSys.fileNameFromPath(path)).toBe(name)
})
