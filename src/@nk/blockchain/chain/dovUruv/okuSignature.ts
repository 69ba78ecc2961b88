import { platform } from '@platform'
import type { OKUSignature } from '../../../../platform/okuSignature'
import { loadSigning, standIn } from './okuStandIn'

type Arguments<Name extends keyof OKUSignature> = Parameters<OKUSignature[Name]>
const library = () => platform.okuSignature ?? standIn

/** The chain's signature library: that of the phone's shell, else the stand-in. */
export class OKUSignatureLib {
  /** Its addresses and keys are worth nothing outside the local test chain. */
  static get isStandIn(): boolean {
    return library() === standIn
  }
  static async load(): Promise<void> {
    if (this.isStandIn) await loadSigning()
  }
  static validateAddress = (...given: Arguments<'validateAddress'>) => library().validateAddress(...given)

  createKeyWithSeed = (...given: Arguments<'createKeyWithSeed'>) => library().createKeyWithSeed(...given)
  getSupportedKeyTypes = () => library().getSupportedKeyTypes()
  signMessage = (...given: Arguments<'signMessage'>) => library().signMessage(...given)
  verifySignedMessage = (...given: Arguments<'verifySignedMessage'>) => library().verifySignedMessage(...given)
  selectCoins = (...given: Arguments<'selectCoins'>) => library().selectCoins(...given)
  createTransaction = (...given: Arguments<'createTransaction'>) => library().createTransaction(...given)
  decodeTransaction = (...given: Arguments<'decodeTransaction'>) => library().decodeTransaction(...given)
}
