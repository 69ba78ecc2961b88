import { Dialog, Input } from 'antd-mobile'
import { ScanLine } from 'lucide-react'
import { useEffect, useImperativeHandle, useRef, useState, type Ref } from 'react'
import { APP_EVENT } from '@core/events'
import { _t } from '@core/globals'
import { isValidatdAduriAddress } from '@nk/blockchain/chain/blockchainTools'
import { platform } from '@platform'
import { useAppEvent, usePage } from '../../ui/BasePage'
import { IconButton } from '../../ui/controls'
import { UIMgr, useBack } from '../../ui/navigation'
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

async function addressOn(chain: string, clipboard: Promise<string | null>): Promise<string | null> {
  const text = (await clipboard.catch(() => null))?.trim()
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
  const [question, setQuestion] = useState<Question | null>(null)
  const [value, setValue] = useState('')
  const [canPaste, setCanPaste] = useState(false)
  const isFirstShowing = useRef(true)
  const waitsForScan = useRef(false)

  async function checkPasteButton(chain: string, fills: boolean) {
    const text = await platform.clipboard.peek()
    const address = await addressOn(chain, Promise.resolve(text))
    setCanPaste(text === null || address !== null) // where the app may not look unasked, the tap asks
    if (address && fills) setValue((typed) => typed || address)
  }
  useImperativeHandle(ref, () => ({
    show(next) {
      waitsForScan.current = false
      void checkPasteButton(next.aimChain, isFirstShowing.current)
      isFirstShowing.current = false
      setQuestion(next)
    },
  }))

  const close = () => setQuestion(null)
  useBack(question !== null, close)
  const submit = () => {
    close()
    question?.onSubmit(value)
  }
  const paste = async () => {
    const address = await addressOn(question?.aimChain ?? '', platform.clipboard.read())
    setCanPaste(address !== null)
    setValue(address ?? '')
  }

  const scan = () => {
    close()
    page.pushPage('qrCodeScanner', { aimQRCodeType: 'scanString' })
    waitsForScan.current = true
  }
  useAppEvent(APP_EVENT.scanQRCodeString, (text) => {
    if (!waitsForScan.current) return
    waitsForScan.current = false
    setValue(text)
    page.toastMessage(_t('manageOBWalletCoinPage.scanned'), 2500)
  })
  // Back without a code: what is scanned later is meant for another page
  useEffect(() => UIMgr.subscribe(() => page.runInCurrentScene(() => (waitsForScan.current = false))), [page])

  return (
    <Dialog
      visible={question !== null}
      destroyOnClose
      title={title}
      aria-label={title}
      content={
        <div className="address-prompt">
          <Input
            autoFocus
            autoComplete="off"
            autoCapitalize="none"
            autoCorrect="off"
            aria-label={placeholder}
            placeholder={placeholder}
            value={value}
            onChange={(text) => setValue(text.trim())}
            onEnterPress={submit}
          />
          {canPaste && (
            <button type="button" className="link" onClick={() => void paste()}>
              {_t('common.paste')}
            </button>
          )}
          <IconButton icon={ScanLine} label={_t('scanQRCodePage.QRCode')} onPress={scan} />
        </div>
      }
      actions={[
        [
          { key: 'cancel', text: _t('common.cancel'), onClick: close },
          { key: 'ok', text: _t('common.ok'), bold: true, onClick: submit },
        ],
      ]}
    />
  )
}
