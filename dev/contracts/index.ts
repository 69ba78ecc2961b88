import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { mkdir, readdir, readFile, rename, writeFile } from 'node:fs/promises'
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import type { Abi, Hex } from 'viem'

export interface Contract {
  abi: Abi
  /** What a deployment sends; the constructor's arguments follow it. */
  creationCode: Hex
  /** What then stands at the contract's address. */
  code: Hex
}

interface Output {
  errors?: { severity: string; formattedMessage: string }[]
  contracts: Record<
    string,
    Record<string, { abi: Abi; evm: Record<'bytecode' | 'deployedBytecode', { object: string }> }>
  >
}

const require = createRequire(import.meta.url)
const folder = dirname(fileURLToPath(import.meta.url))
const packages = dirname(dirname(require.resolve('solc/package.json')))
const settings = {
  optimizer: { enabled: true },
  // The local build's entries hold what identifies some code: a comment must not change it
  metadata: { bytecodeHash: 'none' },
  outputSelection: { '*': { '*': ['abi', 'evm.bytecode.object', 'evm.deployedBytecode.object'] } },
}
let compiled: Promise<Record<string, Contract>> | undefined

/** A contract of this folder, compiled when its sources have changed. */
export async function contract(name: string): Promise<Contract> {
  const found = (await (compiled ??= compile()))[name]
  if (!found) throw new Error(`No contract is called ${name}`)
  return found
}

async function compile(): Promise<Record<string, Contract>> {
  const files = (await readdir(folder)).filter((file) => file.endsWith('.sol')).toSorted()
  const texts = await Promise.all(files.map((file) => readFile(join(folder, file), 'utf8')))
  const { version } = require('solc/package.json') as { version: string }
  const key = createHash('sha256')
    .update(JSON.stringify([version, files, texts, settings]))
    .digest('hex')
    .slice(0, 16)
  const cache = join(packages, '.cache', `contracts-${key}.json`)
  const known = await readFile(cache, 'utf8').catch(() => null)
  if (known) return JSON.parse(known)

  const solc = require('solc') as typeof import('solc')
  const request = {
    language: 'Solidity',
    sources: Object.fromEntries(files.map((file, i) => [file, { content: texts[i] }])),
    settings,
  }
  // The compiler asks for imports while it runs, so they are read at once.
  const imports = (path: string) => ({ contents: readFileSync(join(packages, path), 'utf8') })
  const output = JSON.parse(solc.compile(JSON.stringify(request), { import: imports })) as Output
  const errors = output.errors?.filter(({ severity }) => severity === 'error') ?? []
  if (errors.length > 0) throw new Error(errors.map(({ formattedMessage }) => formattedMessage).join('\n'))

  const contracts: Record<string, Contract> = {}
  for (const file of files) {
    for (const [name, { abi, evm }] of Object.entries(output.contracts[file] ?? {})) {
      contracts[name] = { abi, creationCode: `0x${evm.bytecode.object}`, code: `0x${evm.deployedBytecode.object}` }
    }
  }
  await mkdir(dirname(cache), { recursive: true })
  await writeFile(`${cache}.${process.pid}`, JSON.stringify(contracts))
  await rename(`${cache}.${process.pid}`, cache) // whole or not at all, for tests that compile side by side
  return contracts
}
