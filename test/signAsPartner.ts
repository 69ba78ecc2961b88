import { QRSignMultiSigTransactionPage } from '@app/base/pages/multisigKeys/QRSignMultiSigTransactionPage'
import { Alert, install, RedEvave } from '@core/globals'
import type { HDWallet } from '@nk/blockchain/wallet/HDWallet'

/** What a partner is asked about a request, and answers with a no, or that his phone has signed. */
export async function signAsPartner(wallet: HDWallet, signData: unknown, password: string): Promise<string> {
  let outcome = ''
  const before = Alert
  install({ Alert: (_, question, buttons) => ((outcome = question!), buttons![0]!.onPress!()) })
  RedEvave.WalletMgr.CurrentWallet = wallet
  const page = Object.assign(new QRSignMultiSigTransactionPage({ signData }), {
    passwordPrompt: async () => password,
    pause: async () => {},
    pushPage: () => void (outcome = 'signed'),
  })
  await page['sign'](page['asked'] as never)
  install({ Alert: before })
  return outcome
}
