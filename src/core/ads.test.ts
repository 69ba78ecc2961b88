import { listen } from '../../dev/servers'
import { openWorld } from '@test/world'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { ADManager, WheelADManager, WheelAdvertisement } from './ads'
import { AppFileSys } from './files'
import { AppConfig, StoreMgr } from './globals'
import { DAY } from './spans'
import { Tools } from './tools'

const picture = 'a picture'
const tomorrow = Date.now() + DAY
let reply: object = {}
let server: Awaited<ReturnType<typeof listen>>
beforeAll(async () => {
  await openWorld()
  server = await listen({ '/ads': (path) => (path === '/img' ? new Response(picture) : reply) })
  AppConfig.SplashAdUrl = `${server.url}/ads/splash`
})
afterAll(() => server.close())

/** What a source answers. */
function answerWith(
  source: { id: string; endDate: number; img?: string; imgMD5?: string },
  seal: typeof AppConfig.Settings.ads.wheel,
) {
  const ad = Tools.AESEncrypt(JSON.stringify(source), Tools.keyOf(seal.password))
  return { id: source.id, endDate: source.endDate, ad, sign: Tools.toHash(seal.prefix + ad + seal.suffix) }
}

test('an advertisement is shown only when it is whole, signed and in time', async () => {
  const seal = AppConfig.Settings.ads.splash
  const source = {
    id: '../../7',
    type: 'ADType_DeFi',
    endDate: tomorrow,
    img: `${server.url}/ads/img`,
    imgMD5: Tools.MD5(picture),
  }
  const manager = new ADManager()
  const shown = async (answer: object) => {
    reply = answer
    await manager.syncRemoteSplashAdData()
    return manager.SplashScreenAd?.ID
  }
  expect(await shown(answerWith({ ...source, imgMD5: Tools.MD5('another') }, seal))).toBeUndefined()
  expect(await shown({ ...answerWith(source, seal), sign: 'forged' })).toBeUndefined()
  expect(await shown({ ...answerWith(source, seal), endDate: 1 })).toBeUndefined()
  expect(await shown(answerWith(source, seal))).toBe(source.id)
  expect(await AppFileSys.list('/adDir/splash')).toEqual(['/adDir/splash/ADImage_..-..-7.png'])
  expect((await new ADManager().loadSplashAdDataFromStore()).ShowImage).toMatch(/^blob:/)
  expect(await shown({ id: 'clean' })).toBeUndefined()
  expect(await AppFileSys.list('/adDir/splash')).toEqual([])
})

test('a banner is kept until it expires, and then leaves nothing behind', async () => {
  const { splash, wheel } = AppConfig.Settings.ads
  const source = { id: '3', endDate: tomorrow, imgZip: 'https://ads.example/3.zip' }
  expect(WheelAdvertisement.decodeAdSource(answerWith(source, splash))).toBeNull()
  const decoded = WheelAdvertisement.decodeAdSource(answerWith(source, wheel))!
  const folder = '/adDir/defiWheel/WheelAd_3'
  for (const name of ['1.png', '2.png', 'note.txt']) await AppFileSys.write(`${folder}/${name}`, new Blob([name]))

  const manager = new WheelADManager('defi')
  await manager.saveWheelAdDataToLocalStore(new WheelAdvertisement(decoded))
  expect((await manager.loadWheelAdDataFromStore()).Images).toHaveLength(2)

  await manager.saveWheelAdDataToLocalStore(new WheelAdvertisement({ ...decoded, EndDate: 1 }))
  await expect(manager.loadWheelAdDataFromStore()).rejects.toThrow('time out')
  expect([manager.WheelAd, await AppFileSys.list(folder)]).toEqual([null, []])
  await expect(StoreMgr.AppAsyncStore.load({ key: 'defiWheelADData' })).rejects.toBeDefined()
})
