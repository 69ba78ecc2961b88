import type { Server } from '../servers.ts'
import { type Entry, Ledger, type Options } from './ledger.ts'

interface Extra {
  readonly maxGas: bigint
  readonly gasPrice: bigint
  readonly expiry: bigint
}

const APT = 10n ** 8n
const [CHAIN_ID, GAS_PRICE, GAS_USED] = [1, 100n, 9n]

const now = () => Math.floor(Date.now() / 1000)
const refuse = (status: number, error_code: string, message = error_code) =>
  Response.json({ message, error_code }, { status })
const invalid = (code: string) => refuse(400, 'vm_error', `Invalid transaction: Type: Validation Code: ${code}`)

/** An Aptos node's REST interface over a ledger in memory. With a faucet each new address finds 100 APT. */
export function aptosServer(options: Options = {}) {
  const treasury = `0x${'a'.repeat(64)}`
  const ledger = new Ledger<Extra>({ ...options, treasury, gift: 100n * APT, hashOf: (hex) => `0x${hex}` })

  function describe(entry: Entry<Extra>) {
    const { hash, from, to, amount, sequence, block, time, hasFailed, maxGas = 2000n, gasPrice = GAS_PRICE } = entry
    const pending = {
      type: 'pending_transaction',
      hash,
      sender: from,
      sequence_number: String(sequence),
      max_gas_amount: String(maxGas),
      gas_unit_price: String(gasPrice),
      expiration_timestamp_secs: String(entry.expiry ?? Math.floor(time / 1000)),
      payload: { function: '0x1::aptos_account::transfer', type_arguments: [], arguments: [to, String(amount)] },
    }
    const outcome = { success: !hasFailed, gas_used: String(GAS_USED), timestamp: `${time}000` }
    return block ? { ...pending, ...outcome, type: 'user_transaction', version: versionOf(entry) } : pending
  }
  const versionOf = (entry: Entry<Extra>) => String(ledger.entries.indexOf(entry) + 1)

  async function submit(bytes: Buffer): Promise<Response> {
    const sdk = await import('@aptos-labs/ts-sdk')
    const { raw_txn: raw, authenticator } = sdk.SignedTransaction.deserialize(new sdk.Deserializer(bytes))
    if (!authenticator.isEd25519() || !(raw.payload instanceof sdk.TransactionPayloadEntryFunction))
      return invalid('UNKNOWN_SCRIPT')
    const { public_key, signature } = authenticator
    const transaction = new sdk.SimpleTransaction(raw)
    const message = sdk.generateSigningMessageForTransaction(transaction)
    if (!public_key.verifySignature({ message, signature })) return invalid('INVALID_SIGNATURE')
    if (!public_key.authKey().derivedAddress().equals(raw.sender)) return invalid('INVALID_AUTH_KEY')

    const { module_name: module, function_name: name, args } = raw.payload.entryFunction
    if (`${module.address}::${module.name.identifier}::${name.identifier}` !== '0x1::aptos_account::transfer')
      return invalid('UNKNOWN_SCRIPT')
    const [receiver, value] = args.map((argument) => new sdk.Deserializer(argument.bcsToBytes()))
    const [from, sequence] = [raw.sender.toStringLong(), Number(raw.sequence_number)]
    const { max_gas_amount: maxGas, gas_unit_price: gasPrice, expiration_timestamp_secs: expiry } = raw
    if (raw.chain_id.chainId !== CHAIN_ID) return invalid('BAD_CHAIN_ID')
    if (expiry <= now()) return invalid('TRANSACTION_EXPIRED')
    if (sequence < ledger.sequence(from, true)) return invalid('SEQUENCE_NUMBER_TOO_OLD')
    if (sequence > ledger.sequence(from, true)) return invalid('SEQUENCE_NUMBER_TOO_NEW')
    if (gasPrice < GAS_PRICE) return invalid('GAS_UNIT_PRICE_BELOW_MIN_BOUND')
    if (ledger.balance(from) < maxGas * gasPrice) return invalid('INSUFFICIENT_BALANCE_FOR_TRANSACTION_FEE')

    const senderAuthenticator = new sdk.AccountAuthenticatorEd25519(public_key, signature)
    const hash = sdk.generateUserTransactionHash({ transaction, senderAuthenticator })
    const moved = { to: sdk.AccountAddress.deserialize(receiver!).toStringLong(), amount: value!.deserializeU64() }
    ledger.accept({ hash, from, ...moved, fee: GAS_USED * gasPrice, sequence, maxGas, gasPrice, expiry })
    return Response.json(describe(ledger.find(hash)!), { status: 202 })
  }

  function account(
    address: string,
    part: string | undefined,
    { start, limit = '25' }: { start?: string; limit?: string },
  ) {
    if (part === 'balance') {
      ledger.welcome(address)
      return Number(ledger.balance(address))
    }
    if (!ledger.knows(address)) return refuse(404, 'account_not_found')
    const history = ledger.history(address).toReversed()
    // Without a start the newest
    const page = <Row>(rows: Row[]) =>
      start === undefined ? rows.slice(-Number(limit)) : rows.slice(Number(start), Number(start) + Number(limit))
    switch (part) {
      case undefined:
        return { sequence_number: String(ledger.sequence(address)) }
      case 'transactions':
        return page(history.filter(({ from }) => from === address)).map(describe)
      case 'events': {
        const deposits = history.filter(({ to, hasFailed }) => to === address && !hasFailed)
        return page(deposits.map((entry, i) => ({ version: versionOf(entry), sequence_number: String(i) })))
      }
    }
  }

  const handle: Server = (path, fields, _headers, body) => {
    ledger.start()
    const [, subject, name, part] = path.split('/')
    if (!subject) return { chain_id: CHAIN_ID, ledger_timestamp: `${now()}000000` }
    if (subject === 'estimate_gas_price') return { gas_estimate: Number(GAS_PRICE) }
    if (subject === 'accounts') return account(name ?? '', part, fields)
    if (subject !== 'transactions') return undefined
    if (!name) return submit(body ?? Buffer.of()).catch((error: Error) => refuse(400, 'invalid_input', error.message))
    const entry = name === 'by_hash' ? ledger.find(part) : ledger.entries[Number(part) - 1]
    return entry ? describe(entry) : refuse(404, 'transaction_not_found')
  }
  return { handle, ledger }
}
