import { isArUrlStr, isIpfsUrlStr } from '@nk/blockchain/chain/evm/metadata'

/** By what follows the last point, a query included. Content on IPFS and Arweave has no names. */
export const isMediaUrl = (url: string): boolean =>
  /.\.(mp4|mp3|m4a|webm|mkv|wav|flv|aac)$/i.test(url) || isIpfsUrlStr(url) || isArUrlStr(url)
