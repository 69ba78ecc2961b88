/** No address has any. Other apps break it into lines, and put marks for the direction of writing beside it. */
export const withoutBlanks = (text: string): string => text.replace(/[\s\p{Cf}]/gu, '')
