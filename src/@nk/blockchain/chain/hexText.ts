const trim = (text: string) => text.replace(/^0x/, '')
const padLeftEven = (text: string): string => (text.length % 2 ? '0' + text : text)
const sanitizeHex = (text: string): string => (trim(text) ? '0x' + padLeftEven(trim(text)) : '')
const padLeft = (value: string | number | bigint, width: number, fill = '0'): string =>
  String(value).padStart(width, fill)

/** Numbers and contract calls as hexadecimal text: members of the `…Util` of Bitcoin and of the EVM chains. */
export const hexText = {
  validateHexString: (text: string): boolean => text === '' || /^[0-9a-f]+$/i.test(trim(text)),
  padLeftEven,
  sanitizeHex,
  trimHexZero: (text: string): string => '0x' + (trim(sanitizeHex(text)).replace(/^0+/, '') || '0'),
  decimalToHex: (value: string | number | bigint): string => BigInt(value).toString(16),
  hexToDecimal: (text: string): string => BigInt(sanitizeHex(text)).toString(),
  padLeft,
  getDataObj: (to: string, prefix: string, parameters: readonly string[]) => ({
    to,
    data: prefix + parameters.map((parameter) => padLeft(parameter, 64)).join(''),
  }),
}
