import { encodeQR, type ErrorCorrection } from 'qr'
import { useEffect, useMemo, useState } from 'react'
import { AppConfig, Images } from '@core/globals'

const levels: Record<string, ErrorCorrection> = { L: 'low', M: 'medium', Q: 'quartile', H: 'high' }
const LOGO = 0.18 // of the width

/** As many corrected errors as fit without a larger code: the logo covers the middle. */
function encode(text: string, least: ErrorCorrection): boolean[][] {
  const stronger = Object.values(levels).slice(Object.values(levels).indexOf(least) + 1)
  let code = encodeQR(text, 'raw', { ecc: least, border: 1 })
  const version = (code.length - 2 - 17) / 4 // without the border
  for (const ecc of stronger) {
    try {
      code = encodeQR(text, 'raw', { ecc, border: 1, version })
    } catch {
      break // it no longer fits
    }
  }
  return code
}

interface Props {
  value?: string
  logo?: string
  errorCorrectionLevel?: string
}

export function QRCode({ value, logo = Images.logo, errorCorrectionLevel = 'L' }: Props) {
  const text = value || AppConfig.AppName
  const code = useMemo(() => encode(text, levels[errorCorrectionLevel] ?? 'low'), [text, errorCorrectionLevel])
  const path = useMemo(() => outline(code), [code])
  const { length } = code
  const middle = (length * (1 - LOGO)) / 2
  return (
    <svg className="qr" role="img" aria-label="QR" viewBox={`0 0 ${length} ${length}`}>
      <rect width={length} height={length} />
      <path d={path} fill="currentColor" shapeRendering="crispEdges" />
      {logo && <image href={logo} x={middle} y={middle} width={length * LOGO} height={length * LOGO} />}
    </svg>
  )
}
export { QRCode as QRCodeGen }

/** One bar for each run of dark modules in a row. */
function outline(code: boolean[][]): string {
  let path = ''
  for (const [y, row] of code.entries()) {
    for (let x = 0; x < row.length; x++) {
      const start = x
      while (row[x]) x++
      if (x > start) path += `M${start} ${y}h${x - start}v1H${start}z`
    }
  }
  return path
}

const PART_TIME = 200

/** Plays the parts of a long message. A message of one part repeats it, and the code stands still. */
export function URQRCode({ urEncode }: { urEncode: { nextPart(): string } }) {
  const [part, setPart] = useState(() => urEncode.nextPart())
  useEffect(() => {
    let last: string | undefined
    const timer = setInterval(() => {
      const next = urEncode.nextPart()
      if (next === last) return clearInterval(timer)
      last = next
      if (next) setPart(next)
    }, PART_TIME)
    return () => clearInterval(timer)
  }, [urEncode])
  return part && <QRCode value={part} />
}
