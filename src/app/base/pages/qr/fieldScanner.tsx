import { ClipboardPaste, ScanLine } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { _t, Alert } from '@core/globals'
import { platform } from '@platform'
import type { Page } from '../../ui/BasePage'
import { IconButton } from '../../ui/controls'
import type { CommonScanResult } from './QRCodeCommonScannerPage'
import './fieldScanner.css'

type Take = (text: string) => void

/** For a page with several fields: a scanned text goes to the field that asked, however often the page is redrawn. */
export class FieldScanner {
  private waiting: Take | null = null

  constructor(private readonly page: Page) {}

  scan(take: Take): void {
    this.waiting = take
    this.page.pushPage('QRCodeCommonScannerPage')
  }
  /** For the page's `componentDidUpdate`. */
  update(before: CommonScanResult, now: CommonScanResult): void {
    if (now.forceUpdateNumber === before.forceUpdateNumber) return
    const take = this.waiting
    this.waiting = null
    if (now.QRCodeCommonScanData) take?.(now.QRCodeCommonScanData)
  }
}

/** After a tap on "Paste". Null, as the user then reads, where the clipboard holds no text or the app may not look. */
export async function copiedText(): Promise<string | null> {
  const text = await platform.clipboard.read().catch(() => '')
  if (text.trim()) return text
  Alert(_t('common.pasteFailed'))
  return null
}

/** Hands over what the clipboard holds. The browser may first ask whether the app may look: what is typed meanwhile stays. */
export function usePaste(value: string, onPaste: Take): () => Promise<void> {
  const latest = useRef(value)
  useEffect(() => void (latest.current = value))
  return async () => {
    const text = await copiedText()
    if (text !== null && latest.current === value) onPaste(text)
  }
}

interface Props {
  /** The field's name: it tells the buttons of several fields apart. */
  label: string
  value: string
  scanner: FieldScanner
  onPaste: Take
  onScan: Take
}

/** Fill a field from the clipboard or from a code. */
export function FieldButtons({ label, value, scanner, onPaste, onScan }: Props) {
  const paste = usePaste(value, onPaste)
  return (
    <span className="field-buttons">
      <IconButton icon={ClipboardPaste} label={`${_t('common.paste')}: ${label}`} onPress={() => void paste()} />
      <IconButton
        icon={ScanLine}
        label={`${_t('scanQRCodePage.QRCode')}: ${label}`}
        onPress={() => scanner.scan(onScan)}
      />
    </span>
  )
}
