import { loadKeyCode } from '@core/keyCode'

export * from '@core/globals'
export * from '@core/events'
export { Tools } from '@core/tools'
export { UIMgr } from '@app/base/ui/navigation/navigation'
export { BasePage } from '@app/base/ui/BasePage'
export { QRCode } from '@app/base/ui/qr'
export { createElement } from 'react'
export { BaseQRCodePage } from '@app/base/pages/qr/BaseQRCodePage'
export { families, writeFrames } from '../src/coldwallet/qr/frame'
export const loadRoutes = () => import('@app/base/routes')

await loadKeyCode() // scripts make wallets and sign without opening a page
