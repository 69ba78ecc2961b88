import type { Connect, Plugin } from 'vite'

const policy = [
  "default-src 'self'",
  "script-src 'self' 'wasm-unsafe-eval'",
  "style-src 'self' 'unsafe-inline'",
  'img-src * data: blob:',
  'media-src * blob:',
  'connect-src *',
  'frame-src http: https:',
  "object-src 'none'",
  "base-uri 'none'",
  "form-action 'none'",
].join('; ')

/** A worker goes by the policy of its own file. Monero's core needs `eval`; it holds spend keys, so it gets no network. */
const moneroCorePolicy = "default-src 'none'; script-src 'self' 'unsafe-eval'"

/**
 * Only headers can forbid frames, and hold on the tab. A foreign page could else lead the frame in which it is shown to the
 * wallet itself, and a wallet that it has opened to a copy.
 */
const sendsHeaders =
  (text: string): Connect.NextHandleFunction =>
  ({ url = '' }, response, next) => {
    const own = url.includes('/moneroCore.worker') ? moneroCorePolicy : text
    response.setHeader('Content-Security-Policy', `${own}; frame-ancestors 'none'`)
    response.setHeader('X-Content-Type-Options', 'nosniff')
    response.setHeader('Cross-Origin-Opener-Policy', 'same-origin-allow-popups')
    next()
  }

/** The app's policy. It follows `localServers` in the list of plugins: their answers have a policy of their own. */
export const contentSecurityPolicy: Plugin = {
  name: 'content-security-policy',
  // The development server needs an inline script, and a worker that waits for its restart
  configureServer({ middlewares }) {
    middlewares.use(sendsHeaders(policy.replace('script-src', "script-src 'unsafe-inline' blob:")))
  },
  configurePreviewServer: ({ middlewares }) => void middlewares.use(sendsHeaders(policy)),
  transformIndexHtml: (_, { server }) =>
    server
      ? []
      : [
          {
            tag: 'meta',
            attrs: { 'http-equiv': 'Content-Security-Policy', content: policy },
            injectTo: 'head-prepend',
          },
        ],
}
