import { Dialog, Input, reduceMotion } from 'antd-mobile'
import type { KeyboardEvent, ReactNode } from 'react'
import { _t, type AlertButton, type PasswordField } from '@core/globals'
import { openLayer } from './navigation/layers'
import { UIMgr } from './navigation/navigation'
import { unsavedPassword } from './unsaved'
import './kitSetup'

if (globalThis.matchMedia?.('(prefers-reduced-motion: reduce)').matches) reduceMotion()

interface Question {
  title: string
  message?: string
  /** What the answer is typed into. */
  field?: ReactNode
}

/** What is being asked: two quick taps ask once. */
const asked = new Set<string>()
let lastMessage = 0

/** Screen readers say the message with the title. The kit's dialog has no property for that. */
function describeDialog(message: HTMLElement | null) {
  if (message) message.closest('[role=dialog]')?.setAttribute('aria-describedby', message.id)
}

/** A dialog over the whole app. Back presses its cancel button, or closes a notice. */
export function ask({ title, message, field }: Question, buttons: AlertButton[]): () => void {
  const question = JSON.stringify([title, message, buttons.map(({ text }) => text)])
  if (asked.has(question)) return () => {}
  asked.add(question)
  const cancel = buttons.find(({ style }) => style === 'cancel') ?? (buttons.length === 1 ? buttons[0] : undefined)
  const layer = document.createElement('div')
  layer.className = 'layer question'
  const box = layer.appendChild(document.createElement('div'))
  box.tabIndex = -1
  document.body.append(layer)
  const closeLayer = openLayer(box, true)
  // Back during the way out belongs to the page below: the question has been answered
  const close = () => {
    asked.delete(question)
    release()
    closeLayer()
    // Closed before its first picture, the kit's dialog would never go, and shut off the whole app
    requestAnimationFrame(() => dialog.close())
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
  const release = UIMgr.onBack({ scene: null, isPrompt: !!field, close: () => cancel && press(cancel) })
  const dialog = Dialog.show({
    title,
    content: (message || field) && (
      <>
        {message && (
          // A long message scrolls, and a keyboard must be able to scroll it
          <div id={`message-${++lastMessage}`} ref={describeDialog} tabIndex={field ? undefined : 0}>
            {message}
          </div>
        )}
        {field}
      </>
    ),
    'aria-label': title || message,
    actions: actions.length > 2 ? actions : [actions],
    getContainer: box,
    afterClose: () => layer.remove(),
  })
  return close
}

export function showAlert(title: string, message?: string, buttons: AlertButton[] = []): void {
  ask({ title, message }, buttons.length > 0 ? buttons : [{ text: _t('common.ok') }])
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
  maxLength?: number
  action?: { text: string; style?: 'destructive' }
}

let isPrompting = false

/**
 * Resolves with the typed text, which may be empty; rejects with "cancel", also when another prompt is open: two taps on
 * one button ask once, and sign once.
 */
export function textPrompt(prompt: TextPrompt): Promise<string> {
  const { title, message, value = '', placeholder, isSecret, isNumeric, maxLength, action } = prompt
  if (isPrompting) return Promise.reject('cancel')
  isPrompting = true
  const answer = new Promise<string>((resolve, reject) => {
    let typed = value
    const submit = (event: KeyboardEvent) => {
      event.preventDefault() // or it would press the button that gets the focus back
      close()
      resolve(typed)
    }
    const field = (
      <Input
        {...(isSecret ? unsavedPassword : { type: 'text', autoComplete: 'off' })}
        inputMode={isNumeric ? 'numeric' : undefined}
        maxLength={maxLength}
        autoFocus
        aria-label={placeholder}
        placeholder={placeholder}
        data-placeholder={placeholder}
        defaultValue={value}
        onChange={(text) => (typed = text)}
        onEnterPress={submit}
      />
    )
    const close = ask({ title, message, field }, [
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
