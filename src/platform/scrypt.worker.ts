import { scrypt } from '@noble/hashes/scrypt.js'

addEventListener('message', ({ data }: MessageEvent<Parameters<typeof scrypt>>) => {
  postMessage('started')
  postMessage(scrypt(...data))
})
