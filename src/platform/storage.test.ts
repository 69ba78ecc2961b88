import { IDBFactory } from 'fake-indexeddb'
import 'fake-indexeddb/auto'
import { deleteDB, openDB } from 'idb'
import { expect, test, vi } from 'vitest'
import { deviceSecret } from './deviceSecret'
import { keyValueStore } from './keyValueStore'
import { ObjectDatabase } from './objectDatabase'
import { claimStorage } from './storage'

test('what a page remembers when it comes back from the browser’s memory never reaches the disk', async () => {
  const page = new EventTarget()
  const reload = vi.fn()
  vi.stubGlobal('addEventListener', page.addEventListener.bind(page))
  vi.stubGlobal('location', { reload })
  vi.stubGlobal('navigator', {
    locks: { request: async (_name: string, _options: object, hold: () => void) => hold() },
  })
  expect(await claimStorage(async () => {})).toBe(true)
  const file = await ObjectDatabase.open('main', 1, { Wallet: { key: 'UID', adopt: (record) => record } })
  const save = (UID: string) => {
    file.write(() => file.put('Wallet', { UID }))
    void keyValueStore.save({ key: UID, data: UID })
  }
  save('before')
  await vi.waitFor(() => keyValueStore.load({ key: 'before' }))
  await file.flushed()

  page.dispatchEvent(Object.assign(new Event('pageshow'), { persisted: true }))
  expect(reload).toHaveBeenCalledOnce()
  save('after')
  await new Promise((resolve) => setTimeout(resolve, 50))
  for (const [name, table] of [
    ['main', 'Wallet'],
    ['keyValueStore', 'texts'],
  ] as const)
    expect(await (await openDB(name)).getAllKeys(table)).toEqual(['before'])
})

test('a page that the browser loads ahead asks for the stores only once the user opens it', async () => {
  vi.resetModules()
  const ahead = Object.assign(new EventTarget(), { prerendering: true })
  const request = vi.fn(async (_name: string, _options: object, hold: () => void) => hold())
  vi.stubGlobal('document', ahead)
  vi.stubGlobal('navigator', { locks: { request } })
  const claimed = (await import('./storage')).claimStorage(async () => {})
  await new Promise((resolve) => setTimeout(resolve, 10))
  expect(request).not.toHaveBeenCalled()
  ahead.dispatchEvent(new Event('prerenderingchange'))
  expect(await claimed).toBe(true)
})

const secretAfterRestart = async () => {
  vi.resetModules()
  return (await import('./deviceSecret')).deviceSecret.load()
}
test('a phone keeps its secret, also one that the browser deletes while the app is open, and no other has the same', async () => {
  const secret = await deviceSecret.load()
  await deleteDB('deviceSecret')
  expect(await deviceSecret.load()).toEqual(secret)
  expect(await secretAfterRestart()).toEqual(secret)
  await deleteDB('deviceSecret')
  expect(await secretAfterRestart()).not.toEqual(secret)
})

test('settings that the browser deletes while the app is open come back, but none that the user has removed', async () => {
  vi.resetModules()
  indexedDB = new IDBFactory()
  const { keyValueStore: store } = await import('./keyValueStore')
  await Promise.all(['kept', 'changed', 'removed'].map((key) => store.save({ key, data: 'first' })))
  await store.save({ key: 'changed', data: 'second' })
  await store.remove({ key: 'removed' })
  for (let time = 0; time < 2; time++) {
    await deleteDB('keyValueStore')
    await store.save({ key: `new${time}`, data: 'text' }) // the first access tells
  }
  vi.resetModules()
  const { keyValueStore: again } = await import('./keyValueStore')
  const left = ['kept', 'changed', 'removed', 'new0', 'new1'].map((key) => again.load({ key }).catch(() => null))
  expect(await Promise.all(left)).toEqual(['first', 'second', null, 'text', 'text'])
})
