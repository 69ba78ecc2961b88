import { useState } from 'react'
import { _t } from '@core/globals'
import { plainAddress } from '@core/plainAddress'
import { usePage } from '../../ui/BasePage'
import { TextInputA } from '../../ui/controls'
import { ToastPosition } from '../../ui/overlay'
import { FieldButtons, type FieldScanner } from './fieldScanner'

interface Props {
  label: string
  value: string
  onChange(address: string): void
  isAddress(text: string): boolean
  scanner: FieldScanner
}

/** An address that is typed, pasted or scanned. Pasting something else empties the field; scanning it changes nothing. */
export function AddressField({ label, value, onChange, isAddress, scanner }: Props) {
  const page = usePage()
  const [isTyping, setTyping] = useState(false)
  const onPaste = (text: string) => {
    const address = plainAddress(text)
    if (isAddress(address)) return onChange(address)
    onChange('')
    page.toastMessage(_t('paymentETHPage.scanUnknownQRCode'))
  }
  const onScan = (text: string) => {
    const address = plainAddress(text)
    if (!isAddress(address))
      return page.showAlert(_t('paymentETHPage.scanUnknownQRCode'), _t('paymentETHPage.scanUnknownQRCodeMsg'))
    onChange(address)
    page.toastMessage(_t('paymentETHPage.scanGetAddress'), 1000, ToastPosition.CENTER)
  }
  return (
    <div onFocus={() => setTyping(true)} onBlur={() => setTyping(false)}>
      <TextInputA
        label={label}
        multiline
        value={value}
        onChangeText={(text) => onChange(plainAddress(text))}
        wrong={!!value && !isTyping && !isAddress(value) && _t('paymentETHPage.invalidAddress')}
        end={<FieldButtons {...{ label, value, scanner, onPaste, onScan }} />}
      />
    </div>
  )
}
