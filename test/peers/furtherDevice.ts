import { createHash } from 'node:crypto'
import * as libauth from '@bitauth/libauth'
import * as bsv from '@bsv/sdk'
import startMonero from '@mymonero/mymonero-monero-client'
import { secp256k1 } from '@noble/curves/secp256k1.js'
import { blake2b } from '@noble/hashes/blake2.js'
import { Metadata, TypeRegistry } from '@polkadot/types'
import wrappedMetadata from '@polkadot/types-support/metadata/v15/polkadot-hex'
import * as polkadot from '@polkadot/util-crypto'
import { bech32, createBase58check, hex } from '@scure/base'
import { Address, NETWORK, OutScript, Transaction } from '@scure/btc-signer'
import { RawOldTx, RawOutput, Script } from '@scure/btc-signer/script.js'
import { hash160, sha256x2 } from '@scure/btc-signer/utils.js'
import * as solana from '@solana/kit'
import { computeAddress, encodeRlp, keccak256, SigningKey, toBeArray } from 'ethers'
import * as xrpCodec from 'ripple-binary-codec'
import * as xrpKeys from 'ripple-keypairs'
import { coldDevice, readPages, type Request, type Signed, signEvm } from './coldDevice'

// An offline device for the chains that the shipped build leaves off. Each signs with the chain's own library. Zcash and
// the beacon chain have none that runs here: their bytes are written from the standards, apart from the app's code

interface Decoy {
  publicKey: string
  globalIndex: string
  rct: string
}
type OwnOutput = Decoy & { amount: string; index: number; txPubKey: string }

export interface FurtherRequest extends Request {
  lockTime?: number
  // Zcash
  branch?: number
  expiry?: number
  // XRP
  sequence: number
  tag: number
  flags?: number
  // The beacon chain
  chainId: string
  accountNumber: string
  memo: string
  // Solana
  blockhash: string
  // Polkadot
  blockNumber: number
  blockHash: string
  genesisHash: string
  eraPeriod: number
  specVersion: number
  transactionVersion: number
  tip?: number
  // Monero
  feeMask?: number
  unspentOuts: OwnOutput[]
  mixinOuts: Decoy[]
}
interface Account {
  address: string
  ext?: object
  sign(request: FurtherRequest): Signed | Promise<Signed>
}
type Open = (key: Uint8Array) => Account | Promise<Account>

const sha256 = (data: Uint8Array | string) => new Uint8Array(createHash('sha256').update(data).digest())
const base58check = createBase58check(sha256)

// Bitcoin's relatives

function scriptOf(address: string): Uint8Array {
  const cash = libauth.cashAddressToLockingBytecode(address)
  if (typeof cash !== 'string') return cash.bytecode
  if (address.startsWith('ltc1')) return OutScript.encode(Address({ ...NETWORK, bech32: 'ltc' }).decode(address))
  return OutScript.encode({ type: 'pkh', hash: base58check.decode(address).slice(-20) })
}

/** The change comes first, where the app has it last. */
function outputsOf({ unspents, receivers, to, amount, fee, change }: Request) {
  const paid = (receivers ?? [{ address: to, amount }]).map((each) => [each.address, BigInt(each.amount)] as const)
  const spent = unspents.reduce((sum, { satoshis }) => sum + BigInt(satoshis), 0n)
  const rest = paid.reduce((left, [, value]) => left - value, spent - BigInt(fee))
  return [[change, rest] as const, ...paid].map(([address, value]) => ({ script: scriptOf(address), amount: value }))
}
const withId = (raw: Uint8Array) => ({ txHash: hex.encode(sha256x2(raw).toReversed()), txHex: hex.encode(raw) })

function signLegacy(request: FurtherRequest, key: Uint8Array): Signed {
  const tx = new Transaction({ allowLegacyWitnessUtxo: true, lockTime: request.lockTime ?? 0 })
  for (const { txid, vout, script, satoshis } of request.unspents)
    tx.addInput({ txid, index: vout, witnessUtxo: { script: hex.decode(script), amount: BigInt(satoshis) } })
  for (const output of outputsOf(request)) tx.addOutput(output)
  tx.sign(key)
  tx.finalize()
  return { txHash: tx.id, txHex: tx.hex }
}

function signCash(request: FurtherRequest, key: Uint8Array): Signed {
  const template = libauth.walletTemplateP2pkhNonHd
  const unlock = { script: '<key.ecdsa_signature.all_outputs> <key.public_key>', unlocks: 'lock' }
  const compiler = libauth.walletTemplateToCompilerBCH({ ...template, scripts: { ...template.scripts, unlock } })
  const result = libauth.generateTransaction({
    version: 2,
    locktime: request.lockTime ?? 0,
    inputs: request.unspents.map(({ txid, vout, satoshis }) => ({
      outpointTransactionHash: hex.decode(txid),
      outpointIndex: vout,
      sequenceNumber: 0xffffffff,
      unlockingBytecode: {
        compiler,
        script: 'unlock',
        data: { keys: { privateKeys: { key } } },
        valueSatoshis: BigInt(satoshis),
      },
    })),
    outputs: outputsOf(request).map(({ script, amount }) => ({ lockingBytecode: script, valueSatoshis: amount })),
  })
  if (!result.success) throw new Error(libauth.stringify(result.errors))
  return withId(libauth.encodeTransaction(result.transaction))
}

async function signBsv(request: FurtherRequest, key: Uint8Array): Promise<Signed> {
  const inputs = request.unspents.map(({ txid, vout, script, satoshis }) => ({
    sourceTXID: txid,
    sourceOutputIndex: vout,
    sequence: 0xffffffff,
    unlockingScriptTemplate: new bsv.P2PKH().unlock(
      bsv.PrivateKey.fromHex(hex.encode(key)),
      'all',
      false,
      Number(satoshis),
      bsv.Script.fromHex(script),
    ),
  }))
  const outputs = outputsOf(request).map(({ script, amount }) => {
    return { lockingScript: bsv.LockingScript.fromHex(hex.encode(script)), satoshis: Number(amount) }
  })
  const tx = new bsv.Transaction(1, inputs, outputs, request.lockTime ?? 0)
  await tx.sign()
  return { txHash: tx.id('hex'), txHex: tx.toHex() }
}

const little = (value: number | string, bytes = 4) =>
  Buffer.from(
    BigInt(value)
      .toString(16)
      .padStart(bytes * 2, '0'),
    'hex',
  ).toReversed()
const blake = (name: string, parts: Uint8Array[], branch: Uint8Array = Buffer.of()) =>
  blake2b(Buffer.concat(parts), { dkLen: 32, personalization: Buffer.concat([Buffer.from(name), branch]) })

/** Version 4, by ZIP 243. */
function signZcash(request: FurtherRequest, key: Uint8Array): Signed {
  const { unspents, lockTime = 0, expiry = 0, branch = 0xc2d6d0b4 } = request
  const head = Buffer.from('0400008085202f89', 'hex')
  const limits = Buffer.concat([little(lockTime), little(expiry), Buffer.alloc(8)])
  const final = little(0xffffffff)
  const outputs = outputsOf(request)
  const points = unspents.map(({ txid, vout }) => Buffer.concat([hex.decode(txid).toReversed(), little(vout)]))
  const common = [
    head,
    blake('ZcashPrevoutHash', points),
    blake('ZcashSequencHash', Array(points.length).fill(final)),
    blake('ZcashOutputsHash', outputs.map(RawOutput.encode)),
    Buffer.alloc(96),
    limits,
    little(1),
  ]
  const inputs = unspents.map(({ txid, vout, script, satoshis }, n) => {
    const input = [points[n]!, Buffer.of(25), hex.decode(script), little(satoshis, 8), final]
    const digest = blake('ZcashSigHash', [...common, ...input], little(branch))
    const signature = Uint8Array.of(...secp256k1.sign(digest, key, { prehash: false, format: 'der' }), 1)
    const finalScriptSig = Script.encode([signature, secp256k1.getPublicKey(key)])
    return { txid: hex.decode(txid), index: vout, finalScriptSig, sequence: 0xffffffff }
  })
  const transparent = RawOldTx.encode({ version: 0, inputs, outputs, lockTime: 0 }).subarray(4, -4)
  return withId(Buffer.concat([head, transparent, limits, Buffer.alloc(3)]))
}

const withOutputs =
  (version: string, sign: (request: FurtherRequest, key: Uint8Array) => Signed | Promise<Signed>): Open =>
  (key) => ({
    address: base58check.encode(Buffer.concat([hex.decode(version), hash160(secp256k1.getPublicKey(key))])),
    sign: (request) => sign(request, key),
  })

// Accounts

const onEvm =
  (prefix = '0x'): Open =>
  (key) => ({
    address: prefix + computeAddress(new SigningKey(key)).slice(2).toLowerCase(),
    sign: (request) => signEvm({ ...request, to: `0x${request.to.slice(-40)}` }, key),
  })

/** Its receivers have 23 bytes, which no library takes for an address. */
const onJx: Open = async (key) => ({
  address: (await onEvm('0x4a5843')(key)).address,
  sign({ nonce, gasPrice, gasLimit, to, amount, nid }) {
    const fields = [...[nonce, gasPrice, gasLimit].map((each) => toBeArray(each)), to, toBeArray(amount), '0x']
    const { r, s, yParity } = new SigningKey(key).sign(keccak256(encodeRlp([...fields, toBeArray(nid), '0x', '0x'])))
    const txHex = encodeRlp([...fields, ...[nid * 2 + 35 + yParity, r, s].map((each) => toBeArray(each))])
    return { txHash: keccak256(txHex), txHex }
  },
})

const onXrp: Open = (key) => {
  const SigningPubKey = hex.encode(secp256k1.getPublicKey(key)).toUpperCase()
  const sign = ({ from: Account, to: Destination, amount, fee, sequence, tag, flags }: FurtherRequest) => {
    const numbers = { Amount: amount, Fee: fee, Sequence: sequence, ...(tag && { DestinationTag: tag }) }
    const tx = {
      TransactionType: 'Payment',
      Flags: flags ?? 0x80000000,
      Account,
      Destination,
      SigningPubKey,
      ...numbers,
    }
    const TxnSignature = xrpKeys.sign(xrpCodec.encodeForSigning(tx), `00${hex.encode(key)}`)
    const txHex = xrpCodec.encode({ ...tx, TxnSignature })
    const digest = createHash('sha512').update('TXN\0').update(txHex, 'hex').digest('hex')
    return { txHash: digest.slice(0, 64).toUpperCase(), txHex }
  }
  return { address: xrpKeys.deriveAddress(SigningPubKey), sign }
}

const varint = (value: number): number[] =>
  value < 128 ? [value] : [(value % 128) + 128, ...varint(Math.floor(value / 128))]
const number = (field: number, value: number) => (value ? [field << 3, ...varint(value)] : [])
const bytes = (field: number, ...parts: Iterable<number>[]) => {
  const content = parts.flatMap((part) => [...part])
  return content.length > 0 ? [(field << 3) | 2, ...varint(content.length), ...content] : []
}

const onBeaconChain: Open = (key) => {
  const publicKey = secp256k1.getPublicKey(key)
  const sign = ({ from, to, amount, nonce, accountNumber, memo, chainId }: FurtherRequest) => {
    const coins = [{ amount: Number(amount), denom: 'BNB' }]
    const msgs = [{ inputs: [{ address: from, coins }], outputs: [{ address: to, coins }] }]
    const head = { account_number: accountNumber, chain_id: chainId, data: null, memo }
    const signature = secp256k1.sign(
      Buffer.from(JSON.stringify({ ...head, msgs, sequence: `${nonce}`, source: '0' })),
      key,
    )
    const coin = bytes(2, bytes(1, Buffer.from('BNB')), number(2, Number(amount)))
    const parties = [from, to].map((address, n) => bytes(n + 1, bytes(1, bech32.decodeToBytes(address).bytes), coin))
    const signer = [bytes(1, hex.decode('eb5ae98721'), publicKey), bytes(2, signature)]
    const body = [
      ...hex.decode('f0625dee'),
      ...bytes(1, hex.decode('2a2c87fa'), ...parties),
      ...bytes(2, ...signer, number(3, Number(accountNumber)), number(4, nonce)),
      ...bytes(3, Buffer.from(memo)),
    ]
    const wire = Uint8Array.from([...varint(body.length), ...body])
    return { txHash: hex.encode(sha256(wire)).toUpperCase(), txHex: hex.encode(wire) }
  }
  return { address: bech32.encodeFromBytes('bnb', hash160(publicKey)), sign }
}

const onSolana: Open = async (key) => {
  const signer = await solana.createKeyPairSignerFromPrivateKeyBytes(key)
  const sign = async ({ to, amount, blockhash }: FurtherRequest) => {
    const accounts = [
      { address: signer.address, role: solana.AccountRole.WRITABLE_SIGNER },
      { address: solana.address(to), role: solana.AccountRole.WRITABLE },
    ]
    const data = Buffer.concat([little(2), little(amount, 8)])
    const transfer = { programAddress: solana.address('11111111111111111111111111111111'), accounts, data }
    const lifetime = { blockhash: solana.blockhash(blockhash), lastValidBlockHeight: 0n }
    const tx = await solana.signTransactionMessageWithSigners(
      solana.pipe(
        solana.createTransactionMessage({ version: 'legacy' }),
        (empty) => solana.setTransactionMessageFeePayerSigner(signer, empty),
        (paid) => solana.setTransactionMessageLifetimeUsingBlockhash(lifetime, paid),
        (timed) => solana.appendTransactionMessageInstruction(transfer, timed),
      ),
    )
    return { txHash: solana.getSignatureFromTransaction(tx), txHex: solana.getBase64EncodedWireTransaction(tx) }
  }
  return { address: signer.address, sign }
}

let runtime: TypeRegistry | undefined
function polkadotTypes(): TypeRegistry {
  if (runtime) return runtime
  runtime = new TypeRegistry()
  const metadata = new Metadata(runtime, `0x${wrappedMetadata.slice(wrappedMetadata.indexOf('6d657461'))}`)
  runtime.setMetadata(metadata, undefined, undefined, true)
  return runtime
}

const onPolkadot: Open = async (key) => {
  await polkadot.cryptoWaitReady()
  const pair = polkadot.sr25519PairFromSeed(key)
  const address = polkadot.encodeAddress(pair.publicKey, 0)
  const sign = (request: FurtherRequest) => {
    const types = polkadotTypes()
    const { to, amount, nonce, tip = 0, blockHash, genesisHash, specVersion, transactionVersion } = request
    const keepAlive = [5, 3] // Balances.transfer_keep_alive
    const call = types.createType('Call', { callIndex: keepAlive, args: [to, amount] })
    const era = types.createType('ExtrinsicEra', { current: request.blockNumber, period: request.eraPeriod })
    const fields = {
      method: call.toHex(),
      era,
      nonce,
      tip,
      mode: 0,
      blockHash,
      genesisHash,
      specVersion,
      transactionVersion,
    }
    const payload = types.createType('ExtrinsicPayload', fields, { version: 4 })
    const signature = Uint8Array.of(1, ...polkadot.sr25519Sign(payload.toU8a({ method: true }), pair))
    const extrinsic = types
      .createType('Extrinsic', call, { version: 4 })
      .addSignature(address, signature, payload.toHex())
    return { txHash: extrinsic.hash.toHex(), txHex: extrinsic.toHex() }
  }
  return { address, sign }
}

// Monero

let moneroCore: ReturnType<typeof startMonero> | undefined

/** The decoys of a request don't fill the rings of all inputs. */
class TooFewDecoys extends Error {
  constructor(readonly missing: number) {
    super()
  }
}

async function openMonero(seed: Uint8Array) {
  const core = await (moneroCore ??= startMonero())
  const { address, privateViewKey, publicSpendKey, privateSpendKey } = core.addressAndKeysFromSeed(
    hex.encode(seed),
    'MAINNET',
  )
  const keyImageOf = ({ txPubKey, index }: Pick<OwnOutput, 'txPubKey' | 'index'>) =>
    core.generateKeyImage(txPubKey, privateViewKey, publicSpendKey, privateSpendKey, index)
  const run = (step: keyof typeof core.Module, request: object) => {
    const answer = JSON.parse(core.Module[step](JSON.stringify(request)))
    if (answer.err_msg) throw new Error(answer.err_msg)
    return answer
  }
  const row = ({ publicKey, globalIndex, rct }: Decoy) => ({ public_key: publicKey, global_index: globalIndex, rct })
  /** Those that the phone has shown apart from a request. */
  const decoys: Decoy[] = []

  function sign({ to, amount, feeRate, feeMask = 10_000, unspentOuts, mixinOuts }: FurtherRequest) {
    const outputs = unspentOuts.map((own) => {
      return { ...row(own), amount: own.amount, index: own.index, tx_pub_key: own.txPubKey, spend_key_images: [] }
    })
    const { amounts, count }: { amounts: string[]; count: string } = run('prepareTx', {
      destinations: [{ to_address: to, send_amount: amount.padStart(13, '0').replace(/\d{12}$/, '.$&') }],
      is_sweeping: false,
      from_address_string: address,
      sec_viewKey_string: privateViewKey,
      sec_spendKey_string: privateSpendKey,
      pub_spendKey_string: publicSpendKey,
      priority: '1',
      nettype_string: 'MAINNET',
      unspentOuts: { outputs, per_byte_fee: feeRate, fee_mask: feeMask, fork_version: 16 },
    })
    const pool = [...new Map([...mixinOuts, ...decoys].map((decoy) => [decoy.globalIndex, row(decoy)])).values()]
    const mixin = Number(count) - 1
    if (pool.length < amounts.length * mixin) throw new TooFewDecoys(amounts.length * mixin - pool.length)
    const amount_outs = amounts.map((_, n) => ({ amount: '0', outputs: pool.slice(n * mixin, (n + 1) * mixin) }))
    const { tx_hash: txHash, serialized_signed_tx: txHex } = run('createAndSignTx', { amount_outs })
    const offered = unspentOuts.map((own) => ({ ...own, keyImage: keyImageOf(own) }))
    return { txHash, txHex, spent: offered.filter(({ keyImage }) => txHex.includes(keyImage)) }
  }
  return { address, ext: { viewKey: privateViewKey }, sign, keyImageOf, decoys }
}

const chains = {
  BCH: [5, withOutputs('00', signCash)],
  BCHA: [888, withOutputs('00', signCash)],
  BSV: [6, withOutputs('00', signBsv)],
  LTC: [7, withOutputs('30', signLegacy)],
  NMC: [10, withOutputs('34', signLegacy)],
  DOGE: [14, withOutputs('1e', signLegacy)],
  ZEC: [19, withOutputs('1cb8', signZcash)],
  RUDA: [2, onEvm()],
  JXC: [4, onJx],
  YCoin: [12, onEvm('0xych')],
  BSC: [20, onEvm()],
  HT: [21, onEvm()],
  XRP: [9, onXrp],
  BNB: [15, onBeaconChain],
  DOT: [17, onPolkadot],
  SOL: [22, onSolana],
  XMR: [8, openMonero],
} satisfies Record<string, [type: number, Open]>
export type FurtherCoin = keyof typeof chains
const allCoins = Object.keys(chains) as FurtherCoin[]

/** Devices of one name have the same keys. */
export async function furtherDevice(version: 1 | 2 | 3, name = `v${version}`, walletID = `0further-${name}`) {
  const { show } = coldDevice(version, { walletID })
  const monero = await openMonero(sha256(`${name} XMR`))
  const opened = allCoins.map(async (coin) => [
    coin,
    coin === 'XMR' ? monero : await chains[coin][1](sha256(`${name} ${coin}`)),
  ])
  const accounts: Record<FurtherCoin, Account> = Object.fromEntries(await Promise.all(opened))

  function bindCode(coins = allCoins): string[] {
    const list = coins.map((coin) => ({
      type: chains[coin][0],
      address: accounts[coin].address,
      ext: accounts[coin].ext,
    }))
    return show(
      'wallet',
      version === 1 ? { customName: 'Vault', coinList: list } : { id: walletID, name: 'Vault', coins: list },
    )
  }

  /**
   * Answers a request to sign, or asks for the decoys that it lacks.
   * @param changed what a dishonest device signs in place of the request's members, while it still reports those
   */
  async function answer(pages: readonly string[], changed: Partial<FurtherRequest> = {}): Promise<string[]> {
    const { function: asked, data } = readPages<FurtherRequest & { type: number; tx: FurtherRequest }>(pages)
    const coin = allCoins.find((each) =>
      version === 1 ? asked === `requestSign${each}` : chains[each][0] === data.type,
    )!
    const request = version === 1 ? data : data.tx
    try {
      const rawTx = { from: request.from, to: request.to, ...(await accounts[coin].sign({ ...request, ...changed })) }
      return version === 1 ? show(`responseSign${coin}`, rawTx) : show('responseSignTx', { type: data.type, rawTx })
    } catch (error) {
      if (error instanceof TooFewDecoys) return show('requestXmrMixinUtxo', { mixinNum: error.missing })
      throw error
    }
  }

  /** In the reverse order. */
  function keyImages(pages: readonly string[]): string[] {
    const outputs = readPages<OwnOutput[]>(pages).data.toReversed()
    return show(
      'responseUtxoKeyImage',
      outputs.map((own) => ({ ...own, keyImage: monero.keyImageOf(own) })),
    )
  }
  const takeDecoys = (pages: readonly string[]) => void monero.decoys.push(...readPages<Decoy[]>(pages).data)

  return {
    walletID,
    addressOf: (coin: FurtherCoin) => accounts[coin].address,
    show,
    bindCode,
    answer,
    keyImages,
    takeDecoys,
  }
}
export type FurtherDevice = Awaited<ReturnType<typeof furtherDevice>>
