import type { BrowserContext } from 'playwright-core'

/**
 * Has each page translated, as browsers do it: each text gives way to an element with the new one, after a while and only
 * once. Here it stays in English.
 */
export const translate = (context: BrowserContext) =>
  context.addInitScript(() => {
    const taken = new WeakSet<Text>()
    setInterval(() => {
      const walker = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT)
      while (walker.nextNode()) {
        const text = walker.currentNode as Text
        if (taken.has(text) || !/\p{L}{2}/u.test(text.data)) continue
        if (text.parentElement?.closest('font, script, style, svg, [translate=no]')) continue
        taken.add(text)
        const [outer, inner] = [document.createElement('font'), document.createElement('font')]
        inner.append(text.data)
        outer.append(inner)
        setTimeout(() => text.replaceWith(outer), 300)
      }
    }, 100)
  })
