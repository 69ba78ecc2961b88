/** Other apps break a text into lines, and put marks for the direction of writing beside it. */
export const withoutBlanks = (text: string): string => text.replace(/[\s\p{Cf}]/gu, '')

/** What other wallets' codes say of their address: `ethereum:0x…@1`, and for a token's receiver `?address=0x…`. */
export function addressInLink(text: string): string {
  const [, path, query] = /^[a-z]+:(?:pay-)?([^@/?]*)[^?]*\??(.*)$/i.exec(text) ?? []
  return new URLSearchParams(query).get('address') ?? path ?? ''
}

/** No address has blanks. Codes often hold one in capitals that servers list in small letters: `BC1Q…`. */
export const plainAddress = (text: string): string => {
  const address = withoutBlanks(text)
  return /^[A-Z]{2,9}1[02-9AC-HJ-NP-Z]{38,}$/.test(address) ? address.toLowerCase() : address
}
