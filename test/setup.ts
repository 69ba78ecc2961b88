import type * as Library from '@noble/hashes/scrypt.js'
import { vi } from 'vitest'
import { loadKeyCode } from '@core/keyCode'

// Each signature stretches the wallet's password anew, which took a third of these tests' processor time
vi.mock('@noble/hashes/scrypt.js', async (importOriginal) => {
  const library = await importOriginal<typeof Library>()
  const known = new Map<string, Uint8Array>()
  const scrypt: typeof Library.scrypt = (...work) => {
    const question = JSON.stringify(work)
    const key = known.get(question) ?? library.scrypt(...work)
    known.set(question, key)
    return key.slice()
  }
  return { ...library, scrypt }
})

await loadKeyCode()
