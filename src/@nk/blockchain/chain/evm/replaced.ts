import type { EvmLine } from './source'
import { NorvikDAduriUtil } from './util'

/** Milliseconds: chains with such accounts make blocks within seconds. */
const FRESH = 120_000

/** Whether a server knows nothing of the last minutes. Not so where it doesn't say. */
export async function standsStill({ Network }: EvmLine): Promise<boolean> {
  const asked = NorvikDAduriUtil.callRpcMethod<object | null>(Network!, 'eth_getBlockByNumber', ['latest', false])
  const timestamp: unknown = Reflect.get(Object(await asked.catch(() => null)), 'timestamp')
  return Date.now() - Number(timestamp) * 1000 > FRESH
}
