export * from '@core/globals'
export * from '@core/events'
export { UIMgr } from '@app/base/ui/navigation'
