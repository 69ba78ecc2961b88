/*
 * Collects a six-digit PIN on an on-screen pad and hands it to whoever opened the pad, without
 * comparing it with anything. A page drives it through the ref: the options object it passes is
 * also the open state, and its callback receives a cancel, a forget or a success with the digits.
 * Screen keys and a hardware keyboard feed the same two functions, so both edit one typed string.
 * The ref also offers an owner check that works without the pad, by wallet password or by key
 * card.
 */
import { Delete } from 'lucide-react'
import {
  useEffect,
  useEffectEvent,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
  useState,
  type Ref,
  type RefObject,
} from 'react'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import { _t } from '@core/globals'
import { type Page, usePage } from './BasePage'
import { Layer } from './navigation/Layer'
import { focusFirst } from './navigation/layers'
import { useBack, useIsOnTop } from './navigation/navigation'

/**
 * Success is 0 and therefore falsy, so a callback has to compare with these constants instead of
 * testing the result for truth.
 */
export const RESULT = { PINCODEVIEW_SUCCESS: 0, PINCODEVIEW_CANCEL: 1, PINCODEVIEW_FORGET: 2 } as const
type Result = (typeof RESULT)[keyof typeof RESULT]

export interface PinPadOptions {
  title?: string
  /**
   * Counts as true when left out. False also stops the way back from cancelling.
   */
  showCancelBtn?: boolean
  /**
   * The forget key takes the cancel key's place when that is hidden, and otherwise gets a wide row
   * of its own below.
   */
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

/** Takes a PIN of six digits. The page that opens the pad checks it. */
export function PinCodeView({ ref, look }: Props) {
  const page = usePage()
  const [options, setOptions] = useState<PinPadOptions | null>(null)
  const [typed, setTyped] = useState('')
  // Opening and closing both empty the digits, so a half-typed PIN never carries over to the next
  // opening.
  const open = (next: PinPadOptions | null) => {
    setTyped('')
    setOptions(next)
  }
  useImperativeHandle(ref, () => ({
    showInputPinCodeView: (next = {}) => open(next),
    hideInputPinCodeView: () => open(null),
    verifyWalletAccountPassword: (wallet) => verifyOwner(page, wallet),
  }))

  const { title = _t('settingPage.inputPinCode'), showCancelBtn = true, showForgetBtn } = options ?? {}
  // Closes before it calls back, so a callback that opens the pad again has the last word on the
  // state.
  const cancel = () => {
    open(null)
    options?.callback?.(RESULT.PINCODEVIEW_CANCEL)
  }
  // With "12345" typed, a press of 6 makes "123456" and reports it at once; a shorter PIN is only
  // stored.
  const press = (digit: string) => {
    const pin = typed + digit
    setTyped(pin)
    if (pin.length < LENGTH) return
    options?.callback?.(RESULT.PINCODEVIEW_SUCCESS, pin)
    // The pad may still be open for another try, which has to start from no digits.
    setTyped('')
  }
  const goBack = () => setTyped(typed.slice(0, -1))
  const isOpen = options !== null
  const pad = useRef<HTMLDivElement>(null)
  useBack(isOpen && showCancelBtn, cancel)
  useTabBarOff(pad, useIsOnTop() && !look && isOpen)
  useKeyboard(pad, isOpen, { press, goBack })
  // Stays below the hooks, which React needs in the same order on every render, open or closed.
  if (!options) return null

  const forget = showForgetBtn && (
    <TextKey label={_t('settingPage.forgetPinCode')} onClick={() => options.callback?.(RESULT.PINCODEVIEW_FORGET)} />
  )
  const card = (
    <div ref={pad} className="pin-pad" role="dialog" aria-label={title} tabIndex={-1}>
      <h2 aria-live="polite">{title}</h2>
      <Digits typed={typed} />
      <div className="keys">
        {Array.from('123456789', (digit) => (
          <button key={digit} type="button" onClick={() => press(digit)}>
            {digit}
          </button>
        ))}
        {showCancelBtn ? <TextKey label={_t('common.cancel')} onClick={cancel} /> : forget || <span />}
        <button type="button" onClick={() => press('0')}>
          0
        </button>
        <button type="button" className="text" aria-label={_t('common.delete')} onClick={goBack}>
          <Delete />
        </button>
        {showCancelBtn && forget && <div className="wide">{forget}</div>}
      </div>
    </div>
  )
  if (!look) return <div className="pin-mask">{card}</div>
  // Without a look, or with the full one, maskCancel has no effect.
  const closes = options.maskCancel && look === 'dims'
  return (
    <Layer
      className={`pin-mask ${look}`}
      onClick={({ target, currentTarget }) => target === currentTarget && closes && cancel()}
    >
      {card}
    </Layer>
  )
}

const TextKey = ({ label, onClick }: { label: string; onClick(): void }) => (
  <button type="button" className="text" onClick={onClick}>
    {label}
  </button>
)

/** The last digit shows until the next one comes. */
const Digits = ({ typed }: { typed: string }) => (
  <div className="digits">
    <span className="spoken" role="status">{`${typed.length} / ${LENGTH}`}</span>
    {Array.from({ length: LENGTH }, (_, i) => (
      <i key={i} aria-hidden className={i < typed.length ? 'on' : i === typed.length ? 'next' : undefined}>
        {i === typed.length - 1 && typed[i]}
      </i>
    ))}
  </div>
)

/** By the wallet's password; a key card's is checked by the card. */
async function verifyOwner(page: Page, wallet: WalletAccount): Promise<void> {
  // A rejection from the wallet passes through to the caller; whatever it resolves with is
  // dropped.
  if (wallet.WalletType !== 'DUD') return void (await wallet.verifyWalletAccountPassword())
  const { readCard } = await import('./readCard') // the first screen does without
  const busy = _t('bindZEVaduWalletPage.scanButton')
  const isOwner = await readCard(page, 'CardWalletPwCorrect', busy, (reader, listener) =>
    reader.startVerifyNFCCardPassword(wallet.WalletID, listener),
  )
  page.hideActivityToast()
  // A negative answer becomes a rejection, so callers learn the outcome by awaiting alone.
  if (!isOwner) return Promise.reject()
}

/** While the pad lies over it. */
function useTabBarOff(pad: RefObject<HTMLElement | null>, isOff: boolean): void {
  // A layout effect runs before the browser paints, when the pad's ref is already set. Its cleanup
  // gives the bar back when the pad closes, is covered or unmounts.
  useLayoutEffect(() => {
    const tabBar = document.querySelector<HTMLElement>('.tab-bar')
    if (!isOff || !tabBar) return
    tabBar.inert = true
    focusFirst(pad.current)
    return () => void (tabBar.inert = false)
  }, [pad, isOff])
}

function useKeyboard(
  pad: RefObject<HTMLElement | null>,
  isOpen: boolean,
  { press, goBack }: { press(digit: string): void; goBack(): void },
): void {
  // An effect event sees the latest render's press and goBack. A plain closure from the opening
  // render would keep adding to an empty string.
  const typeKey = useEffectEvent(({ key, ctrlKey, altKey, metaKey, repeat }: KeyboardEvent) => {
    // Shortcuts such as Ctrl+1 are left alone, a held key counts once, and a pad inside an inert
    // element takes no keys.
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
}
