import { BigNumber } from 'bignumber.js'

// Amounts are stored and sent as text: never in exponent notation
BigNumber.config({ EXPONENTIAL_AT: 1e9, DECIMAL_PLACES: 20, ROUNDING_MODE: BigNumber.ROUND_HALF_UP })
// Written out, a number like 1e9999999 would stop the app for seconds
BigNumber.config({ RANGE: 1000 })

export { BigNumber }
