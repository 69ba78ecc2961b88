import { BigNumber } from 'bignumber.js'

// Amounts are stored and sent as text: never in exponent notation
BigNumber.config({ EXPONENTIAL_AT: 1e9, DECIMAL_PLACES: 20, ROUNDING_MODE: BigNumber.ROUND_HALF_UP })

export { BigNumber }
