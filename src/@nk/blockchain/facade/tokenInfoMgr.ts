import { StoreMgr } from '@core/globals'
import { isSameToken, type TokenIdentity, tokenKind } from '../chain/supportedCoins'
import type { Source } from '../model'

type TokenInfo = TokenIdentity & Source

/** The tokens that users added beyond those of the build. Wallets on the token's network list them. */
export class tokenInfoMgr {
  localTokenInfosOfContract(contract: string | null | undefined): TokenInfo[] {
    const user = tokenKind(contract)?.user
    return user ? StoreMgr[user].list().map((record) => ({ ...record, Contract: contract })) : []
  }

  checkoutLocalTokenInfo(tokenInfo: TokenInfo): TokenInfo | null {
    return this.localTokenInfosOfContract(tokenInfo.Contract).find((known) => isSameToken(known, tokenInfo)) ?? null
  }

  checkAndAddSupportToken(tokenInfo: TokenInfo): void {
    const Support = tokenKind(tokenInfo.Contract)?.Support
    if (Support && !this.checkoutLocalTokenInfo(tokenInfo)) new Support(tokenInfo).saveToDataBase()
  }

  deleteSupportToken(tokenInfo: TokenInfo): void {
    const known = this.checkoutLocalTokenInfo(tokenInfo)
    const user = tokenKind(tokenInfo.Contract)?.user
    if (known?.ContractAddress && user) StoreMgr[user].delete(known.ContractAddress)
  }
}
