import { BlockchainDef } from '@core/globals'
import { Tools } from '@core/tools'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'

interface StakeConfig {
  readonly StakeFactoryContractAddress?: string
  readonly StakeFactoryContractAddress_TestNet?: string
}
interface Staker {
  readonly UserWallet: { readonly WalletID: string } | null
  readonly StakeToken: { readonly BelongToChain: string }
  readonly UserAddress: string | null
}
type StakerClass<S> = new (info: { FactoryContractAddress: string | null; Token: BlockChainCoin }) => S

/** One driver of ApeCoin staking for each wallet, chain and address. */
export class apeStakeMgr<S extends Staker> {
  readonly FactoryContractAddress: string | null
  readonly FactoryContractAddress_TestNet: string | null
  private readonly _Stakers: S[] = []

  constructor(
    private readonly Driver: StakerClass<S>,
    config: StakeConfig | null = null,
  ) {
    this.FactoryContractAddress = config?.StakeFactoryContractAddress ?? null
    this.FactoryContractAddress_TestNet = config?.StakeFactoryContractAddress_TestNet ?? null
  }

  stakerForAPEToken(Token: BlockChainCoin): S {
    const known = this._Stakers.find(
      ({ UserWallet, StakeToken, UserAddress }) =>
        UserWallet?.WalletID === Token.WalletID &&
        StakeToken.BelongToChain === Token.BelongToChain &&
        Tools.isSameAddress(UserAddress, Token.Address),
    )
    if (known) return known
    const isTest = Token.BelongToChain === BlockchainDef.CHAIN_NAME.Ethereum_Test
    const FactoryContractAddress = isTest ? this.FactoryContractAddress_TestNet : this.FactoryContractAddress
    const staker = new this.Driver({ FactoryContractAddress, Token })
    this._Stakers.push(staker)
    return staker
  }
}
