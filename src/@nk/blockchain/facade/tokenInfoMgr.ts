import { StoreMgr } from '@core/globals'
import { catalogueOf, isSameToken, type TokenIdentity, tokenKind, userTokens } from '../chain/supportedCoins'
import type { Source } from '../model'

type TokenInfo = TokenIdentity & Source

/** The tokens that users added beyond those of the build. Wallets on the token's network list them. */
export class tokenInfoMgr {
  localTokenInfosOfContract(contract: string | null | undefined): TokenInfo[] {
    const kind = tokenKind(contract)
    return kind ? userTokens(kind).map((record) => ({ ...record, Contract: contract })) : []
  }

  checkoutLocalTokenInfo(tokenInfo: TokenIdentity): TokenInfo | null {
    return this.localTokenInfosOfContract(tokenInfo.Contract).find((known) => isSameToken(known, tokenInfo)) ?? null
  }

  checkAndAddSupportToken(tokenInfo: TokenInfo): void {
    const kind = tokenKind(tokenInfo.Contract)
    const Support = kind && catalogueOf(kind, tokenInfo.Version).Support
    if (Support && !this.checkoutLocalTokenInfo(tokenInfo)) new Support(tokenInfo).saveToDataBase()
  }

  /** An entry's decimals may come from an offline device's code, or from a server that was wrong. */
  correctDecimals(token: TokenIdentity, Decimal: number): void {
    const known = this.checkoutLocalTokenInfo(token)
    const kind = tokenKind(token.Contract)
    const Support = kind && catalogueOf(kind, known?.Version).Support
    if (Support && known && known.Decimal !== Decimal) new Support({ ...known, Decimal }).saveToDataBase()
  }

  deleteSupportToken(tokenInfo: TokenInfo): void {
    const known = this.checkoutLocalTokenInfo(tokenInfo)
    const kind = tokenKind(tokenInfo.Contract)
    const user = kind && catalogueOf(kind, known?.Version).user
    if (known?.ContractAddress && user) StoreMgr[user].delete(known.ContractAddress)
  }
}
