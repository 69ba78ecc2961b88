import { BlockchainDef } from '@core/globals'
import { Tools } from '@core/tools'
import type { TokenInfo } from '../chain/Chain'

interface Asset {
  readonly Name?: string | null
  readonly Contract?: string | null
  readonly ContractAddress?: string | null
  readonly PropertyID?: number | null
}
type Maybe = Asset | null | undefined

/** `isNamed(coin, 'ETH', 'TRX')`: whether it is one of these main coins. A token may carry any name, so tokens never are. */
export const isNamed = (coin: Maybe, ...names: (keyof typeof BlockchainDef.COIN_NAME)[]): boolean =>
  !!coin?.Name && !coin.Contract && names.some((name) => BlockchainDef.COIN_NAME[name] === coin.Name)

/** Whether a token is the one that the build's tables hold under this standard and name. */
export function isTableToken(token: Maybe, standard: string, name: string): boolean {
  const standards: Readonly<Record<string, string | undefined>> = BlockchainDef.COIN_CONTRACT_VERSION
  const tables: Readonly<Record<string, Readonly<Record<string, TokenInfo | undefined>> | undefined>> =
    BlockchainDef.TOKEN_INFO
  const info = tables[standard]?.[name]
  return (
    !!info &&
    token?.Contract === standards[standard] &&
    Tools.isSameAddress(token?.ContractAddress, info.ContractAddress)
  )
}

/** Whether a coin or token is one particular asset that the build treats specially. */
export const blockchainCoinTools = {
  isYCoin: (coin: Maybe): boolean => isNamed(coin, 'YCoin'),
  isRUDA: (coin: Maybe): boolean => isNamed(coin, 'RUDA'),
  isUSDTERC20: (token: Maybe): boolean => isTableToken(token, 'ERC20', 'USDT'),
  isERC20KEP: (token: Maybe): boolean => isTableToken(token, 'ERC20', 'KEP'),
  isZAZAToken: (token: Maybe): boolean => isTableToken(token, 'KEPXST', 'ZAZA'),
  isUSDTOmni(token: Maybe): boolean {
    const { OMNI } = BlockchainDef.COIN_CONTRACT_VERSION
    return !!OMNI && token?.Contract === OMNI && token.PropertyID === BlockchainDef.TOKEN_INFO.OMNI?.USDT?.PropertyID
  },
  /** Base58 is case-sensitive. */
  isUSDTTRC20(token: Maybe): boolean {
    const address = BlockchainDef.TOKEN_INFO.TRC20?.USDT?.ContractAddress
    const { TRC20 } = BlockchainDef.COIN_CONTRACT_VERSION
    return !!TRC20 && !!address && token?.Contract === TRC20 && token.ContractAddress === address
  },
}
