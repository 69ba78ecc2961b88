import react from '@vitejs/plugin-react'
import type { Plugin } from 'vite'
import { defineConfig } from 'vitest/config'
import { allServers } from './dev/index.ts'
import { languagePacks } from './dev/languagePacks.ts'
import { localServers } from './dev/servers.ts'

const policy = [
  "default-src 'self'",
  "script-src 'self' 'wasm-unsafe-eval'",
  "style-src 'self' 'unsafe-inline'",
  'img-src * data: blob:',
  'media-src * blob:',
  'connect-src *',
  'frame-src http: https:',
  "object-src 'none'",
  "base-uri 'none'",
].join('; ')

/** Only in the build: the development server needs an inline script of its own. */
const contentSecurityPolicy: Plugin = {
  name: 'content-security-policy',
  apply: 'build',
  transformIndexHtml: () => [
    { tag: 'meta', attrs: { 'http-equiv': 'Content-Security-Policy', content: policy }, injectTo: 'head-prepend' },
  ],
}

export default defineConfig({
  plugins: [react(), languagePacks, contentSecurityPolicy, localServers(allServers)],
  resolve: { tsconfigPaths: true },
  test: {
    testTimeout: 60_000,
    hookTimeout: 60_000,
    reporters: ['default', './test/summary.ts'],
    projects: [
      { extends: true, test: { name: 'node', include: ['src/**/*.test.{ts,tsx}', 'test/chain/**/*.test.ts'] } },
      { extends: true, test: { name: 'browser', include: ['test/e2e/**/*.test.ts'], globalSetup: './test/build.ts' } },
    ],
  },
})
