import type { ApeStakeConfig } from '@app/okuwallet/baseAppConfig'
import { BlockchainDef } from '@core/globals'
import { Tools } from '@core/tools'
import { apeStaker } from './apeStaker'
import type { StakeToken } from './StakeReader'

/** One driver of ApeCoin staking for each wallet, chain and address. */
export class apeStakeMgr {
  readonly FactoryContractAddress: string | null
  readonly FactoryContractAddress_TestNet: string | null
  private readonly _Stakers: apeStaker[] = []

  constructor(private readonly config: ApeStakeConfig | null = null) {
    this.FactoryContractAddress = config?.StakeFactoryContractAddress ?? null
    this.FactoryContractAddress_TestNet = config?.StakeFactoryContractAddress_TestNet ?? null
  }

  stakerForAPEToken(Token: StakeToken): apeStaker {
    const known = this._Stakers.find(
      ({ UserWallet, StakeToken: held, UserAddress }) =>
        UserWallet?.WalletID === Token.WalletID &&
        held.BelongToChain === Token.BelongToChain &&
        Tools.isSameAddress(UserAddress, Token.Address),
    )
    if (known) return known
    const isTest = Token.BelongToChain === BlockchainDef.CHAIN_NAME.Ethereum_Test
    const FactoryContractAddress = isTest ? this.FactoryContractAddress_TestNet : this.FactoryContractAddress
    const staker = new apeStaker({ FactoryContractAddress, ProxyCode: this.config?.StakeProxyCode, Token })
    this._Stakers.push(staker)
    return staker
  }
}
