// Scripts that run inside foreign pages. `WebView` tells the two ways by which they reach the wallet

/** Where the build puts the code of `trust2.ts`. */
export const PROVIDER_FILE = 'trust2.js'

const channel = `const isFramed = window.parent !== window
  const toWallet = (text) => (isFramed ? window.parent.postMessage(text, '*') : window.walletChannel?.postMessage(text))`

/** A DeFi site asks by `window.postMessage(text)`, and gets the answers as "message" events. */
export const forwardingScript = `(() => {
  ${channel}
  window.postMessage = toWallet
})()`

/** Makes the provider the page's `ethereum`. */
export const getJavascript = (
  rpcUrl: string,
  chainId: number,
  address: string,
  providerCode: string,
  platform: 'IOS' | 'Android',
): string => `${providerCode}
;(() => {
  ${channel}
  const provider = new Trust(${JSON.stringify({ address, chainId: String(chainId), rpcUrl })})
  const inbox = isFramed || ${platform === 'IOS'} ? window : document
  inbox.addEventListener('message', ({ source, data }) => {
    // Frames inside the page can post to it, too
    if (source !== (isFramed ? window.parent : null)) return
    try {
      const { mether, postid, result } = JSON.parse(data)
      if (mether === 'sendError') provider.sendError(postid, result)
      else provider.sendResponse(postid, result)
    } catch {}
  })
  provider.postMessage = (postmether, postid, postdata) => {
    if (postmether) toWallet(JSON.stringify({ postmether, postid, postdata }))
  }
  window.ethereum = provider
  window.web3 = new Web3(provider)
  window.web3.eth.defaultAccount = provider.address
  window.chrome = { webstore: {} }
})()`
