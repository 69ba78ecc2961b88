import { Delete } from 'lucide-react'
import { useEffect, useEffectEvent, useImperativeHandle, useLayoutEffect, useRef, useState, type Ref } from 'react'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import { _t } from '@core/globals'
import { usePage } from './BasePage'
import { Layer } from './navigation/Layer'
import { focusFirst } from './navigation/layers'
import { useBack, useIsOnTop } from './navigation/navigation'

export const RESULT = { PINCODEVIEW_SUCCESS: 0, PINCODEVIEW_CANCEL: 1, PINCODEVIEW_FORGET: 2 } as const
type Result = (typeof RESULT)[keyof typeof RESULT]

export interface PinPadOptions {
  title?: string
  showCancelBtn?: boolean
  showForgetBtn?: boolean
  /** A tap beside the card cancels. */
  maskCancel?: boolean
  /** Gets the six digits with a success. The pad stays open until it is hidden. */
  callback?(result: Result, pin?: string): void
}

export interface PinCodePad {
  showInputPinCodeView(options?: PinPadOptions): void
  hideInputPinCodeView(): void
  /** Before a PIN is set, removed or forgotten. Rejects without a reason: the user knows it by then. */
  verifyWalletAccountPassword(wallet: WalletAccount): Promise<void>
}

const LENGTH = 6

interface Props {
  ref: Ref<PinCodePad>
  /** Fills the screen, or darkens the page behind it. Without a look the pad leaves the bar, which leads to other wallets. */
  look?: 'full' | 'dims'
}

/** Takes a PIN of six digits and hands it over: whoever opens the pad knows whether it is right. */
export function PinCodeView({ ref, look }: Props) {
  const page = usePage()
  const [options, setOptions] = useState<PinPadOptions | null>(null)
  const [typed, setTyped] = useState('')
  const open = (next: PinPadOptions | null) => {
    setTyped('')
    setOptions(next)
  }
  useImperativeHandle(ref, () => ({
    showInputPinCodeView: (next = {}) => open(next),
    hideInputPinCodeView: () => open(null),
    async verifyWalletAccountPassword(wallet) {
      if (wallet.WalletType !== 'DUD') return void (await wallet.verifyWalletAccountPassword())
      const { readCard } = await import('./readCard') // the first screen does without
      const busy = _t('bindZEVaduWalletPage.scanButton')
      const isOwner = await readCard(page, 'CardWalletPwCorrect', busy, (reader, listener) =>
        reader.startVerifyNFCCardPassword(wallet.WalletID, listener),
      )
      page.hideActivityToast()
      if (!isOwner) return Promise.reject()
    },
  }))

  const {
    title = _t('settingPage.inputPinCode'),
    showCancelBtn = true,
    showForgetBtn,
    maskCancel,
    callback,
  } = options ?? {}
  const cancel = () => {
    open(null)
    callback?.(RESULT.PINCODEVIEW_CANCEL)
  }
  const press = (digit: string) => {
    const pin = typed + digit
    setTyped(pin)
    if (pin.length < LENGTH) return
    callback?.(RESULT.PINCODEVIEW_SUCCESS, pin)
    setTyped('')
  }
  const goBack = () => setTyped(typed.slice(0, -1))
  const isOpen = options !== null
  useBack(isOpen && showCancelBtn, cancel)

  const pad = useRef<HTMLDivElement>(null)
  const isLock = useIsOnTop() && !look && isOpen
  useLayoutEffect(() => {
    const tabBar = document.querySelector<HTMLElement>('.tab-bar')
    if (!isLock || !tabBar) return
    tabBar.inert = true // the pad lies over it
    focusFirst(pad.current)
    return () => void (tabBar.inert = false)
  }, [isLock])

  const typeKey = useEffectEvent(({ key, ctrlKey, altKey, metaKey, repeat }: KeyboardEvent) => {
    if (ctrlKey || altKey || metaKey || repeat || !pad.current || pad.current.closest('[inert]')) return
    if (/^\d$/.test(key)) press(key)
    else if (key === 'Backspace') goBack()
  })
  useEffect(() => {
    if (!isOpen) return
    const listener = (event: KeyboardEvent) => typeKey(event)
    addEventListener('keydown', listener)
    return () => removeEventListener('keydown', listener)
  }, [isOpen])
  if (!options) return null

  const forget = (
    <button type="button" className="text" onClick={() => callback?.(RESULT.PINCODEVIEW_FORGET)}>
      {_t('settingPage.forgetPinCode')}
    </button>
  )
  const cancelKey = (
    <button type="button" className="text" onClick={cancel}>
      {_t('common.cancel')}
    </button>
  )
  const card = (
    <div ref={pad} className="pin-pad" role="dialog" aria-label={title} tabIndex={-1}>
      <h2 aria-live="polite">{title}</h2>
      <div className="digits">
        <span className="heard" role="status">{`${typed.length} / ${LENGTH}`}</span>
        {Array.from({ length: LENGTH }, (_, i) => (
          <i key={i} aria-hidden className={i < typed.length ? 'on' : i === typed.length ? 'next' : undefined}>
            {i === typed.length - 1 && typed[i]}
          </i>
        ))}
      </div>
      <div className="keys">
        {Array.from('123456789', (digit) => (
          <button key={digit} type="button" onClick={() => press(digit)}>
            {digit}
          </button>
        ))}
        {showCancelBtn ? cancelKey : showForgetBtn ? forget : <span />}
        <button type="button" onClick={() => press('0')}>
          0
        </button>
        <button type="button" className="text" aria-label={_t('common.delete')} onClick={goBack}>
          <Delete />
        </button>
        {showCancelBtn && showForgetBtn && <div className="wide">{forget}</div>}
      </div>
    </div>
  )
  if (!look) return <div className="pin-mask">{card}</div>
  return (
    <Layer
      className={`pin-mask ${look}`}
      onClick={({ target, currentTarget }) => target === currentTarget && maskCancel && look === 'dims' && cancel()}
    >
      {card}
    </Layer>
  )
}
