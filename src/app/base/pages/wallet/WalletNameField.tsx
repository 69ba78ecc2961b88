import { RedEvave } from '@core/globals'
import { TextInputA } from '../../ui/controls'

/** The name itself, or with the first number that no wallet has yet: of two alike, one could pass for the other. */
export function freeWalletName(name: string): string {
  const taken = new Set(RedEvave.WalletMgr.WalletAccounts.map(({ Name }) => Name))
  let free = name
  for (let n = 2; taken.has(free); n++) free = `${name} ${n}`
  return free
}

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
    onBlur={() => !value && onChange(suggested)}
  />
)
