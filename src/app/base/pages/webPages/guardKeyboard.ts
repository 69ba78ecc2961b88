/**
 * A foreign frame can take the focus at any time, even when hidden or inert, and read what is typed for the wallet.
 * Taking it back is a race for every key, so `expel` has to close the frame. Returns what ends the guard.
 */
export function guardKeyboard(place: HTMLElement, expel: () => void): () => void {
  let field: HTMLElement | null = null

  function remember({ target }: FocusEvent) {
    field = target instanceof Element ? target.closest<HTMLElement>('input, textarea, .pin-pad') : null
  }
  function check() {
    if (!place.contains(document.activeElement)) return
    const isTyping = field?.isConnected && !field.closest('[inert]')
    // Where nothing covers the frame, the user may have tapped it
    const isCovered = place.closest('[inert]') || field?.closest('[role="dialog"]')
    if (!place.inert && !(isTyping && isCovered)) return
    expel()
    if (isTyping) field?.focus()
    else window.focus()
  }
  // The browser names the new holder only after the event
  const checkSoon = () => void setTimeout(check)

  const guard = new AbortController()
  addEventListener('focusin', remember, guard)
  addEventListener('blur', checkSoon, guard)
  // No event tells of a focus that moves while the app is in the background
  document.addEventListener('visibilitychange', checkSoon, guard)
  return () => guard.abort()
}
