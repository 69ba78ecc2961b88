export * from '@core/globals'
export * from '@core/events'
