import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { openWorld } from '@test/world'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { AppFileSys } from './files'
import { install } from './globals'
import { metaFileSystem } from './metaFileSystem'
import { HttpDownloader } from './transfer'

const picture = 'a whole picture'
let server: Server
let url: string
let cutOff = true
let asked = 0
beforeAll(async () => {
  await openWorld()
  install({ HDownloader: new HttpDownloader() })
  server = createServer((request, response) => {
    asked += 1
    if (request.url === '/missing') return response.writeHead(404).end()
    if (request.url?.startsWith('/endless')) {
      const more = setInterval(() => response.write(new Uint8Array(1_000_000)), 5)
      return response.on('close', () => clearInterval(more))
    }
    response.writeHead(200, { 'Content-Type': 'image/png', 'Content-Length': picture.length })
    if (!cutOff) return response.end(picture)
    response.write(picture.slice(0, 5), () => request.socket.destroy())
  })
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done))
  url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
})
afterAll(() => server.close())

const download = (path: string, downloader = new HttpDownloader()) =>
  new Promise<string>((onDownloadDone, reject) =>
    downloader.pushRequest({ fromUrl: url + path, onDownloadDone, onDownloadFail: (text) => reject(new Error(text)) }),
  )

test('a download cut off half-way is fetched anew, a whole one only once', async () => {
  cutOff = true
  await expect(download('/logo.png')).rejects.toThrow()
  cutOff = false
  const path = await download('/logo.png')
  expect(path).toMatch(/^\/dl_cache\/[0-9a-f]{64}\.png$/)
  expect(await (await AppFileSys.read(path)).text()).toBe(picture)
  asked = 0
  expect(await download('/logo.png')).toBe(path)
  expect(asked).toBe(0)
})

test('a file without suffix gets that of its type, a missing one a reason', async () => {
  expect(await download('/avatar')).toMatch(/^\/dl_cache\/[0-9a-f]{64}\.png$/)
  await expect(download('/missing')).rejects.toThrow('Status code: 404')
})

test('a picture of an NFT stays only when it is the right one', async () => {
  const files = new metaFileSystem()
  const fetchPicture = (md5: string | null) =>
    new Promise((callback) => files.downloadNftImage(`${url}/nft.png`, md5, true, callback))
  expect(await fetchPicture('0'.repeat(32))).toEqual({ error: true, message: 'download file check md5 fail.' })
  await expect(files.isNftImageCacheExists(`${url}/nft.png`)).rejects.toThrow('no cache file')
  const { data } = (await fetchPicture(null)) as { data: string }
  expect(await files.isNftImageCacheExists(`${url}/nft.png`)).toBe(data)
})

test('a picture without end is given up, and asked for no more', async () => {
  const files = new metaFileSystem()
  const endless = `${url}/endless.png`
  asked = 0
  const reply = await new Promise((callback) => files.downloadNftImage(endless, null, false, callback))
  expect(reply).toEqual({ error: true, message: 'more than 10000000 bytes' })
  files.downloadNftImage(endless)
  await download('/logo.png') // comes after all that waits
  expect(asked).toBe(1)
  await expect(files.isNftImageCacheExists(endless)).rejects.toThrow('no cache file')
})
