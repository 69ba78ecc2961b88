import { build } from 'vite'

/** Builds the app once for all browser tests: as it ships, and with everything switched on. */
export default async function setup() {
  process.env.NODE_ENV = 'production' // else React's development build is bundled
  process.env.VITE_SETTINGS = JSON.stringify({ exchange: { okuTestChain: true } })
  await Promise.all([
    build({ logLevel: 'warn' }),
    build({ logLevel: 'warn', mode: 'full', build: { outDir: 'dist-full' } }),
  ])
}
