import { Input } from 'antd-mobile'
import { ScanLine } from 'lucide-react'
import { useEffect, useImperativeHandle, useRef, useState, type KeyboardEvent, type Ref } from 'react'
import { APP_EVENT } from '@core/events'
import { _t } from '@core/globals'
import { plainAddress } from '@core/plainAddress'
import { isValidatdAduriAddress } from '@nk/blockchain/chain/blockchainTools'
import { platform } from '@platform'
import { useAppEvent, usePage } from '../../ui/BasePage'
import { IconButton } from '../../ui/controls'
import { UIMgr } from '../../ui/navigation/navigation'
import { ask } from '../../ui/prompts'
import { usePaste } from '../qr/fieldScanner'
import './coinManagement.css'

interface Question {
  /** Only an address of this chain is offered from the clipboard. */
  readonly aimChain: string
  /** Gets the text unchecked. */
  onSubmit(text: string): void
}
export interface AddressPrompt {
  show(question: Question): void
}

function addressOn(chain: string, copied: string | null): string | null {
  const text = plainAddress(copied ?? '')
  return text && isValidatdAduriAddress(chain, text) ? text : null
}

/** Asks for an address: typed, pasted or scanned. The text stays from one showing to the next. */
export function AddressInputPrompt({
  ref,
  title,
  placeholder,
}: {
  ref: Ref<AddressPrompt>
  title: string
  placeholder: string
}) {
  const page = usePage()
  const typed = useRef('')
  const isFirstShowing = useRef(true)
  /** The chain whose address is being scanned. */
  const scannedChain = useRef('')

  useImperativeHandle(ref, () => ({
    show({ aimChain, onSubmit }) {
      scannedChain.current = ''
      const submit = () => onSubmit(typed.current)
      const field = (
        <AddressField
          chain={aimChain}
          placeholder={placeholder}
          typed={typed.current}
          onChange={(text) => void (typed.current = text)}
          takesCopied={isFirstShowing.current}
          onEnter={(event) => {
            event.preventDefault() // or it would press the button that gets the focus back
            close()
            submit()
          }}
          onScan={() => {
            close()
            page.pushPage('qrCodeScanner', { aimQRCodeType: 'scanString' })
            scannedChain.current = aimChain
          }}
        />
      )
      isFirstShowing.current = false
      const close = ask({ title, field }, [
        { text: _t('common.cancel'), style: 'cancel' },
        { text: _t('common.ok'), onPress: submit },
      ])
    },
  }))

  useAppEvent(APP_EVENT.scanQRCodeString, (text) => {
    const chain = scannedChain.current
    if (!chain) return
    scannedChain.current = ''
    typed.current = plainAddress(text)
    const isAddress = isValidatdAduriAddress(chain, typed.current)
    page.toastMessage(_t(isAddress ? 'manageOBWalletCoinPage.scanned' : 'paymentETHPage.scanUnknownQRCode'), 2500)
  })
  // Back without a code: what is scanned later is meant for another page. A scanner closes right before it tells its text
  useEffect(() => {
    const forget = () => page.runInCurrentScene(() => (scannedChain.current = ''))
    return UIMgr.subscribe(() => queueMicrotask(forget))
  }, [page])
  return null
}

interface FieldProps {
  chain: string
  placeholder: string
  typed: string
  onChange(text: string): void
  /** Starts with the address on the clipboard. */
  takesCopied: boolean
  onEnter(event: KeyboardEvent): void
  onScan(): void
}
function AddressField({ chain, placeholder, typed, onChange, takesCopied, onEnter, onScan }: FieldProps) {
  const [value, setValue] = useState(typed)
  const [canPaste, setCanPaste] = useState(false)
  useEffect(() => onChange(value), [onChange, value])
  useEffect(() => {
    void platform.clipboard.peek().then((text) => {
      const address = addressOn(chain, text)
      setCanPaste(text === null || address !== null) // where the app may not look unasked, the tap asks
      if (address && takesCopied) setValue((before) => before || address)
    })
  }, [chain, takesCopied])

  const paste = usePaste(value, (text) => {
    const address = addressOn(chain, text)
    setCanPaste(address !== null)
    setValue(address ?? '')
  })
  return (
    <div className="address-prompt">
      <Input
        autoFocus
        autoComplete="off"
        autoCapitalize="none"
        autoCorrect="off"
        aria-label={placeholder}
        placeholder={placeholder}
        value={value}
        onChange={(text) => setValue(plainAddress(text))}
        onEnterPress={onEnter}
      />
      {canPaste && (
        <button type="button" className="link" onClick={() => void paste()}>
          {_t('common.paste')}
        </button>
      )}
      <IconButton icon={ScanLine} label={_t('scanQRCodePage.QRCode')} onPress={onScan} />
    </div>
  )
}
