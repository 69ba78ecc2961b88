import { redEvave } from '@app/redEvave'
import { AppConfig, AppSetting, install, RedEvave } from '@core/globals'
import { openWorld } from '@test/world'
import { beforeAll, expect, test } from 'vitest'
import { registered } from '../chain/registry'
import { ChainNetworkDescriptor, type NetworkSpec } from './ChainNetworkDescriptor'

class Client {
  getTransaction() {}
  sendRawTx() {}
}
const spec: NetworkSpec = {
  list: 'BTC',
  names: { Mainnet: 1, Testnet3: 3 },
  keys: ['url', 'network', 'type?'],
  sources: { NorvikBTC: { type: 'NorvikBTCNetwork', Client, needs: ['url'], same: ['network', 'type', 'url'] } },
}
class Line extends ChainNetworkDescriptor {
  static override spec = { ...spec, unchecked: true }
}
class Checked extends ChainNetworkDescriptor {
  static override spec = spec
}
class Other extends ChainNetworkDescriptor {
  static override spec: NetworkSpec = { ...spec, list: 'LTC' }
}
beforeAll(() => openWorld())

const config = { network: 'Mainnet', type: 'NorvikBTCNetwork', url: ['https://a', 'https://b'] }

test('a line comes back from its text, under the pass phrase of its class alone', () => {
  const line = new Line(config)
  const text = line.toString()!
  expect(text).not.toContain('https')
  expect(Line.networkFromDataSource(text)?.isSameNetwork(line)).toBe(true)
  expect(Line.networkFromDataSource(text)?.ApiUrl).toEqual(config.url)
  expect(Other.networkFromDataSource(text)).toBeNull()
  expect(Line.networkFromDataSource('nonsense')).toBeNull()
  expect(new Line({ ...config, url: ['https://b', 'https://a'] }).isSameNetwork(line)).toBe(false)
})

test.each([
  { ...config, network: 'Custom' },
  { ...config, type: 'another' },
  { network: 'Mainnet', type: 'NorvikBTCNetwork' },
])('an unsound line has no client and no text: %j', (unsound) => {
  const line = new Line(unsound)
  expect([line.Network, line.toString(), Line.networkFromDataJson(unsound)]).toEqual([null, null, null])
  expect(line.toJSON()).toMatchObject(unsound)
  expect(new Checked(unsound).toJSON()).toBeNull()
})

async function restart() {
  install({ RedEvave: new redEvave() })
  await RedEvave.Blockchain.initDelay()
  return RedEvave.Blockchain
}

test("a user's lines outlive an update of the app, the chosen ones don't", async () => {
  const bitcoin = registered.get('Bitcoin')!
  registered.set('Bitcoin', { ...bitcoin, networks: { BtcNetwork: Line } })
  const own = { ...config, url: 'https://own' }
  const first = await restart()
  first.NetworkMgr.addCustomLine('BtcNetwork', own)
  await first.NetworkMgr.select('BtcNetwork', new Line(own))
  expect(first.BtcNetwork?.ApiUrl).toBe('https://own')

  const former = AppConfig.NetworkConfig
  AppConfig.NetworkConfig = { ...former, ETH: [{ ...former.ETH![0]!, apiUrl: ['https://next'] }] }
  const again = await restart()
  AppConfig.NetworkConfig = former
  expect([again.BtcNetwork?.ApiUrl, again.EthNetwork?.ApiUrl]).toEqual(['https://own', ['https://next']])
  AppSetting.setting.LastRunAppVersion = 'older than ' + AppConfig.AppVersion
  const updated = await restart()
  expect(updated.BtcNetwork?.ApiUrl).toEqual(AppConfig.NetworkConfig.BTC?.[0]?.url)
  expect(updated.NetworkMgr.customLines('BtcNetwork').map(({ ApiUrl }) => ApiUrl)).toEqual(['https://own'])
})
