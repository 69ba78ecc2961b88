import { keccak_256 } from '@noble/hashes/sha3.js'
import { concatBytes, hexToBytes } from '@noble/hashes/utils.js'
import { encode, Tagged } from 'cborg'
import { AppConfig } from '@core/globals'
import { HDKey, secp256k1 } from '@core/keyCode'
import { Tools } from '@core/tools'
import { evmAddress, type KeyNode } from '@nk/blockchain/chain/keys'
import type { UREncoder, URRequest, URScan } from './offlineWallet'
import { encodeParts, PartCollector } from './parts'
import { readSignRequest, TAG } from './request'

// What the phone and an external wallet tell each other, after EIP-4527

const collector = new PartCollector()

export function decoderScanData(part: string): URScan {
  try {
    const message = collector.take(part)
    if (message?.type !== 'eth-sign-request') return { isFinish: !!message }
    return { isFinish: true, data: readSignRequest(message.cbor) }
  } catch (error) {
    console.log('UR code error: ', error)
    return { isFinish: true }
  }
}

/** A CBOR map with whole numbers as its keys. */
const numbered = (fields: Record<number, unknown>) =>
  new Map(Object.entries(fields).flatMap(([key, value]) => (value === undefined ? [] : [[Number(key), value]])))

/** Signs the very bytes of the request, and only with the key of the account that it names. */
export function signRequest({ tx, Type, chainId, fromAddress, requestId }: URRequest, key: KeyNode): UREncoder {
  if (!tx) throw new Error('The request is no transaction')
  if (!Tools.isSameAddress(evmAddress(key.publicKey), fromAddress))
    throw new Error('The key is not that of the address')
  const signed = secp256k1.sign(keccak_256(tx), key.privateKey, { prehash: false, format: 'recovered' })
  // In the older form v also holds the chain's id (EIP-155)
  const v = (BigInt(signed[0]!) + (Type === 0 ? BigInt(chainId) * 2n + 35n : 0n)).toString(16)
  const signature = concatBytes(signed.subarray(1), hexToBytes(v.length % 2 ? `0${v}` : v))
  const answer = { 1: requestId && new Tagged(TAG.uuid, requestId), 2: signature, 3: AppConfig.AppName }
  return encodeParts('eth-signature', encode(numbered(answer)))
}

/** The public key of m/44'/60'/0', from which the other wallet derives the addresses at 0/i. */
export function accountCode(seed: Uint8Array, name: string): UREncoder {
  const master = HDKey.fromMasterSeed(seed)
  const { publicKey, chainCode, parentFingerprint, depth } = master.derive("m/44'/60'/0'")
  const origin = new Tagged(
    TAG.keyPath,
    numbered({ 1: [44, true, 60, true, 0, true], 2: master.fingerprint, 3: depth }),
  )
  const children = new Tagged(TAG.keyPath, numbered({ 1: [0, false, [], false] }))
  const key = { 3: publicKey, 4: chainCode, 6: origin, 7: children, 8: parentFingerprint, 9: name }
  return encodeParts('crypto-hdkey', encode(numbered(key)))
}
