import { createHash } from 'node:crypto'
import { secp256k1 } from '@noble/curves/secp256k1.js'
import * as polkadot from '@polkadot/util-crypto'
import { bech32, hex } from '@scure/base'
import { hash160 } from '@scure/btc-signer/utils.js'
import * as solana from '@solana/kit'
import { computeAddress, encodeRlp, keccak256, SigningKey, toBeArray } from 'ethers'
import * as xrpCodec from 'ripple-binary-codec'
import * as xrpKeys from 'ripple-keypairs'
import { genesisHashes, runtimeOf } from '../../../dev/accountServers/polkadot.ts'
import { signEvm } from '../coldDevice'
import { type FurtherRequest, little, type Open, sha256 } from './request'

// Chains with accounts. The beacon chain has no library that runs here: its bytes are written from the standards

export const onEvm =
  (prefix = '0x'): Open =>
  (key) => ({
    address: prefix + computeAddress(new SigningKey(key)).slice(2).toLowerCase(),
    sign: (request) => signEvm({ ...request, to: `0x${request.to.slice(-40)}` }, key),
  })

/** Its receivers have 23 bytes, which no library takes for an address. */
export const onJx: Open = async (key) => ({
  address: (await onEvm('0x4a5843')(key)).address,
  sign({ nonce, gasPrice, gasLimit, to, amount, nid }) {
    const fields = [...[nonce, gasPrice, gasLimit].map((each) => toBeArray(each)), to, toBeArray(amount), '0x']
    const { r, s, yParity } = new SigningKey(key).sign(keccak256(encodeRlp([...fields, toBeArray(nid), '0x', '0x'])))
    const txHex = encodeRlp([...fields, ...[nid * 2 + 35 + yParity, r, s].map((each) => toBeArray(each))])
    return { txHash: keccak256(txHex), txHex }
  },
})

export const onXrp: Open = (key) => {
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

export const onBeaconChain: Open = (key) => {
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

export const onSolana: Open = async (key) => {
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

export const onPolkadot: Open = async (key) => {
  await polkadot.cryptoWaitReady()
  const pair = polkadot.sr25519PairFromSeed(key)
  const address = polkadot.encodeAddress(pair.publicKey, 0)
  const sign = async (request: FurtherRequest) => {
    const { to, amount, nonce, tip = 0, blockHash, genesisHash, specVersion, transactionVersion } = request
    const chain = genesisHash === genesisHashes.relay ? 'relay' : 'assetHub'
    const { registry: types } = await runtimeOf(chain)
    const balances = { relay: 5, assetHub: 10 }[chain]
    const call = types.createType('Call', { callIndex: [balances, 3], args: [to, amount] }) // transfer_keep_alive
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
