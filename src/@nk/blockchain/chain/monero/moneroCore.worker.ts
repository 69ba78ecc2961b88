import { type CoreCall, startCore } from './coreCalls'

const run = startCore()

// oxlint-disable-next-line unicorn/require-post-message-target-origin -- a port has none
addEventListener('message', async ({ data, ports }: MessageEvent<CoreCall>) => ports[0]?.postMessage(await run(data)))
