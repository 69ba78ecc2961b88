import { expect, test, vi } from 'vitest'
import { AppSetting, install } from '@core/globals'
import { platform } from '@platform'
import { PermissionMgr } from '@coldwallet/PermissionMgr'
import { willingUser } from '@test/peers/nativeShell'
import { openWorld } from '@test/world'
import type { Permissions } from '../../../../platform/permissions'
import { prepareForBle } from './bleSteps'

await openWorld()

interface Case {
  iOS?: true
  lacks: string[]
  /** The user presses the first button of each dialog, not the last. */
  refuses?: true
  system?: Partial<Permissions>
}
const location = ['coarseLocation', 'fineLocation']
const [ALLOW, TURN_ON] = ['Use Bluetooth?', 'Turn on Bluetooth']
const [ALLOW_LOCATION, LOCATION_ON] = ['Allow the location?', 'Turn on the location']
const answers = (status: 'denied' | 'blocked') => ({ request: async (...all: unknown[]) => all.map(() => status) })
const noLocation: Partial<Permissions> = {
  request: async (...all) => all.map((each) => (all.length > 2 && location.includes(each) ? 'denied' : 'granted')),
}

test.each<[Case, dialogs: string[], outcome: string, staysOn: boolean]>([
  [{ lacks: [] }, [], 'ready', true],
  [
    { lacks: ['bluetooth', 'bluetooth switch', ...location, 'location switch'], system: noLocation },
    [ALLOW, TURN_ON, ALLOW_LOCATION, LOCATION_ON],
    'ready',
    true,
  ],
  [{ iOS: true, lacks: [...location, 'location switch'] }, [], 'ready', true],
  [{ lacks: ['bluetooth'], refuses: true }, [ALLOW], 'refused', false],
  [{ lacks: location, refuses: true }, [ALLOW_LOCATION], 'refused', false],
  [{ lacks: ['bluetooth'], system: answers('denied') }, [ALLOW], 'refused', true],
  [{ lacks: location, system: answers('blocked') }, [ALLOW_LOCATION], 'inSettings', true],
  [{ iOS: true, lacks: ['bluetooth'], system: answers('blocked') }, [ALLOW], 'inSettings', true],
  [{ iOS: true, lacks: ['bluetooth switch'] }, [TURN_ON], 'inSettings', true],
  [{ lacks: ['bluetooth switch'], system: { switchOn: async () => {} } }, [TURN_ON], 'refused', false],
  [{ lacks: ['location switch'], system: { switchOn: async () => {} } }, [LOCATION_ON], 'refused', false],
  [{ lacks: ['bluetooth switch'], system: { switchOn: () => Promise.reject('busy') } }, [TURN_ON], 'refused', true],
  [{ lacks: [], system: { check: () => Promise.reject('broken') } }, [], 'refused', true],
])('%j: %j', async ({ iOS = false, lacks, refuses, system }, dialogs, outcome, staysOn) => {
  const shown: string[] = []
  const openSettings = vi.fn(async () => {})
  platform.permissions = { ...Object.assign(willingUser(), { lacks }).permissions, openSettings, ...system }
  AppSetting.setting.UseBleForQRCodeScan = true
  install({
    iOS,
    Android: !iOS,
    Alert(title, _, buttons) {
      shown.push(title)
      buttons!.at(refuses ? 0 : -1)!.onPress!()
    },
  })
  expect(await prepareForBle(new PermissionMgr(), () => true)).toBe(outcome)
  expect([shown, AppSetting.setting.UseBleForQRCodeScan]).toEqual([dialogs, staysOn])
  expect(openSettings).toHaveBeenCalledTimes(outcome === 'inSettings' ? 1 : 0)
})
