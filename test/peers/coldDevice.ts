import { createDecipheriv } from 'node:crypto'
import { schnorr, secp256k1 } from '@noble/curves/secp256k1.js'
import { bech32m, hex } from '@scure/base'
import { HDKey } from '@scure/bip32'
import { mnemonicToSeedSync } from '@scure/bip39'
import { p2pkh, Transaction as BitcoinTransaction } from '@scure/btc-signer'
import { RawOldTx, Script } from '@scure/btc-signer/script.js'
import { hash160, sha256x2 } from '@scure/btc-signer/utils.js'
import { computeAddress, Interface, SigningKey, Transaction as EvmTransaction } from 'ethers'
import { utils as tron } from 'tronweb'
import { settings } from '@app/okuwallet/settings'
import { seal } from './seal'

// An offline device. It knows none of the app's code: what it signs is built from the payload alone

/** The members of sign requests, in all versions. */
export interface Request {
  from: string
  to: string
  amount: string
  receivers?: { address: string; amount: string }[]
  change: string
  fee: string
  feeRate: string
  unspents: { txid: string; vout: number; script: string; satoshis: string }[]
  nonce: number
  gasPrice: string
  gasLimit: string
  nid: number
  data?: string
  contract?: string
  token?: { contract?: string; propertyid?: number }
  version?: number
  refBlockBytes: string
  refBlockHash: string
  expiration: number
  timestamp: number
  feeLimit: string
}
export interface Signed {
  txHash: string
  txHex: string
}

const WORDS = 'letter advice cage absurd amount doctor acoustic avoid letter advice cage above'
const TYPE = { BTC: 0, ETH: 1, OKU: 13, TRX: 18 }
const USDT = { name: 'Tether USD', symbol: 'USDT', decimal: 6 }
const ERC20_USDT = '0xdAC17F958D2ee523a2206206994597C13D831ec7'
const TRC20_USDT = 'TR7NHqjeKQxGTCi8q8ZY4pL8otSzgjLj6t'
const PAGE = 500

const transferCall = (to: string, amount: string) =>
  new Interface(['function transfer(address,uint256)']).encodeFunctionData('transfer', [to, amount])
const total = (amounts: readonly (string | bigint)[]) => amounts.reduce<bigint>((sum, one) => sum + BigInt(one), 0n)

function signBitcoin(request: Request, key: Uint8Array, omni: boolean): Signed {
  const tx = new BitcoinTransaction({ allowLegacyWitnessUtxo: true, allowUnknownOutputs: true })
  for (const { txid, vout, script, satoshis } of request.unspents)
    tx.addInput({ txid, index: vout, witnessUtxo: { script: hex.decode(script), amount: BigInt(satoshis) } })
  const paid = request.receivers ?? [{ address: request.to, amount: omni ? '546' : request.amount }]
  const spent = total(request.unspents.map(({ satoshis }) => satoshis))
  const change = spent - total([request.fee, ...paid.map(({ amount }) => amount)])
  if (change > 0n) tx.addOutputAddress(request.change, change) // first, where the app has it last
  for (const { address, amount } of paid) tx.addOutputAddress(address, BigInt(amount))
  if (omni) {
    const simpleSend = (BigInt(request.token?.propertyid ?? 31) << 64n) + BigInt(request.amount)
    const payload = hex.decode('6f6d6e69' + simpleSend.toString(16).padStart(32, '0'))
    tx.addOutput({ script: Script.encode(['RETURN', payload]), amount: 0n })
  }
  tx.sign(key)
  tx.finalize()
  return { txHash: tx.id, txHex: tx.hex }
}

export function signEvm(request: Request, key: Uint8Array): Signed {
  const { nonce, gasPrice, gasLimit, nid: chainId, to, amount, data } = request
  const contract = request.contract ?? request.token?.contract
  const call = contract ? { to: contract, data: transferCall(to, amount) } : { to, value: amount, data }
  const tx = EvmTransaction.from({ type: 0, nonce, gasPrice, gasLimit, chainId, ...call })
  tx.signature = new SigningKey(key).sign(tx.unsignedHash)
  return { txHash: tx.hash!.slice(2), txHex: tx.serialized.slice(2) }
}

function signTron(request: Request, key: Uint8Array): Signed {
  const { toHex } = tron.address
  const owner_address = toHex(request.from)
  const contract = request.token?.contract
  const call = () => transferCall(`0x${toHex(request.to).slice(2)}`, request.amount).slice(2)
  const [type, value] = contract
    ? ['TriggerSmartContract', { owner_address, contract_address: toHex(contract), data: call() }]
    : ['TransferContract', { owner_address, to_address: toHex(request.to), amount: Number(request.amount) }]
  const message = tron.transaction.txJsonToPb({
    raw_data: {
      contract: [{ type, parameter: { value, type_url: `type.googleapis.com/protocol.${type}` } }],
      ref_block_bytes: request.refBlockBytes,
      ref_block_hash: request.refBlockHash,
      expiration: request.expiration,
      timestamp: request.timestamp,
      fee_limit: Number(request.feeLimit),
    },
  })
  const id = tron.transaction.txPbToTxID(message)
  message.addSignature(hex.decode(new SigningKey(key).sign(id).serialized.slice(2)))
  return { txHash: id.slice(2), txHex: hex.encode(message.serializeBinary()) }
}

/** Key type 274, in the stand-in's form. */
const okuKey = (key: Uint8Array) => Uint8Array.of(1, 18, ...schnorr.getPublicKey(key))
const okuScript = (address: string) =>
  Script.encode([bech32m.fromWords(bech32m.decode(address as `${string}1${string}`).words), 'CHECKSIG'])

/** The request offers all outputs: the device takes as many as it needs. */
function signOku(request: Request, key: Uint8Array): Signed {
  const paid = request.receivers ?? [{ address: request.to, amount: request.amount }]
  const amount = total(paid.map((one) => one.amount))
  const feeOf = (count: number) => BigInt(request.fee) || BigInt(request.feeRate) * BigInt(80 + 141 * count)
  const sumOf = (count: number) => total(request.unspents.slice(0, count).map(({ satoshis }) => satoshis))
  const count = request.unspents.findIndex((_, n) => sumOf(n + 1) >= amount + feeOf(n + 1)) + 1
  const outputs = [
    ...paid.map((one) => ({ script: okuScript(one.address), amount: BigInt(one.amount) })),
    { script: okuScript(request.change), amount: sumOf(count) - amount - feeOf(count) },
  ].filter((output) => output.amount > 0n)
  const encode = (script: (n: number) => Uint8Array) =>
    RawOldTx.encode({
      version: request.version ?? 101,
      inputs: request.unspents.slice(0, count).map(({ txid, vout }, n) => {
        return { txid: hex.decode(txid), index: vout, finalScriptSig: script(n), sequence: 0xffffffff }
      }),
      outputs,
      lockTime: 0,
    })
  const digest = (n: number) =>
    sha256x2(
      encode((i) => (i === n ? okuScript(request.from) : new Uint8Array())),
      Uint8Array.of(1, 0, 0, 0),
    )
  const raw = encode((n) => Script.encode([schnorr.sign(digest(n), key), okuKey(key)]))
  return { txHash: hex.encode(sha256x2(raw).toReversed()), txHex: hex.encode(raw) }
}

interface PartnerRequest {
  coinType: number
  hashSignPairs: { hash: string }[]
  hashUnSignPairs: string
}
const bitcoinShare = ({ hashSignPairs }: PartnerRequest, key: Uint8Array) =>
  hashSignPairs.map(({ hash }) => {
    const signature = secp256k1.sign(hex.decode(hash), key, { prehash: false, format: 'der', extraEntropy: true })
    return { hash, sign: `${hex.encode(signature)}01` }
  })
function tronShare({ hashUnSignPairs }: PartnerRequest, key: Uint8Array): string {
  const [recovery, ...rs] = secp256k1.sign(hex.decode(hashUnSignPairs), key, {
    format: 'recovered',
    extraEntropy: true,
  })
  return hex.encode(Uint8Array.of(...rs, recovery!))
}

function unseal(sealed: string): string {
  const { prefix, suffix, iv } = settings.codes.device
  const q = Math.floor((sealed.length - 12) / 4)
  const parts = new RegExp(`^(.{${q}})(.{4})(.{${q}})(.{4})(.{${q}})(.{4})(.*)$`).exec(sealed)!.slice(1)
  const [text, random] = [0, 1].map((odd) => parts.filter((_, i) => i % 2 === odd).join(''))
  const cipher = createDecipheriv('aes-256-cbc', prefix + random + suffix, iv)
  return cipher.update(text!, 'base64', 'utf8') + cipher.final('utf8')
}

/** Joins the pages that a phone shows. */
export function readPages<Data = Record<string, unknown>>(pages: readonly string[]) {
  const frames = pages.map((page) => {
    const text = /^hot[23]:/.test(page) ? unseal(page.slice(5)) : page
    if (text.startsWith('{')) return JSON.parse(text) as { ver: number; wid: string; data: string }
    const [ver, , wid, , , ...data] = text.split('|')
    return { ver: Number(ver), wid: wid!, data: data.join('|') }
  })
  const message: { function: string; data: Data } = JSON.parse(frames.map(({ data }) => data).join(''))
  return { ...message, version: frames[0]!.ver, walletID: frames[0]!.wid }
}

export function coldDevice(
  version: 1 | 2 | 3,
  { words = WORDS, walletID = `0device-v${version}`, erc20V1 = { ...USDT, contract: ERC20_USDT }, bleToken = '' } = {},
) {
  const root = HDKey.fromMasterSeed(mnemonicToSeedSync(words))
  const node = (coinType: number) => root.derive(`m/44'/${coinType}'/0'/0/0`)
  const keys = {
    BTC: node(0).privateKey!,
    ETH: node(60).privateKey!,
    TRX: node(195).privateKey!,
    OKU: node(5196629).privateKey!,
  }
  const addresses = {
    BTC: p2pkh(node(0).publicKey!).address,
    ETH: computeAddress(new SigningKey(keys.ETH)).toLowerCase(),
    TRX: tron.address.fromPrivateKey(hex.encode(keys.TRX)) as string,
    OKU: bech32m.encode('okusim', bech32m.toWords(hash160(okuKey(keys.OKU)))),
  }
  /** What it has shown, by the ids of the messages. */
  const messages = new Map<string, string>()

  /** The pages of a message of the device. */
  function show(name: string, payload: unknown): string[] {
    const pieces = JSON.stringify({ function: name, data: payload }).match(new RegExp(`.{1,${PAGE}}`, 'g'))!
    const id = String(messages.size + 1).padStart(4, 'm')
    messages.set(id, pieces.join(''))
    return pieces.map((data, i) => {
      const json = {
        source: 'cold',
        ver: 3,
        wid: walletID,
        id,
        total: pieces.length,
        index: i + 1,
        data,
        ...(bleToken && { ble: 1 }),
      }
      const frame = version === 3 ? JSON.stringify(json) : [version, id, walletID, pieces.length, i + 1, data].join('|')
      return version === 1 ? frame : `cold${version}:${seal(frame, settings.codes.device)}`
    })
  }

  function bindCode(): string[] {
    const omni = { ...USDT, decimal: 8 }
    if (version === 1)
      return show('wallet', {
        customName: 'Vault',
        coinList: (['BTC', 'ETH'] as const).map((coin) => ({ type: TYPE[coin], address: addresses[coin] })),
        OmniTokenList: [{ ...omni, propertyId: 31, address: addresses.BTC }],
        ERC20TokenList: [{ ...erc20V1, contract: erc20V1.contract.slice(2), address: addresses.ETH.slice(2) }],
      })
    return show('wallet', {
      id: walletID,
      name: 'Vault',
      sn: 'SN-0042',
      model: 'Slate',
      bleConnectToken: bleToken || undefined,
      coins: [
        { type: TYPE.BTC, address: addresses.BTC, tokens: [{ ...omni, propertyid: 31 }] },
        { type: TYPE.ETH, address: addresses.ETH, tokens: [{ ...USDT, contract: ERC20_USDT }] },
        { type: TYPE.TRX, address: addresses.TRX, tokens: [{ ...USDT, contract: TRC20_USDT }] },
        { type: TYPE.OKU, address: addresses.OKU },
      ],
    })
  }

  function sign(type: number, request: Request, omni: boolean): Signed {
    if (type === TYPE.BTC) return signBitcoin(request, keys.BTC, omni)
    if (type === TYPE.OKU) return signOku(request, keys.OKU)
    return type === TYPE.TRX ? signTron(request, keys.TRX) : signEvm(request, keys.ETH)
  }

  /**
   * Answers a request to sign a transaction or a hash.
   * @param changed what a dishonest device signs in place of the request's members, while it still reports those
   */
  function answer(pages: readonly string[], changed: Partial<Request> = {}): string[] {
    const { function: name, data, ...frame } = readPages<Request & { type: number; tx: Request; hash: string }>(pages)
    if (frame.version !== version || frame.walletID !== walletID) throw new Error('Not for this device')
    if (name === 'requestSignMessageHash') {
      const key = data.type === TYPE.BTC ? keys.BTC : keys.ETH
      const { r, s, v } = new SigningKey(key).sign(data.hash.replace(/^(0x)?/, '0x'))
      return show('responseSignMessageHash', { hash: data.hash, sign: { r, s, v: `0x${v.toString(16)}` } })
    }
    if (version > 1) {
      const { type, tx } = data
      const rawTx = { from: tx.from, to: tx.to, isToken: !!tx.token, ...sign(type, { ...tx, ...changed }, !!tx.token) }
      return show('responseSignTx', { type, rawTx })
    }
    const kind = name.replace('requestSign', '')
    const isEvm = kind === 'ETH' || kind === 'ERC20'
    const signed = sign(isEvm ? TYPE.ETH : TYPE.BTC, { ...data, ...changed }, kind === 'OMNI')
    const token = { isEthToken: kind === 'ERC20', tokenContractAddress: data.contract }
    return show(`responseSign${isEvm ? 'ETH' : kind}`, { from: data.from, to: data.to, ...signed, ...token })
  }

  /** As one of the partners of a Bitcoin address or a TRON account. Its signatures differ each time. */
  function answerAsPartner(pages: readonly string[]): string[] {
    const { function: name, data, ...frame } = readPages<PartnerRequest>(pages)
    if (name !== 'MultiSignUnsignedContent' || frame.version !== 3 || frame.walletID !== '0000')
      throw new Error('No request to a partner')
    const hashSignPairs = data.coinType === TYPE.TRX ? tronShare(data, keys.TRX) : bitcoinShare(data, keys.BTC)
    return show('MultiSignSignedContent', { ...data, hashSignPairs })
  }

  const publicKey = hex.encode(node(0).publicKey!)
  return { walletID, addresses, keys, publicKey, messages, show, bindCode, answer, answerAsPartner }
}
export type ColdDevice = ReturnType<typeof coldDevice>
