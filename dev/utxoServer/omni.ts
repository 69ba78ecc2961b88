import { hex } from '@scure/base'
import { Script } from '@scure/btc-signer'
import type { Entry } from './ledger.ts'

/** The null-data output that moves tokens: "omni", version and type 0, property id, amount. */
export const omniPayload = (propertyId: number, amount: bigint): string =>
  '6f6d6e6900000000' + propertyId.toString(16).padStart(8, '0') + amount.toString(16).padStart(16, '0')
export const dataScript = (data: string): Uint8Array => Script.encode(['RETURN', hex.decode(data)])

/** The token transfer in a transaction, if it holds one. */
export function omniTransfer({ inputs, outputs }: Entry, addressOf: (script: string) => string) {
  const payload = outputs.map(({ script }) => /^6a146f6d6e6900000000(.{8})(.{16})$/.exec(script)).find(Boolean)
  if (!payload) return null
  const from = addressOf(inputs[0]!.script)
  const receivers = outputs.map(({ script }) => addressOf(script)).filter(Boolean)
  // The last output that is no change to the sender names the receiver.
  const to = receivers.findLast((address) => address !== from) ?? from
  return { from, to, propertyId: parseInt(payload[1]!, 16), amount: BigInt(`0x${payload[2]}`) }
}

/** The tokens of each address after all confirmed transfers, and the transfers that moved nothing: their sender had too little. */
export function omniLedger(
  entries: Iterable<Entry>,
  issued: ReadonlySet<string>,
  addressOf: (script: string) => string,
  property: number,
) {
  const balances = new Map<string, bigint>()
  const failed = new Set<string>()
  for (const entry of entries) {
    const transfer = entry.height ? omniTransfer(entry, addressOf) : null
    if (transfer?.propertyId !== property) continue
    const { from, to, amount } = transfer
    const held = balances.get(from) ?? 0n
    if (!issued.has(entry.hash)) {
      if (held < amount) {
        failed.add(entry.hash)
        continue
      }
      balances.set(from, held - amount)
    }
    balances.set(to, (balances.get(to) ?? 0n) + amount)
  }
  return { balances, failed }
}
