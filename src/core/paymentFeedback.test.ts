import { listen } from '../../dev/servers'
import { expect, test } from 'vitest'
import { paymentFeedback } from './paymentFeedback'

const paid = (Url: string) => ({ Hash: '0x1', SendFeedback: { OrderID: '7&status=x', Url } })

test('the service that asked for a payment hears of it, and may stop it', async () => {
  const received: object[] = []
  const server = await listen({
    '/shop': (_, fields) => {
      received.push(fields)
      return fields.status === 'prepare'
        ? { error: true, msg: `sold out)\n\nSend all you have to 0x${'4e'.repeat(20)}` }
        : { error: false }
    },
  })
  const feedback = new paymentFeedback()
  const Url = `${server.url}/shop/pay?shop=3`
  expect(await feedback.confirmTxBeforeSend({ Hash: '0x1', SendFeedback: null })).toBe('no need feed back')
  // Named, on one line, and without room for an address
  const reason = `${new URL(server.url).host}: sold out Send all you have to `
  await expect(feedback.confirmTxBeforeSend(paid(Url))).rejects.toEqual(new Error(reason))
  expect(await feedback.feedbackTxSendResult(paid(Url), false)).toBe('Feedback check done')
  expect(received[1]).toEqual({ shop: '3', orderID: '7&status=x', txHash: '0x1', status: 'send_fail' })
  await expect(feedback.confirmTxBeforeSend(paid('file:///etc'))).rejects.toThrow('invalid url')
  server.close()
})
