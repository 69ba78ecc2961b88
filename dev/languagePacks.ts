import { fileURLToPath } from 'node:url'
import { runnerImport, type Plugin } from 'vite'

const texts = fileURLToPath(new URL('../src/app/base/texts/index.ts', import.meta.url))
const prefix = '\0virtual:texts/'

/** Makes a module of each language, `virtual:texts/ja` and so on: a phone loads the one that it speaks. */
export const languagePacks: Plugin = {
  name: 'language-packs',
  resolveId: (id) => (`\0${id}`.startsWith(prefix) ? `\0${id}` : undefined),
  async load(id) {
    if (!id.startsWith(prefix)) return
    const { module, dependencies } = await runnerImport<{ packs: Record<string, object> }>(texts)
    for (const file of [texts, ...dependencies]) this.addWatchFile(file)
    return `export default ${JSON.stringify(module.packs[id.slice(prefix.length)])}`
  },
}
