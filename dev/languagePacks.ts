import { fileURLToPath } from 'node:url'
import { runnerImport, type Plugin, type Rolldown } from 'vite'

const source = (path: string) => fileURLToPath(new URL(`../src/${path}`, import.meta.url))
const texts = source('app/base/texts/index.ts')
/** They run once the whole pack is there: what has been scanned is dealt with after the scanner's page. */
const later = [
  'app/base/routes.ts',
  'app/laterServices.ts',
  'app/base/pages/home/qrDispatch.ts',
  'app/base/pages/home/scannedAddress.tsx',
].map(source)
const prefix = '\0virtual:texts/'

const readTexts = () => runnerImport<{ packs: Record<string, Record<string, string>> }>(texts)

/** The code of all that can run before a page is opened: whatever is imported, also later, but not with a page. */
async function codeBeforePages(build: Rolldown.PluginContext): Promise<string> {
  const seen = new Set(later)
  async function read(id: string): Promise<string> {
    if (seen.has(id) || !/\.tsx?$/.test(id) || id.includes('/node_modules/')) return ''
    seen.add(id)
    const { code, importedIds, dynamicallyImportedIds } = await build.load({ id, resolveDependencies: true })
    return [code, ...(await Promise.all([...importedIds, ...dynamicallyImportedIds].map(read)))].join('\n')
  }
  return read(source('main.tsx'))
}

/** Groups of texts, and coins: who names one alone means the coin. */
const coins = ['MultiSigBTC', 'MultiKeyTRX']

/** The texts that the code may ask for. A key may be put together, so its beginning counts: "group" or "group.na". */
function textsNamedIn(code: string, pack: Record<string, string>): Record<string, string> {
  const literals = Array.from(code.matchAll(/(?<=['"`])(\w+)(?:(\.\w*)|(?=['"`]))/g))
  const named = literals.filter(([, group, name]) => name || !coins.includes(group!))
  const beginnings = [...new Set(named.map(([, group, name]) => group + (name ?? '.')))]
  const isNamed = (key: string) => beginnings.some((beginning) => `${key}.`.startsWith(beginning))
  return Object.fromEntries(Object.entries(pack).filter(([key]) => isNamed(key)))
}

/**
 * Makes two modules of each language: `virtual:texts/whole-ja`, which every page waits for, and the part of it that
 * the app starts with, `virtual:texts/first-ja`. A phone loads the language that it speaks.
 */
export function languagePacks(): Plugin {
  let built: Promise<[Awaited<ReturnType<typeof readTexts>>, code: string]> | undefined
  return {
    name: 'language-packs',
    buildStart: () => (built = undefined),
    resolveId: (id) => (`\0${id}`.startsWith(prefix) ? `\0${id}` : undefined),
    async load(id) {
      if (!id.startsWith(prefix)) return
      const [size, language = ''] = id.slice(prefix.length).split('-')
      const [{ module, dependencies }, code] =
        this.environment.mode === 'build'
          ? await (built ??= Promise.all([readTexts(), codeBeforePages(this)]))
          : [await readTexts()]
      for (const file of [texts, ...dependencies]) this.addWatchFile(file)
      const pack = module.packs[language]!
      return `export default ${JSON.stringify(code && size === 'first' ? textsNamedIn(code, pack) : pack)}`
    },
  }
}
