/** Other apps break a text into lines, and put marks for the direction of writing beside it. */
export const withoutBlanks = (text: string): string => text.replace(/[\s\p{Cf}]/gu, '')

/** No address has blanks. Codes often hold one in capitals that servers list in small letters: `BC1Q…`. */
export const plainAddress = (text: string): string => {
  const address = withoutBlanks(text)
  return /^[A-Z]{2,9}1[02-9AC-HJ-NP-Z]{38,}$/.test(address) ? address.toLowerCase() : address
}
