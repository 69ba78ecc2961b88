/** Runs before the app: takes from Chromium what the oldest browsers of docs/deploying.md don't have. */
export function forgetNewerFeatures(): void {
  const newer: [owner: object, ...names: string[]][] = [
    [URL, 'parse', 'canParse'],
    [Promise, 'withResolvers', 'try'],
    [Object, 'groupBy'],
    [Map, 'groupBy'],
    [Array, 'fromAsync'],
    [AbortSignal, 'any'],
    [RegExp, 'escape'],
    [Uint8Array, 'fromHex', 'fromBase64'],
    [Uint8Array.prototype, 'toHex', 'toBase64'],
    [Set.prototype, 'union', 'intersection', 'difference', 'isSubsetOf', 'isSupersetOf', 'isDisjointFrom'],
    [Reflect.getPrototypeOf(Reflect.getPrototypeOf([].values())!)!, 'map', 'filter', 'find', 'some', 'toArray'],
    [Document.prototype, 'startViewTransition'],
    [HTMLVideoElement.prototype, 'requestVideoFrameCallback'],
    [globalThis.Clipboard?.prototype ?? {}, 'readText'], // frames without HTTPS have none
    [Navigator.prototype, 'wakeLock'],
    [globalThis, 'requestIdleCallback', 'onscrollend', 'navigation', 'VideoFrame'],
  ]
  for (const [owner, ...names] of newer) for (const name of names) Reflect.deleteProperty(owner, name)
  addEventListener('scrollend', (event) => event.stopImmediatePropagation(), { capture: true })
}
