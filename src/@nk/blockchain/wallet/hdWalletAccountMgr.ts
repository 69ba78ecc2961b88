import { RedEvave } from '@core/globals'
import { Tools } from '@core/tools'
import { HDWallet } from './HDWallet'

export interface HDWalletInfo {
  readonly Name: string
  readonly Mnemonic: { readonly str: string; readonly language: string }
  readonly Password: string
  readonly PasswordType?: string
  /** Only where the password is a PIN. */
  readonly Passphrase?: string
  readonly AccountIndex?: number
  readonly Testnet?: number
  /** The user entered known words. */
  readonly isImported?: boolean
  readonly isNotCreateDefaultCoin?: boolean
  readonly Remarks?: string
}

export class hdWalletAccountMgr {
  async createHDWallet(info: HDWalletInfo): Promise<HDWallet> {
    const { Name, Mnemonic, Password, AccountIndex = 0, Testnet = 0, Remarks } = info
    if (!Name || !Mnemonic?.str || !Password) throw new Error('Miss input parameters!!')
    const { str, language: MnemonicLanguage } = Mnemonic
    if (!HDWallet.isValidMnemonic(str, MnemonicLanguage)) throw new Error('The mnemonic is invalid')
    await Tools.stretchAside(Password)

    const wallet = new HDWallet({
      Name,
      UID: `${Testnet}${Tools.genUUID(23)}`,
      MnemonicLanguage,
      AccountIndex,
      Mnemonic: HDWallet.EncryptMnemonicData(str, Password),
      PasswordHash: HDWallet.EncryptPasswordHash(Password),
      ...passwordFields(info),
      ...(info.isImported ? { Unproven: true } : { isCreateByMySelf: true }),
      Remarks,
    })
    try {
      await RedEvave.WalletMgr.noteComing(wallet.WalletID)
      if (!info.isNotCreateDefaultCoin) await wallet.createDefaultCoinToHDWallet(Password)
      if (!(await wallet.saveWhole())) throw new Error('The wallet could not be saved')
      return wallet
    } catch (error) {
      wallet.discard()
      throw error
    }
  }
}

function passwordFields({ Mnemonic, Password, PasswordType, Passphrase = '', AccountIndex = 0 }: HDWalletInfo) {
  const { PIN, Passphrase: isPassphrase } = HDWallet.tPasswordType
  const tag = (passphrase: string) => HDWallet.generateUniqueTag(Mnemonic.str, passphrase, AccountIndex)
  if (PasswordType === isPassphrase) return { PasswordType, UniqueTag: tag(Password) }
  if (PasswordType !== PIN) return {}
  const stored = Passphrase ? { Passphrase: HDWallet.EncryptPassphraseData(Passphrase, Password) } : {}
  return { PasswordType, UniqueTag: tag(Passphrase), ...stored }
}
