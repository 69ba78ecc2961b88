/**
 * A foreign frame can take the focus whenever it likes, however hidden or inert it is, and would then read what is typed
 * for the wallet, such as its password or PIN. Taking the focus back is a race for every key, so `expel` has to close the
 * frame. A place that is inert itself gets no key at all. Answers with the function that ends the guard.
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
