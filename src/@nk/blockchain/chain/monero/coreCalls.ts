import start, { type Bridge } from '@mymonero/mymonero-monero-client'

export type CoreCall =
  | readonly ['generateKeyImage', ...Parameters<Bridge['generateKeyImage']>]
  | readonly ['prepareTx' | 'createAndSignTx', json: string]
export type CoreAnswer = { readonly text: string } | { readonly failure: string }

/** Starts an instance of the core. What it gives never rejects, so that a failure can leave a worker as a message. */
export function startCore(): (call: CoreCall) => Promise<CoreAnswer> {
  const starting = start()
  return async (call) => {
    try {
      const bridge = await starting
      if (call[0] !== 'generateKeyImage') return { text: bridge.Module[call[0]](call[1]) }
      const [, ...values] = call
      return { text: bridge.generateKeyImage(...values) }
    } catch (error) {
      // The core throws the bare address of a C++ exception
      return { failure: error instanceof Error ? error.message : `The Monero core has failed (${error})` }
    }
  }
}
