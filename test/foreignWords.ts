import type { BrowserContext } from 'playwright-core'
import { packs } from '@app/base/texts'
import { ownPart } from '@app/base/ui/whyFailed'

/** Listens to a phone's alerts and toasts, and tells what they say that is no text of the app: a raw error. */
export function foreignWords() {
  const heard: string[] = []
  const texts = Object.values(packs.en)
  return {
    async listen(context: BrowserContext): Promise<void> {
      await context.exposeFunction('heard', (text: string) => heard.push(...text.split('\n').filter(Boolean)))
      await context.addInitScript(() => {
        const boxes = '.adm-dialog-body, .toast'
        new MutationObserver((changes) => {
          for (const { addedNodes } of changes)
            for (const node of addedNodes) {
              if (!(node instanceof HTMLElement)) continue
              const box = node.matches(boxes) ? node : node.querySelector<HTMLElement>(boxes)
              if (box) (globalThis as unknown as { heard(text: string): void }).heard(box.innerText)
            }
        }).observe(document, { childList: true, subtree: true })
      })
    },
    get heard(): readonly string[] {
      return heard
    },
    get foreign(): string[] {
      return heard.filter((line) => ownPart(line, texts) !== line)
    },
  }
}
