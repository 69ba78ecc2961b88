import type { Server } from './servers.ts'

/** The works of the local chains. An NFT's metadata address names the work and the token's id. */
const works = {
  moon: { title: 'Moon', hue: 215, description: 'One of a kind, painted on your own computer.' },
  ticket: { title: 'Ticket', hue: 25, description: 'One of several alike. It hums a tone.' },
  comet: { title: 'Comet', hue: 285, description: 'No list knows it. It moves.' },
}
export type Work = keyof typeof works

function picture(work: Work, id: number): Response {
  const colour = (light: number, turn = 0) => `hsl(${works[work].hue + id * 11 + turn} 65% ${light}%)`
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 100 100">
<rect width="100" height="100" fill="${colour(22)}"/><circle cx="62" cy="38" r="19" fill="${colour(84, 40)}"/>
<path d="M0 100V70l26-22 24 26 18-12 32 24v14z" fill="${colour(48)}"/></svg>`
  return new Response(svg, { headers: { 'Content-Type': 'image/svg+xml' } })
}

/** Eight seconds of a soft 440 Hz, as 8-bit WAV. */
function tone(): Response {
  const rate = 8000
  const samples = Buffer.from(
    Array.from({ length: 8 * rate }, (_, i) => 128 + 8 * Math.sin((2 * Math.PI * 440 * i) / rate)),
  )
  const head = Buffer.from('RIFF....WAVEfmt ....................data....', 'latin1')
  const fields = { 4: 36 + samples.length, 16: 16, 20: 0x1_0001, 24: rate, 28: rate, 32: 0x8_0001, 40: samples.length }
  for (const [at, value] of Object.entries(fields)) head.writeUInt32LE(value, Number(at))
  return new Response(Buffer.concat([head, samples]), { headers: { 'Content-Type': 'audio/wav' } })
}

const orbit = `<!doctype html><html lang="en"><title>Comet</title><body style="margin:0;background:#2a1240">
<svg viewBox="0 0 100 100" style="display:block;width:100vw;height:100vh"><circle cx="50" cy="50" r="14" fill="#f4d9a6"/>
<circle cx="50" cy="16" r="5" fill="#fff"><animateTransform attributeName="transform" type="rotate" from="0 50 50"
to="360 50 50" dur="4s" repeatCount="indefinite"/></circle></svg></body></html>`

function metadata(work: Work, id: number, host: string) {
  const { title, description } = works[work]
  // A page in a frame needs another origin than the wallet's
  const animations = {
    ticket: `http://${host}/gallery/tone.wav`,
    comet: `http://gallery.localhost:${host.split(':')[1]}/gallery/orbit`,
  }
  return {
    name: `${title} #${id}`,
    description,
    image: `http://${host}/gallery/${work}/${id}.svg`,
    animation_url: work === 'moon' ? undefined : animations[work],
    background_color: '10212b',
    attributes: [
      { trait_type: 'Series', value: title },
      { trait_type: 'Number', value: id },
    ],
  }
}

/** Metadata, pictures and animations of the NFTs on the local chains, under "/gallery". */
export const gallery: Server = (path, _fields, { host = '' }) => {
  if (path === '/tone.wav') return tone()
  if (path === '/orbit') return new Response(orbit, { headers: { 'Content-Type': 'text/html' } })
  const [, work = '', id, isPicture] = /^\/(\w+)\/(0x[0-9a-f]+|\d+)(\.svg)?$/.exec(path) ?? []
  if (!Object.hasOwn(works, work)) return undefined
  return isPicture ? picture(work as Work, Number(id)) : metadata(work as Work, Number(id), host)
}
