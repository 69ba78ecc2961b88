import { ethV3KeystoreOfHDNode, type KeyNode, privateKeyOfHDNode, publicKeyOfHDNode } from '../chain/keys'

/** The keys of one coin in the forms that people keep. Secrets: for a screen, never for a record or a log. */
export interface CoinKeys {
  publicKey?: string
  privateKey?: string
  /** The text of a keystore file, version 3, under the wallet's password. */
  keyStore?: string
  XMRKeys?: Readonly<Partial<Record<'PublicViewKey' | 'PublicSpendKey' | 'PrivateViewKey' | 'PrivateSpendKey', string>>>
}

/** Coins whose keys aren't one text each have records of their own. */
function ofRecord(record: Readonly<Record<string, unknown>>): CoinKeys {
  const { PublicKeyStr, PrivateKeyStr, PublicKey, PrivateKey, KeyStore } = record
  if (PrivateKeyStr) return present({ publicKey: PublicKeyStr, privateKey: PrivateKeyStr })
  if (PrivateKey) return present({ publicKey: PublicKey, privateKey: PrivateKey, keyStore: KeyStore })
  return { XMRKeys: record }
}

const present = (keys: Readonly<Record<string, unknown>>): CoinKeys =>
  Object.fromEntries(Object.entries(keys).filter(([, text]) => typeof text === 'string' && text !== ''))

export async function keysToBackUp(node: KeyNode, password: string): Promise<CoinKeys> {
  const privateKey = await privateKeyOfHDNode(node)
  if (typeof privateKey === 'object' && privateKey !== null) return ofRecord({ ...privateKey })
  const publicKey = await publicKeyOfHDNode(node)
  // The bare keys are worth showing without it
  const keyStore = await ethV3KeystoreOfHDNode(node, password).catch(() => null)
  return present({ publicKey, privateKey, keyStore: keyStore && JSON.stringify(keyStore) })
}
