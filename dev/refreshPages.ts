import type { Plugin } from 'vite'

const load = /\bimport\((["'].+?["'])\)/g

/**
 * Shows a changed page in its place, and not the home after a new start. The React plugin does so for functions, but pages
 * are classes, and a change of their base must reach each of them: so the table of routes takes the new code.
 */
export const refreshPages: Plugin = {
  name: 'refresh-pages',
  apply: (_, { command }) => command === 'serve' && !process.env.VITEST,
  transform: {
    filter: { id: /\/src\/app\/base\/routes\.ts$/ },
    async handler(code, id) {
      const files = new Map<string, string>()
      for (const [, name] of code.matchAll(load)) {
        const file = await this.resolve(name!.slice(1, -1), id)
        if (file) files.set(name!, JSON.stringify(file.id.slice(file.id.lastIndexOf('/src/'))))
      }
      const all = `[${[...new Set(files.values())].join()}]`
      return `import * as refresh from '/@react-refresh'
const known = (file, page) => (refresh.registerExportsForReactRefresh(file, page), page)
${code.replace(load, (start, name) => `${start}.then((page) => known(${files.get(name)}, page))`)}
import.meta.hot.accept(${all}, (pages) => pages.forEach((page, i) => {
  if (page) refresh.validateRefreshBoundaryAndEnqueueUpdate('', page, known(${all}[i], page))
}))`
    },
  },
}
