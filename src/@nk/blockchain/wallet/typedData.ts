export { hashTypedData } from 'viem/utils'
