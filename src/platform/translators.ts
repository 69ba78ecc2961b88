// Page translators put nodes of their own in the place of texts. React would not find those texts again: it ends a page where it
// takes one away, and goes on writing into others that nobody sees

/** By the text in whose place it stands. */
const standIns = new WeakMap<Node, Node>()
/** Browsers put their translations into such elements. The app has none of its own. */
const translations = document.getElementsByTagName('font')

/** Some translators insert theirs before they take the text away, others after. */
function findStandIns(changes: readonly MutationRecord[]): void {
  const insertions = new Set(changes.filter(({ addedNodes }) => addedNodes.length > 0))
  for (const change of changes)
    for (const text of change.removedNodes) {
      if (!(text instanceof Text || text.nodeName === 'FONT')) continue // a translation gives way to that into another language
      const insertion = [change, ...insertions].find(
        (one) =>
          insertions.has(one) &&
          one.target === change.target &&
          (one.nextSibling === text ||
            one.previousSibling === text ||
            (one.nextSibling === change.nextSibling && one.previousSibling === change.previousSibling)),
      )
      const standIn = insertion?.addedNodes[0]
      if (!standIn || standIn === text) continue
      insertions.delete(insertion)
      standIns.set(text, standIn)
      standIns.delete(standIn) // it may be the original, which is back
    }
}

/** What the page has in its place. */
function placeOf(node: Node): Node {
  if (!node.isConnected) findStandIns(observer.takeRecords()) // a translator may have answered at once
  let place = node
  while (!place.isConnected && standIns.has(place)) place = standIns.get(place)!
  return place
}
/** The child of that parent which holds it: others wrap the text. */
function childOf(parent: Node, node: Node): Node {
  let child = placeOf(node)
  while (child.parentNode !== parent && parent.contains(child)) child = child.parentNode!
  return child
}

const { insertBefore, removeChild } = Node.prototype
const nodeValue = Object.getOwnPropertyDescriptor(Node.prototype, 'nodeValue')!

Object.assign(Node.prototype, {
  removeChild(this: Node, child: Node) {
    return removeChild.call(this, childOf(this, child))
  },
  insertBefore(this: Node, node: Node, next: Node | null) {
    return insertBefore.call(this, node, next && childOf(this, next))
  },
})
Object.defineProperty(Node.prototype, 'nodeValue', {
  ...nodeValue,
  set(this: Node, value: string | null) {
    nodeValue.set!.call(this, value)
    const place = placeOf(this)
    if (place === this && translations.length === 0) return
    // In a new text: the translation of the old one may still come, and translators take no text twice
    const text = this.cloneNode()
    place.parentNode?.replaceChild(text, place)
    standIns.set(this, text)
  },
})

const observer = new MutationObserver(findStandIns)
observer.observe(document.body, { childList: true, subtree: true })
