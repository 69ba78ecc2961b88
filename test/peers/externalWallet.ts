import { CryptoHDKey, ETHSignature, generateAddressFromXpub } from '@keystonehq/bc-ur-registry-eth'
import { URDecoder } from '@ngraveio/bc-ur'
import { type Hex, parseTransaction, serializeTransaction } from 'viem'

// A wallet without keys that has a phone sign for it, through the library that such wallets use

/** Looks at an animated code until it has all its parts. */
export async function watchCode(look: () => string | undefined | Promise<string | undefined>) {
  const decoder = new URDecoder()
  while (!decoder.isComplete()) {
    const part = await look()
    if (part) decoder.receivePart(part)
  }
  return decoder.resultUR()
}
type Code = Awaited<ReturnType<typeof watchCode>>

export function readAccount({ type, cbor }: Code, index = 0) {
  const key = CryptoHDKey.fromCBOR(cbor)
  const children = key.getChildren().getPath()
  return {
    type,
    name: key.getName(),
    path: `${key.getOrigin().getPath()}/${children}`,
    fingerprint: key.getOrigin().getSourceFingerprint().toString('hex'),
    address: generateAddressFromXpub(
      key.getBip32Key(),
      `M/${children.replace('*', String(index))}`,
    ).toLowerCase() as Hex,
  }
}

/** Joins the answer and the transaction that was asked for. */
export function readSignature({ type, cbor }: Code, unsigned: Hex) {
  const answer = ETHSignature.fromCBOR(cbor)
  const hex = (from: number, to?: number): Hex => `0x${answer.getSignature().subarray(from, to).toString('hex')}`
  const { r: _r, s: _s, v: _v, ...transaction } = parseTransaction(unsigned)
  const [r, s, v] = [hex(0, 32), hex(32, 64), BigInt(hex(64))]
  const signed = serializeTransaction(
    transaction,
    transaction.type === 'legacy' ? { r, s, v } : { r, s, yParity: Number(v) },
  )
  return { type, v, signed, requestId: answer.getRequestId()?.toString('hex') }
}
