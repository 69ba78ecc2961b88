import { fileURLToPath } from 'node:url'
import { build, type Plugin } from 'vite'
import { PROVIDER_FILE } from '../src/app/base/pages/webPages/provider/scripts.ts'

/** A module with all that it imports, as one classic script. The path starts at the project's root. */
export async function bundle(path: string): Promise<string> {
  const entry = fileURLToPath(new URL(`../${path}`, import.meta.url))
  const built = await build({
    configFile: false,
    logLevel: 'warn',
    publicDir: false,
    build: { write: false, lib: { entry, formats: ['iife'], name: 'walletScript' } },
  })
  const [result] = [built].flat()
  if (!result || !('output' in result)) throw new Error(`${path} gave no script`)
  return result.output[0].code
}

export const providerCode = () => bundle('src/app/base/pages/webPages/provider/trust2.ts')

/** The provider runs inside DApps, so it is a file of its own, which the app reads as text. */
export const providerAsset: Plugin = {
  name: 'provider-asset',
  configureServer({ middlewares }) {
    middlewares.use(`/${PROVIDER_FILE}`, (_, response, next) =>
      providerCode().then((code) => response.setHeader('Content-Type', 'text/javascript').end(code), next),
    )
  },
  async generateBundle() {
    this.emitFile({ type: 'asset', fileName: PROVIDER_FILE, source: await providerCode() })
  },
}
