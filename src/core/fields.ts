// For reading what a server, a code or a page has sent. A value of another type than the wanted one counts as absent

/** Nothing in it is known to be what it should be. */
export type Fields = Record<string, unknown>

export const isFields = (value: unknown): value is Fields =>
  typeof value === 'object' && value !== null && !Array.isArray(value)
export const fieldsOf = (value: unknown): Fields => (isFields(value) ? value : {})
export const rowsOf = (value: unknown): Fields[] => (Array.isArray(value) ? value.filter(isFields) : [])
export const textOf = (value: unknown): string => (typeof value === 'string' ? value : '')

/** Of accounts and partners. A longer one could read like words of the app. */
export const TAG_LENGTH = 20
export const tagOf = (value: unknown): string => textOf(value).slice(0, TAG_LENGTH)
