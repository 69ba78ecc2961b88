export * from '@core/globals'
export * from '@core/events'
export { UIMgr } from '@app/base/ui/navigation'
export { BasePage } from '@app/base/ui/BasePage'
