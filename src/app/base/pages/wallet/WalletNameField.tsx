import { TextInputA } from '../../ui/controls'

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
    maxLength={20}
    autoComplete="off"
    onChangeText={onChange}
    onFocus={() => value === suggested && onChange('')}
    onBlur={() => !value.trim() && onChange(suggested)}
  />
)
