import type { Address, Instruction } from '@solana/kit'
import type { Server } from '../servers.ts'
import { blockClock, type Options } from './ledger.ts'

const SOL = 10n ** 9n
const FEE = 5000
/** Without them the newest version of transactions may do nothing. */
const LIMITS = { computeUnitLimit: 1000, loadedAccountsDataSizeLimit: 100_000 }
const SYSTEM_PROGRAM = '11111111111111111111111111111111'

/** A real Solana VM, and the index that a node keeps beside it. */
async function startNode() {
  const [{ FailedTransactionMetadata, LiteSVM }, kit] = await Promise.all([import('litesvm'), import('@solana/kit')])
  const vm = new LiteSVM()
  const treasury = await kit.generateKeyPairSigner()
  vm.airdrop(treasury.address, kit.lamports(500_000n * SOL))
  const base58 = kit.getBase58Decoder()
  let [slot, minedAt] = [1, 0]

  function describe(transaction: Parameters<typeof vm.sendTransaction>[0], err: string | null) {
    const compiled = kit.getCompiledTransactionMessageDecoder().decode(transaction.messageBytes)
    const calls: readonly Instruction[] = kit.decompileTransactionMessage(compiled).instructions
    const place = (address: string) => compiled.staticAccounts.findIndex((one) => one === address)
    const instructions = calls.map(({ programAddress, accounts = [], data }) => ({
      programIdIndex: place(programAddress),
      accounts: accounts.map((account) => place(account.address)),
      data: base58.decode(data ?? new Uint8Array()),
    }))
    const signatures: string[] = [kit.getSignatureFromTransaction(transaction)]
    const accountKeys: string[] = compiled.staticAccounts
    return {
      version: compiled.version,
      slot: 0,
      blockTime: 0,
      meta: { fee: FEE, err },
      transaction: { signatures, message: { accountKeys, instructions } },
    }
  }
  /** Newest first. The slot is 0 until the next block. */
  const entries: ReturnType<typeof describe>[] = []

  /** Without the preflight a transfer that fails lands on the chain and costs its fee. */
  function execute(transaction: Parameters<typeof vm.sendTransaction>[0], preflight = true): string {
    const trial = vm.simulateTransaction(transaction)
    if (preflight && trial instanceof FailedTransactionMetadata)
      throw new Error(`Transaction simulation failed: ${/err: (\w+)/.exec(trial.toString())?.[1]}`)
    const result = vm.sendTransaction(transaction)
    entries.unshift(describe(transaction, result instanceof FailedTransactionMetadata ? String(result.err()) : null))
    return kit.getSignatureFromTransaction(transaction)
  }

  function mine(): void {
    slot += 1
    minedAt = Math.floor(Date.now() / 1000)
    for (const entry of entries) if (!entry.slot) Object.assign(entry, { slot, blockTime: minedAt })
  }

  async function pay(to: string, lamports: bigint): Promise<void> {
    const data = Buffer.alloc(12)
    data.writeUInt32LE(2)
    data.writeBigUInt64LE(lamports, 4)
    const accounts = [
      { address: treasury.address, role: kit.AccountRole.WRITABLE_SIGNER },
      { address: kit.address(to), role: kit.AccountRole.WRITABLE },
    ]
    const transfer = { programAddress: kit.address(SYSTEM_PROGRAM), accounts, data }
    const message = kit.pipe(
      kit.createTransactionMessage({ version: 1 }),
      (empty) => kit.setTransactionMessageConfig(LIMITS, empty),
      (empty) => kit.setTransactionMessageFeePayerSigner(treasury, empty),
      (paid) => vm.setTransactionMessageLifetimeUsingLatestBlockhash(paid),
      (timed) => kit.appendTransactionMessageInstruction(transfer, timed),
    )
    execute(await kit.signTransactionMessageWithSigners(message))
    mine()
  }

  return {
    vm,
    pay,
    mine,
    height: () => slot,
    /** On the real network somebody pays in every block. */
    newest: () => ({ signature: 'another', slot, blockTime: minedAt }),
    balance: (address: string): bigint => vm.getBalance(address as Address) ?? 0n,
    send: (base64: string, preflight?: boolean) =>
      execute(kit.getTransactionDecoder().decode(Buffer.from(base64, 'base64')), preflight),
    status(signature: string) {
      const entry = entries.find(({ transaction }) => transaction.signatures[0] === signature)
      return entry ? { slot: entry.slot, err: entry.meta.err } : null
    },
    mined: () => entries.filter((entry) => entry.slot),
  }
}
type Node = Awaited<ReturnType<typeof startNode>>

/** The JSON-RPC of a current Solana node. With a faucet each new address finds 10 SOL. */
export function solanaServer({ faucet = false, blockTime }: Options = {}) {
  let starting: Promise<Node> | undefined
  const node = () => (starting ??= startNode())
  const startClock = blockClock(async () => (await node()).mine(), blockTime)
  const welcomed = new Map<string, Promise<void>>()

  interface Params {
    readonly limit?: number
    readonly before?: string
    readonly maxSupportedTransactionVersion?: number
  }
  type Method = (node: Node, first: string, options: Params) => unknown
  const methods: Readonly<Record<string, Method>> = {
    getBlockHeight: ({ height }) => height(),
    getLatestBlockhash: ({ vm }) => ({ value: { blockhash: vm.latestBlockhash() } }),
    isBlockhashValid: ({ vm }, blockhash) => ({ value: blockhash === vm.latestBlockhash() }),
    getFirstAvailableBlock: () => 0,
    getSignatureStatuses: ({ status }, signatures) => ({ value: [signatures].flat().map(status) }),
    async getBalance({ pay, balance }, address) {
      if (faucet && !welcomed.has(address)) welcomed.set(address, pay(address, 10n * SOL))
      await welcomed.get(address)
      return { value: Number(balance(address)) }
    },
    getSignaturesForAddress({ mined, newest }, address, { limit = 1000, before }) {
      if (address === SYSTEM_PROGRAM) return [newest()]
      const own = mined().filter(({ transaction }) => transaction.message.accountKeys.includes(address))
      const entries = own.map(({ transaction, slot }) => ({ signature: transaction.signatures[0], slot }))
      const start = entries.findIndex(({ signature }) => signature === before) + 1
      return entries.slice(start, start + limit)
    },
    getTransaction({ mined }, signature, { maxSupportedTransactionVersion: newest = -1 }) {
      const found = mined().find(({ transaction }) => transaction.signatures[0] === signature)
      if (found && found.version !== 'legacy' && found.version > newest)
        throw new Error(`Transaction version (${found.version}) is not supported by the requesting client.`)
      return found ?? null
    },
    sendTransaction: ({ send }, base64) => send(base64),
  }

  const handle: Server = async (path, { id, method = '', params }) => {
    if (path !== '') return undefined
    startClock()
    const answer = (part: object) => ({ jsonrpc: '2.0', id, ...part })
    if (!Object.hasOwn(methods, method)) return answer({ error: { code: -32601, message: 'Method not found' } })
    try {
      const [first, options] = Object(params ?? []) as [string, object]
      return answer({ result: await methods[method]!(await node(), first, options) })
    } catch (error) {
      return answer({ error: { code: -32002, message: (error as Error).message } })
    }
  }
  return { handle, node }
}
