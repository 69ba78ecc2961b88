import { spawn } from 'node:child_process'
import { once } from 'node:events'
import type { TestProject } from 'vitest/node'
import { endTogether } from '../dev/endTogether.ts'
import { listen } from '../dev/servers.ts'

declare module 'vitest' {
  interface ProvidedContext {
    /** Answers once the app is built. */
    built: string
  }
}

/** Builds the app into a folder, as a deployment with these settings does. */
export async function build(folder: string, settings: object, ...options: string[]): Promise<void> {
  const command = ['node_modules/vite/bin/vite.js', 'build', '--logLevel=warn', `--outDir=${folder}`, ...options]
  const program = spawn(process.execPath, command, {
    stdio: 'inherit',
    env: {
      ...process.env,
      NODE_ENV: 'production', // else React's development build is bundled
      VITE_SETTINGS: JSON.stringify(settings),
    },
  })
  endTogether(program)
  const [code] = await once(program, 'exit')
  if (code !== 0) throw new Error(`The build ended with code ${code}`)
}

/** As the app ships, and with everything switched on. */
export async function buildBoth(): Promise<void> {
  const settings = { exchange: { okuTestChain: true } }
  // What is to be deployed stays in `dist`, with its own settings
  await Promise.all([build('dist-test', settings), build('dist-full', settings, '--mode=full')])
}

/** Builds the app once for all browser tests. These wait for it in `built.ts`, while others run. */
export default async function setup(project: TestProject) {
  const building = buildBoth()
  building.catch(() => {}) // each browser test fails with it
  const { url, close } = await listen({ '/built': () => building.then(() => true) })
  project.provide('built', `${url}/built`)
  return close
}
