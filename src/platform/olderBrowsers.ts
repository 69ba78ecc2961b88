// What the oldest browsers of docs/deploying.md lack. `test/olderBrowser.ts` takes it away in the tours

URL.parse ??= (url, base) => {
  try {
    return new URL(url, base)
  } catch {
    return null
  }
}
URL.canParse ??= (url, base) => URL.parse(url, base) !== null
