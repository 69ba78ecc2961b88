import { furtherLines, linesOf, serverTable, type NetworkConfig } from '@app/okuwallet/networkConfig'
import type { Settings } from '@app/okuwallet/settings'

/** The build's server table, with a line to the local server for every chain of `furtherLines`. */
export function fullServerTable(settings: Settings, page = globalThis.location?.origin ?? ''): NetworkConfig {
  return { ...linesOf(furtherLines, settings.hosts, page), ...serverTable(settings, page) }
}
