import { readers } from './coder'
import { csWalletQRCoder } from './cold'
import { multisigWalletQRCoder } from './multisig'
import { obWalletQRCoder } from './observe'

// Registers the codecs. Only the scanner imports this, so the first screen does without them

readers.Cold = readers.HD = csWalletQRCoder
readers.OB = obWalletQRCoder
readers.MultisigAccount = multisigWalletQRCoder
