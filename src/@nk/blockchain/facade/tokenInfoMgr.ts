import { StoreMgr } from '@core/globals'
import {
  catalogued,
  catalogueOf,
  isSameToken,
  type TokenIdentity,
  tokenKey,
  tokenKind,
  userTokens,
} from '../chain/supportedCoins'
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

  /**
   * Whether a token is listed, or was until the user removed it. Tells it of many tokens, once the function has been taken.
   */
  get hasKnown(): (token: TokenIdentity) => boolean {
    const known = new Map<unknown, ReadonlySet<string | null>>()
    return (token) => {
      const { Contract } = token
      const kind = tokenKind(Contract)
      if (!kind) return false
      const keys = known.get(Contract) ?? new Set(catalogued(kind).map((one) => tokenKey({ ...one, Contract })))
      known.set(Contract, keys)
      return keys.has(tokenKey(token))
    }
  }

  checkAndAddSupportToken(tokenInfo: TokenInfo): void {
    const kind = tokenKind(tokenInfo.Contract)
    const Support = kind && catalogueOf(kind, tokenInfo.Version).Support
    if (Support && !this.checkoutLocalTokenInfo(tokenInfo)) new Support(tokenInfo).saveToDataBase()
  }

  /** The user wants a token that had come by itself. */
  chooseSupportToken(token: TokenIdentity): void {
    if (this.checkoutLocalTokenInfo(token)?.Origin) this.change(token, { Origin: null })
  }

  /** An entry's decimals may come from an offline device's code, or from a server that was wrong. */
  correctDecimals(token: TokenIdentity, Decimal: number): void {
    if (this.checkoutLocalTokenInfo(token)?.Decimal !== Decimal) this.change(token, { Decimal })
  }

  /** The entry stays as a mark: the wallet still holds the token, and the next refresh would bring it back. */
  deleteSupportToken(token: TokenIdentity): void {
    this.change(token, { Origin: 'removed' })
  }

  private change(token: TokenIdentity, part: { readonly Decimal: number } | { readonly Origin: string | null }): void {
    const known = this.checkoutLocalTokenInfo(token)
    const kind = tokenKind(token.Contract)
    const user = kind && catalogueOf(kind, known?.Version).user
    if (user) StoreMgr[user].update(known?.ContractAddress, part)
  }
}
