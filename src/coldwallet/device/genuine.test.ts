import { afterAll, expect, test, vi } from 'vitest'
import { openWorld } from '@test/world'
import { challengeOf, deviceService, responseTo } from '../../../dev/deviceService.ts'
import { listen, type Server } from '../../../dev/servers.ts'
import { CSWalletGVManager } from './genuine'

const line = vi.fn<Server>(deviceService().handle)
const { url, close } = await listen({ '/device-service': line })
afterAll(close)
await openWorld({ url })
const check = (VerifyCode: string) => new CSWalletGVManager().genWalletVerifyResponse({ VerifyCode })

test('the challenge of a genuine device gets the answer that the device expects', async () => {
  const challenge = challengeOf('SN "42" & more')
  expect(await check(challenge)).toEqual({ error: false, message: 'get verify response', data: responseTo(challenge) })
  expect(line.mock.lastCall![2]['content-type']).toBe('application/json')
})

test('any other code than 200 means that it is not genuine', async () => {
  const notGenuine = { error: true, message: 'verify fail', data: null }
  expect(await check('SN-42.0000')).toEqual(notGenuine)
  line.mockReturnValueOnce({ code: 500, data: 'something' })
  expect(await check(challengeOf('SN-42'))).toEqual(notGenuine)
})

test.each([
  ['a server that is down', () => new Response(null, { status: 503 })],
  ['a page in place of the answer', () => new Response('<html>')],
  ['an answer without a code', () => ({ login: 'required' })],
])('%s gives no verdict', async (_, answer) => {
  line.mockImplementationOnce(answer)
  await expect(check(challengeOf('SN-42'))).rejects.toThrow()
})
