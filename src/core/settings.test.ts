import { packs } from '@app/base/texts'
import { openWorld } from '@test/world'
import { expect, test } from 'vitest'
import { APP_EVENT, addAppEventListener } from './events'
import { AppLanguage, AppSetting, install, StoreMgr } from './globals'
import { Language } from './language'
import { appSettingBase } from './settings'

const stored = async () => JSON.parse(await StoreMgr.AppAsyncStore.load({ key: 'AppUserSetting' }))

test.each([
  ['zh-CN', 'zh-Hans', '取消', 'CNY'],
  ['zh-Hans-CN', 'zh-Hans', '取消', 'CNY'],
  ['zh-TW', 'zh-Hant', '取消', 'USD'],
  ['yue-Hant-HK', 'zh-Hant', '取消', 'USD'],
  ['ja-JP', 'ja', 'キャンセル', 'JPY'],
  ['fr-FR', 'fr', 'Cancel', 'USD'],
  ['en', 'en', 'Cancel', 'USD'],
])('a phone that speaks %s', async (device, code, cancel, currency) => {
  await openWorld()
  install({ AppLanguage: new Language(packs, device) })
  expect(AppLanguage.CurrentLanguage).toBe(code)
  expect(AppLanguage.translate('common.cancel')).toBe(cancel)
  expect(AppSetting.ShowCoinValue).toBe(currency)
})

test('a chosen language is saved, announced and forgotten again', async () => {
  await openWorld()
  const announced: string[] = []
  addAppEventListener(APP_EVENT.AppLanguageChanged, (code) => announced.push(code))
  AppLanguage.addRefreshFunc({ page: 1, refreshFunc: (code) => announced.push(code) })
  AppLanguage.setLanguage('tlh')
  AppLanguage.setLanguage('ja')
  expect(announced).toEqual(['ja', 'ja'])
  expect((await stored()).Language).toBe('ja')
  AppLanguage.setLanguageFlowSystem()
  expect(await stored()).not.toHaveProperty('Language')
})

test('stored settings lie over the defaults, and what another version wrote stays', async () => {
  await openWorld()
  await StoreMgr.AppAsyncStore.save({ key: 'AppUserSetting', data: '{"ShowBalance":false,"Later":1,"Language":7}' })
  const settings = new appSettingBase()
  await settings.initSetting()
  expect(settings.setting).toMatchObject({ ShowBalance: false, QRCodeSizePerPage: 600, Language: undefined })
  settings.setAppSetting({ TxListSortType: 2 })
  expect(await stored()).toMatchObject({ ShowBalance: false, Later: 1, TxListSortType: 2 })

  await StoreMgr.AppAsyncStore.save({ key: 'AppUserSetting', data: 'damaged' })
  const fresh = new appSettingBase()
  await fresh.initSetting()
  expect(fresh.setting.ShowBalance).toBe(true)
})
