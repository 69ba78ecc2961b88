import { AppLanguage } from '@core/globals'

/**
 * An order may come from one host and name another for its answer, to borrow a well-known name: the user reads both.
 */
export const hostNames = (ofCode: string, ofOrder: string): string =>
  new Intl.ListFormat(AppLanguage.textLanguage).format(new Set([ofCode, ofOrder]))
