import type { BrowserContext } from 'playwright-core'

/** Has each page translated, as browsers do it: each text gives way to an element with the new one. Here it stays in English. */
export const translate = (context: BrowserContext) =>
  context.addInitScript(() =>
    setInterval(() => {
      const walker = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT)
      const texts: Text[] = []
      while (walker.nextNode()) texts.push(walker.currentNode as Text)
      for (const text of texts) {
        if (!/\p{L}{2}/u.test(text.data) || text.parentElement?.closest('font, script, style, svg, [translate=no]'))
          continue
        const [outer, inner] = [document.createElement('font'), document.createElement('font')]
        inner.append(text.data)
        outer.append(inner)
        text.replaceWith(outer)
      }
    }, 100),
  )
