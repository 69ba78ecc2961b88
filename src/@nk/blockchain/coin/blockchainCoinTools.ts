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

// The names of a chain that the build lacks are undefined: nothing equals them
const isNamed = (coin: Maybe, name: string | undefined) => !!name && coin?.Name === name
const isToken = (token: Maybe, standard: string | undefined, info: TokenInfo | undefined) =>
  !!standard && token?.Contract === standard && Tools.isSameAddress(token.ContractAddress, info?.ContractAddress)

/** Whether a coin or token is one particular asset that the build treats specially. */
export const blockchainCoinTools = {
  isYCoin: (coin: Maybe): boolean => isNamed(coin, BlockchainDef.COIN_NAME.YCoin),
  isRUDA: (coin: Maybe): boolean => isNamed(coin, BlockchainDef.COIN_NAME.RUDA),
  isUSDTERC20: (token: Maybe): boolean =>
    isToken(token, BlockchainDef.COIN_CONTRACT_VERSION.ERC20, BlockchainDef.TOKEN_INFO.ERC20?.USDT),
  isERC20KEP: (token: Maybe): boolean =>
    isToken(token, BlockchainDef.COIN_CONTRACT_VERSION.ERC20, BlockchainDef.TOKEN_INFO.ERC20?.KEP),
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
