import { encodeQR } from 'qr'

export const escape = (text: string) => text.replace(/[&<>"']/g, (sign) => `&#${sign.charCodeAt(0)};`)

/** A small page of a local server. */
export const page = (title: string, body: string) =>
  new Response(
    `<!doctype html><html lang="en"><meta charset="utf-8"><meta name="viewport" content="width=device-width">
<title>${title}</title>
<style>
  body { margin: 0; padding: 16px; font: 16px/1.4 system-ui; color: #10212b; background: #f2f4f6 }
  h1 { font-size: 17px } a { color: #0b7285 } small { color: #566670 }
  li { padding: 12px 16px; background: #fff; overflow-wrap: anywhere; list-style: none; border-bottom: 1px solid #e4e9ec }
  ul { margin: 0; padding: 0; border-radius: 16px; overflow: hidden }
  img { display: block; width: min(100%, 320px); margin: 8px 0; image-rendering: pixelated }
</style>
<h1>${title}</h1>${body}</html>`,
    { headers: { 'content-type': 'text/html; charset=utf-8' } },
  )

/** A row with a QR code. The app's scanner takes the saved picture, so no camera is needed. */
export function codeRow(
  title: string,
  text: string,
  hint = 'Scan it, or save the picture and choose it in the scanner.',
): string {
  const picture = Buffer.from(encodeQR(text, 'gif', { ecc: 'low', scale: 4, border: 4 })).toString('base64')
  return `<li><b>${escape(title)}</b><img alt="${escape(title)}" src="data:image/gif;base64,${picture}">
<small>${hint}</small></li>`
}
