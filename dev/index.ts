import type { Servers } from './servers.ts'

/** Everything that the app talks to, for `npm start` and `npm run preview`. */
export const allServers: Servers = {}
