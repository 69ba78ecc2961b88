import { Dialog, Input, reduceMotion, type DialogProps } from 'antd-mobile'
import { _t, type AlertButton, type PasswordField } from '@core/globals'
import { UIMgr } from './navigation'
import './kitSetup'

if (globalThis.matchMedia?.('(prefers-reduced-motion: reduce)').matches) reduceMotion()

/** A dialog over the whole app. Back presses its cancel button, or closes a notice. */
function ask(question: Pick<DialogProps, 'title' | 'content' | 'aria-label'>, buttons: AlertButton[]): () => void {
  const cancel = buttons.find(({ style }) => style === 'cancel') ?? (buttons.length === 1 ? buttons[0] : undefined)
  // Back during the way out belongs to the page below: the question has been answered
  const close = () => {
    release()
    dialog.close()
  }
  let isAnswered = false
  const press = (button: AlertButton) => {
    if (isAnswered) return // a second tap, on the way out
    isAnswered = true
    close()
    button.onPress?.()
  }
  const actions = buttons.map((button, key) => ({
    key,
    text: button.text,
    danger: button.style === 'destructive',
    bold: button.style !== 'cancel',
    onClick: () => press(button),
  }))
  const release = UIMgr.onBack({ scene: null, close: () => cancel && press(cancel) })
  const dialog = Dialog.show({ ...question, actions: actions.length > 2 ? actions : [actions] })
  return close
}

export function showAlert(title: string, message?: string, buttons: AlertButton[] = []): void {
  // A long message scrolls, and a keyboard must be able to scroll it
  const content = message && <div tabIndex={0}>{message}</div>
  ask({ title, content, 'aria-label': title || message }, buttons.length > 0 ? buttons : [{ text: _t('common.ok') }])
}

interface TextPrompt {
  title: string
  message?: string
  /** What the field holds at first. */
  value?: string
  /** The name of the field, too. */
  placeholder: string
  isSecret?: boolean
  isNumeric?: boolean
  action?: { text: string; style?: 'destructive' }
}

let isPrompting = false

/**
 * Resolves with the typed text, which may be empty; rejects with "cancel", also when another prompt is open: two taps on
 * one button ask once, and sign once.
 */
export function textPrompt(prompt: TextPrompt): Promise<string> {
  const { title, message, value = '', placeholder, isSecret, isNumeric, action } = prompt
  if (isPrompting) return Promise.reject('cancel')
  isPrompting = true
  const answer = new Promise<string>((resolve, reject) => {
    let typed = value
    const submit = () => {
      close()
      resolve(typed)
    }
    const content = (
      <>
        {message}
        <Input
          type={isSecret ? 'password' : 'text'}
          inputMode={isNumeric ? 'numeric' : undefined}
          autoFocus
          autoComplete={isSecret ? 'current-password' : 'off'}
          aria-label={placeholder}
          placeholder={placeholder}
          data-placeholder={placeholder}
          defaultValue={value}
          onChange={(text) => (typed = text)}
          onEnterPress={submit}
        />
      </>
    )
    const close = ask({ title, content, 'aria-label': title || message }, [
      { text: _t('common.cancel'), style: 'cancel', onPress: () => reject('cancel') },
      { text: _t('common.ok'), ...action, onPress: () => resolve(typed) },
    ])
  })
  const end = () => void (isPrompting = false)
  answer.then(end, end)
  return answer
}

export const passwordPrompt = (
  title = _t('common.inputPassword'),
  message = '',
  field?: PasswordField,
): Promise<string> => textPrompt({ title, message, placeholder: _t('common.password'), isSecret: true, ...field })
