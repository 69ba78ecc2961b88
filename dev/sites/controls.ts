// What the sample sites are made of. They run in the browser

/** Writes a line into the page's log, the newest first. */
export function log(text: string): void {
  document.querySelector('ul')!.prepend(Object.assign(document.createElement('li'), { textContent: text }))
}

/** Logs what the action comes to, after the label. */
export function button(label: string, action: () => Promise<unknown>): void {
  const element = Object.assign(document.createElement('button'), { textContent: label })
  element.addEventListener('click', () => void report(label, action()))
  document.querySelector('nav')!.append(element)
}

export const report = (label: string, outcome: Promise<unknown>) =>
  outcome.then(
    (result) =>
      result !== undefined && log(`${label}: ${typeof result === 'string' ? result : JSON.stringify(result)}`),
    (error: Error & { shortMessage?: string }) => log(`${label} failed: ${error.shortMessage ?? error.message}`),
  )
