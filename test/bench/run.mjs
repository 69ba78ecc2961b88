// `npm run bench`: Node can't read TypeScript by itself
import { runnerImport } from 'vite'

process.env.NODE_ENV = 'production' // else React's development build is bundled
const { module } = await runnerImport('./test/bench/bench.ts', { configFile: false })
process.exit((await module.bench()) ? 0 : 1)
