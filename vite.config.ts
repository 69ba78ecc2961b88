import { availableParallelism } from 'node:os'
import { fileURLToPath } from 'node:url'
import react from '@vitejs/plugin-react'
import type { Plugin } from 'vite'
import { defineConfig } from 'vitest/config'
import { providerAsset } from './dev/bundle.ts'
import { allServers } from './dev/index.ts'
import { languagePacks } from './dev/languagePacks.ts'
import { contentSecurityPolicy } from './dev/policy.ts'
import { refreshPages } from './dev/refreshPages.ts'
import { localServers } from './dev/servers.ts'
import { serviceWorker } from './dev/serviceWorker.ts'
import { checkSettings } from './src/app/okuwallet/checkSettings.ts'
import Order from './test/order.ts'

/** A wrong setting stops the build, and not each user's app. */
const settingsCheck: Plugin = {
  name: 'settings-check',
  configResolved: ({ env }) => checkSettings(env.VITE_SETTINGS),
}

const firstScreen = /\/(app\/start|base\/ui\/root|(bitcoin|ethereum|tron|dovUruv)\/index)\.tsx?$/

/** Has the browser fetch the scripts and styles of the first screen at once: it would find them one after the other. */
const preload: Plugin = {
  name: 'preload',
  apply: 'build',
  transformIndexHtml: {
    order: 'post',
    handler(_, { bundle = {} }) {
      const files = new Set<string>()
      const styles = new Set<string>()
      const add = (file: string) => {
        const chunk = bundle[file]
        if (chunk?.type !== 'chunk' || files.has(file)) return
        files.add(file)
        chunk.imports.forEach(add)
        chunk.viteMetadata?.importedCss.forEach((style) => styles.add(style))
      }
      for (const [file, chunk] of Object.entries(bundle))
        if (chunk.type === 'chunk' && firstScreen.test(chunk.facadeModuleId ?? '')) add(file)
      return [
        ...Array.from(files, (file) => ({ rel: 'modulepreload', href: `/${file}` })),
        ...Array.from(styles, (file) => ({ rel: 'preload', as: 'style', crossorigin: true, href: `/${file}` })),
      ].map((attrs) => ({ tag: 'link', attrs, injectTo: 'head' })) // a page names its encoding in its first kilobyte
    },
  },
}

/** Has Chromium compile a script beside the page, and not function by function while the user waits. */
const compileAhead: Plugin = {
  name: 'compile-ahead',
  generateBundle: {
    order: 'post', // the hint counts only in the first line
    handler(_, bundle) {
      for (const chunk of Object.values(bundle))
        // Little of the core runs before the first screen
        if (chunk.type === 'chunk' && chunk.name !== 'core') chunk.code = `//# allFunctionsCalledOnLoad\n${chunk.code}`
    },
  },
}

export default defineConfig({
  plugins: [
    react(),
    refreshPages,
    settingsCheck,
    languagePacks(),
    preload,
    compileAhead,
    providerAsset,
    localServers(allServers),
    contentSecurityPolicy,
    serviceWorker(),
  ],
  resolve: {
    tsconfigPaths: true,
    alias: { assert: fileURLToPath(new URL('src/coldwallet/ur/assert.cjs', import.meta.url)) },
  },
  // Only a worker imports it. Found that late, it would reload the page in the middle of a sync
  optimizeDeps: { include: ['@mymonero/mymonero-monero-client'] },
  build: {
    // A list of scripts for each of some 200 pages would weigh on the first screen; they come from the phone's cache
    modulePreload: false,
    rolldownOptions: {
      // Monero's core names modules of Node, which it uses only there
      onLog: (level, log, print) => /externalized.*MyMoneroClient_WASM/.test(log.message) || print(level, log),
      output: {
        codeSplitting: {
          groups: [
            { name: 'globals', test: /\/src\/core\/globals\.ts$/ },
            { name: 'react', test: /\/node_modules\/(react|react-dom|scheduler)\// },
            {
              name: 'core',
              test: /\/src\/(app\/start|@nk\/blockchain\/chain\/(bitcoin|ethereum|tron|dovUruv)\/index)\.ts$/,
            },
            { name: 'screens', test: /\/src\/app\/base\/ui\/root\.tsx$/ },
          ],
        },
      },
    },
  },
  test: {
    // Most tests wait half of their time, for a browser or a node. `VITEST_MAX_WORKERS` sets another number
    maxWorkers: Math.ceil(availableParallelism() * 1.25),
    testTimeout: 60_000,
    hookTimeout: 60_000,
    reporters: ['default', './test/summary.ts'],
    silent: 'passed-only',
    sequence: { sequencer: Order },
    projects: [
      {
        extends: true,
        test: {
          name: 'node',
          setupFiles: './test/setup.ts',
          include: ['**/*.test.{ts,tsx}'],
          exclude: ['test/e2e/**', '**/node_modules/**', 'dist*/**'],
        },
      },
      {
        extends: true,
        test: {
          name: 'browser',
          include: ['test/e2e/**/*.test.ts'],
          globalSetup: './test/build.ts',
          setupFiles: './test/built.ts',
          // The app's state is in the browser. Loading the local servers anew took each file over three seconds of a processor
          isolate: false,
          // Limits are for what hangs: a busy machine may take its time
          testTimeout: 300_000,
          expect: { poll: { timeout: 60_000 } },
        },
      },
    ],
  },
})
