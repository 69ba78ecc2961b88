import { _t } from '@core/globals'
import { isKey1PasswordValid } from '@nk/blockchain/card/record'
import { TextInputA } from '../../ui/controls'
import { cardNumber } from '../../ui/figures'
import { plainDigits } from '../../ui/amount'
import { MnemonicCards } from '../wallet/BackupMnemonicPage'
import './cardWallet.css'

interface Props {
  label: string
  value: string
  disabled?: boolean
  onChange(digits: string): void
}

/** Six digits, in sight: there is no second field to confirm them. */
export const CardPasswordField = ({ label, value, disabled, onChange }: Props) => (
  <div className="card-password">
    <TextInputA
      label={label}
      placeholder={_t('bindZEVaduWalletPage.key1Password')}
      inputMode="numeric"
      autoComplete="off"
      maxLength={6}
      value={value}
      disabled={disabled}
      onChangeText={(text) => onChange(plainDigits(text).replace(/\D/g, ''))}
      wrong={!!value && !isKey1PasswordValid(value) && _t('createDUDWalletPage.passwordErrorMsg')}
    />
  </div>
)

export const CardNumberLine = ({ label, CardID }: { label: string; CardID: string }) => (
  <p className="card info card-number">
    {label}: <b>{cardNumber(CardID)}</b>
  </p>
)

/** The words of a new card, and what they are good for. */
export const CardWords = ({ Mnemonic }: { Mnemonic: string }) => (
  <>
    <MnemonicCards Mnemonic={Mnemonic} />
    <div className="card info">
      <p>{_t('createWalletPage.copyMnemonicAttention')}</p>
      <p>{_t('createDUDWalletPage.wordsAreNotEnough')}</p>
    </div>
  </>
)
