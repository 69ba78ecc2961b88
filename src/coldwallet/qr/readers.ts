import { readers } from './coder'
import { csWalletQRCoder } from './cold'
import { multisigWalletQRCoder } from './multisig'
import { obWalletQRCoder } from './observe'

// The scanner imports this: messages come only from there, and the first screen does without the codecs

readers.Cold = readers.HD = csWalletQRCoder
readers.OB = obWalletQRCoder
readers.MultisigAccount = multisigWalletQRCoder
