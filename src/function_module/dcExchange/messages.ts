import { utf8ToBytes } from '@noble/hashes/utils.js'
import { Tools } from '@core/tools'
import { decodeRlp } from '@nk/blockchain/chain/evm/rlp'
import { messageHashForSign } from '@nk/blockchain/wallet/messages'
import type { SignedMessage, SiteMessage } from './codec'

/** Sites check signatures over the bare hash of the text, without the prefix of EIP-191. */
export const hashOfMessage = ({ Message }: SiteMessage): string => messageHashForSign(Message, false)

/** Without that prefix, the signature of a text whose bytes spell a transaction or a permit would be theirs too. */
export function isDisguised({ Message }: SiteMessage): boolean {
  const bytes = utf8ToBytes(Message)
  // Typed transactions (EIP-2718) and signed data (EIP-191) begin with a control character
  if (bytes[0]! < 0x09 || bytes[0] === 0x19) return true
  try {
    const fields = decodeRlp(bytes)
    return Array.isArray(fields) && [6, 9].includes(fields.length) && [0, 20, 23].includes(fields[3].length)
  } catch {
    return false
  }
}

/** @param signature r, s and v in a row */
export function signedMessage(message: SiteMessage, signature: string): SignedMessage {
  const digits = Tools.removeHexHeader(signature)
  const [r, s, v] = [digits.slice(0, 64), digits.slice(64, 128), digits.slice(128)]
  return { index: message.Index, hash: `0x${hashOfMessage(message)}`, r: `0x${r}`, s: `0x${s}`, v: `0x${v}` }
}
