import type { Server } from './servers.ts'

/** Where the device seems to be. */
export const geoIp: Server = (path) =>
  path === '/location'
    ? { ip: '203.0.113.7', country_name: 'Singapore', country_code: 'SG', city: 'Singapore' }
    : undefined

/** The service that may replace the lines to Bitcoin and Ethereum: here it never has others. */
export const networkList: Server = (path) => (path === '/list' ? { UpdateTime: 1 } : undefined)
