import { Button } from 'antd-mobile'
import { ScanLine } from 'lucide-react'
import { APP_EVENT } from '@core/events'
import { _t } from '@core/globals'
import { type Localized, NorvikQRCoder, type ParsedMessage } from '@coldwallet/qr/coder'
import type { Page } from '../../ui/BasePage'
import { IconButton } from '../../ui/controls'

// What the pages share that begin with a code of the device

export interface DeviceCodeProps {
  /** The code, where the wallet tab has scanned it. */
  inputQRData?: ParsedMessage | null
}
type WrongCode = 'CSWalletOTA.notOtaQRCode' | 'CSWalletGV.notGvQRCode' | 'getXMRMixinUtxo.notMixinQRCode'

/** Hands on each scanned message with that action. A device's other messages get an alert. */
export function awaitDeviceCode(
  page: Page,
  action: string,
  wrong: WrongCode,
  take: (code: ParsedMessage) => void,
): void {
  page.addEvent(APP_EVENT.scanNorvikFormatQRCode, (message) => {
    const code = NorvikQRCoder.parseData(message)
    if (!code) return
    page.runInCurrentScene(() => (code.action === action ? take(code) : page.showAlert(_t(wrong), _t(`${wrong}Msg`))))
  })
}

type Field = 'WalletModel' | 'VerifyCode' | 'MixinNumber' | 'Utxos'

/** Null unless the code can be read and is of the kind that has this field. */
export async function readDeviceCode<F extends Field>(code: ParsedMessage, field: F) {
  const read = await NorvikQRCoder.localizationCSWalletQRCode(code).catch(() => null)
  return read && field in read ? (read as Extract<Localized, Record<F, unknown>>) : null
}

interface ScanProps {
  label: string
  onPress(): void
}
export const ScanButton = ({ label, onPress }: ScanProps) => (
  <Button color="primary" onClick={onPress}>
    <ScanLine />
    {label}
  </Button>
)
/** For the bar. */
export const ScanIcon = (props: ScanProps) => <IconButton icon={ScanLine} {...props} />
