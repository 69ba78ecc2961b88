import type { TokenInfo } from './Chain'

/** The build's tokens of one standard: what their rows share, then the rows. Readers copy a row before they add to it. */
export const tokenTable = <Row extends string, Common extends Partial<TokenInfo>>(
  common: Common,
  rows: { readonly [R in Row]: Omit<TokenInfo, keyof Common> & Partial<TokenInfo> },
) =>
  Object.fromEntries(
    Object.entries<object>(rows).map(([name, row]) => [name, Object.freeze({ ...common, ...row })]),
  ) as unknown as { readonly [R in Row]: TokenInfo }

/** A three-layer stable token answers at its proxy. */
export const stableToken = (ContractAddress: string, StoreContractAddress: string) => ({
  Version: 1,
  ContractAddress,
  ProxyContractAddress: ContractAddress,
  StoreContractAddress,
})
