import { QRSignMultiSigTransactionPage } from '@app/base/pages/multisigKeys/QRSignMultiSigTransactionPage'
import { Alert, install, RedEvave } from '@core/globals'
import type { HDWallet } from '@nk/blockchain/wallet/HDWallet'

/** What a partner is asked about a request, and answers with a no unless he agrees, and that his phone has signed. */
export async function signAsPartner(
  wallet: HDWallet,
  signData: unknown,
  password: string,
  agrees = false,
): Promise<string> {
  let outcome = ''
  const before = Alert
  install({ Alert: (_, question, buttons) => ((outcome += question!), buttons!.at(agrees ? -1 : 0)!.onPress!()) })
  RedEvave.WalletMgr.CurrentWallet = wallet
  const page = Object.assign(new QRSignMultiSigTransactionPage({ wallet, signData }), {
    passwordPrompt: async () => password,
    pause: async () => {},
    pushPage: () => void (outcome += 'signed'),
  })
  await page['sign'](page['asked'] as never)
  install({ Alert: before })
  return outcome
}
