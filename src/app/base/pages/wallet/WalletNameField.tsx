import { TextInputA } from '../../ui/controls'

/** Whoever holds the phone could else have a wallet's name ask for money. */
export const LONGEST_NAME = 20

interface Props {
  label: string
  /** Makes room for the user's own name, and comes back when there is none. */
  suggested: string
  value: string
  onChange(name: string): void
}

export const WalletNameField = ({ label, suggested, value, onChange }: Props) => (
  <TextInputA
    label={label}
    placeholder={label}
    value={value}
    maxLength={LONGEST_NAME}
    autoComplete="off"
    onChangeText={onChange}
    onFocus={() => value === suggested && onChange('')}
    onBlur={() => !value.trim() && onChange(suggested)}
  />
)
