import { createHash } from 'node:crypto'
import { dataServer, pageOf } from './dataServer.ts'
import { type Entry, Ledger, type Options } from './ledger.ts'

const DOT = 10n ** 10n
const FEE = 152_000_000n
const blockHash = (height: number) => `0x${createHash('sha256').update(`block ${height}`).digest('hex')}` as const

export const genesisHashes = {
  relay: '0x91b171bb158e2d3848fa23a9f1c25182fb8e20313b2c1eb49219da7a70ce90c3',
  assetHub: '0x68d56f15f85d3136970ec16946040bc1752654e906147f7e43e9d539d7c3de2f',
} as const
type PolkadotChain = keyof typeof genesisHashes

const metadataOf = {
  relay: () => import('@polkadot/types-support/metadata/v15/polkadot-hex'),
  assetHub: () => import('@polkadot/types-support/metadata/v15/asset-hub-polkadot-hex'),
}

/** The chain's own libraries, with the metadata of the real runtime. */
async function loadRuntime(chain: PolkadotChain) {
  const [{ Metadata, TypeRegistry }, { default: wrapped }, crypto] = await Promise.all([
    import('@polkadot/types'),
    metadataOf[chain](),
    import('@polkadot/util-crypto'),
  ])
  await crypto.cryptoWaitReady()
  // As a node's RPC gives it: from the magic word "meta" on
  const metadataRpc = `0x${wrapped.slice(wrapped.indexOf('6d657461'))}` as const
  const registry = new TypeRegistry()
  const metadata = new Metadata(registry, metadataRpc)
  registry.setMetadata(metadata, undefined, undefined, true)
  function constant(pallet: string, constantName: string) {
    const { constants } = metadata.asLatest.pallets.find(({ name }) => name.eq(pallet))!
    const { type, value } = constants.find(({ name }) => name.eq(constantName))!
    return registry.createType(registry.createLookupType(type), value.toU8a(true))
  }
  const version = constant('System', 'Version').toJSON()
  const { specVersion, transactionVersion } = version as { specVersion: number; transactionVersion: number }
  const deposit = String(constant('Balances', 'ExistentialDeposit'))
  return { registry, crypto, metadataRpc, deposit, versions: { specVersion, transactionVersion } }
}

const runtimes: Partial<Record<PolkadotChain, ReturnType<typeof loadRuntime>>> = {}
export const runtimeOf = (chain: PolkadotChain) => (runtimes[chain] ??= loadRuntime(chain))

const rowOf = ({ hash, from, to, amount, fee, sequence, block, time, hasFailed }: Entry<object>) => ({
  txId: hash,
  txstatus: hasFailed ? 0 : 1,
  time: Math.floor(time / 1000),
  blockNumber: block,
  fee: String(fee),
  nonce: sequence,
  fromAddress: from,
  pallet: 'balances',
  txvalue: String(amount),
  toAddrssList: [{ toAddress: to, txvalue: String(amount) }],
})

/** Polkadot's data server over a ledger in memory. With a faucet each new address finds 100 DOT. */
export function polkadotServer({ chain = 'assetHub', ...options }: Options & { chain?: PolkadotChain } = {}) {
  const genesisHash = genesisHashes[chain]
  const treasury = '13UVJyLnbVp9RBZYFwFGyDvVd1y27Tt8tkntv6Q7JVPhFsTB'
  const ledger = new Ledger({ ...options, treasury, gift: 100n * DOT, hashOf: (hex) => `0x${hex}` })
  const runtime = () => runtimeOf(chain)

  async function submit(hex: string): Promise<string> {
    const { registry, crypto, versions } = await runtime()
    const extrinsic = registry.createType('Extrinsic', hex)
    const { method, era, nonce, tip, signer, signature } = extrinsic
    if (`${method.section}.${method.method}` !== 'balances.transferKeepAlive') throw new Error('Unknown call')
    const from = crypto.encodeAddress(signer.toString(), 0)

    const context = { blockHash: blockHash(era.asMortalEra.birth(ledger.height)), genesisHash }
    const fields = { method: method.toHex(), era, nonce, tip, mode: 0, ...context, ...versions }
    const payload = registry.createType('ExtrinsicPayload', fields, { version: 4 }).toU8a({ method: true })
    const signed = payload.length > 256 ? crypto.blake2AsU8a(payload) : payload
    if (!crypto.sr25519Verify(signed, signature.toU8a(true), crypto.decodeAddress(from)))
      throw new Error('1010: Invalid Transaction: Transaction has a bad signature')
    const sequence = nonce.toNumber()
    if (sequence !== ledger.sequence(from, true)) throw new Error('1010: Invalid Transaction: Transaction is outdated')
    if (ledger.balance(from) < FEE) throw new Error('1010: Invalid Transaction: Inability to pay some fees')

    const [to, amount] = method.args.map(String) as [string, string]
    const hash = extrinsic.hash.toHex()
    const fee = FEE + tip.toBigInt()
    ledger.accept({ hash, from, to: crypto.encodeAddress(to, 0), amount: BigInt(amount), fee, sequence })
    return hash
  }

  const handle = dataServer(
    {
      '/latestblocknum': () => ledger.height,
      '/balance': ({ address = '' }) => (ledger.welcome(address), String(ledger.balance(address))),
      '/nonce': ({ address = '' }) => ledger.sequence(address, true),
      '/txlist': (fields) => pageOf(ledger.history(fields.address), fields).map(rowOf),
      '/trans': ({ transHash }) => {
        const entry = ledger.find(transHash)
        return entry?.block ? rowOf(entry) : undefined
      },
      '/sendRawTransactione': ({ hex = '' }) => submit(hex),
      '/metadata': async () => {
        const { metadataRpc, versions } = await runtime()
        const { height: blockNumber } = ledger
        return { blockNumber, blockHash: blockHash(blockNumber), genesisiHash: genesisHash, ...versions, metadataRpc }
      },
    },
    ledger.start,
  )
  return { handle, ledger, runtime }
}
