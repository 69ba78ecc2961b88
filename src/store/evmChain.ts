/*
 * Builds the record types of an EVM chain, with member names put together from the coin, the token
 * standard and a suffix. The smaller builders each give one group, and `evmChain` spreads them
 * into one object. Names are literal types throughout, so a caller sees `CoinETHTest` as a real
 * member and not as some string. The field sets are shared by the chains; the names are what tells
 * their types apart.
 */
import type { Fields } from './recordManager'
import { catalogue, supported } from './layouts/catalogue'
import { coins, evmHolding, internalTransfers, sourceAddress, token, tokenHolding } from './layouts/holding'
import { nft1155, nft721, nftTransfer } from './layouts/nft'
import { adminAction, layers, stableTokenHolding } from './layouts/stableToken'
import { evmTokenTx, evmTx, internalTx, transaction, transfer } from './layouts/transaction'

/**
 * A computed key of a generic type widens to an index signature, and the cast brings the literal
 * name back. Without it, the spreads below would lose their member names.
 */
const named = <Name extends string, Type>(name: Name, type: Type) => ({ [name]: type }) as Record<Name, Type>

/**
 * One type object serves every chain that calls `internal`; it gets its name only there.
 */
const internalTransfer = transfer(internalTx)

/** `source` is `sourceAddress`, or nothing on chains whose addresses have one form. */
export const evmCoins = <Coin extends string, Token extends string, Source extends Fields, Suffix extends string>(
  coin: Coin,
  standard: Token,
  source: Source,
  chainId: number,
  suffix: Suffix,
) => ({
  ...named(`Coin${coin}${suffix}` as const, coins({ ...evmHolding, ...internalTransfers, ...source })),
  ...named(`Transaction${coin}${suffix}` as const, transaction(evmTx)),
  ...named(`Coin${standard}20${suffix}` as const, token({ ...tokenHolding, ...source })),
  ...named(
    `Support${standard}20Token${suffix}` as const,
    catalogue(supported(chainId), named(`getAll${standard}20` as const, 'list' as const)),
  ),
})

export const internal = <Coin extends string, Suffix extends string>(coin: Coin, suffix: Suffix) =>
  named(`InternalTransaction${coin}${suffix}` as const, internalTransfer)

/**
 * With 'ETH', 'EST' and an empty suffix this gives `CoinETHStableToken`, `SupportETHStableToken`
 * and `ESTAdminAction`. The coin names the holdings and the action names the rest, including the
 * list alias `getAllEST`, which never has the suffix. `chainId` goes no further than the `ChainID`
 * field of the catalogue.
 */
export const stableToken = <Coin extends string, Action extends string, Source extends Fields, Suffix extends string>(
  coin: Coin,
  action: Action,
  source: Source,
  chainId: number,
  suffix: Suffix,
) => ({
  ...named(`Coin${coin}StableToken${suffix}` as const, token({ ...stableTokenHolding, ...source })),
  ...named(
    `Support${coin}StableToken${suffix}` as const,
    catalogue({ ...supported(chainId), ...layers }, named(`getAll${action}` as const, 'list' as const)),
  ),
  ...named(`${action}AdminAction${suffix}` as const, adminAction),
})

/**
 * Both standards share one transfer type, while their holdings differ: 1155 has a `Balance`, as a
 * wallet can hold several of one token.
 */
export const nfts = <Standard extends string, Suffix extends string>(standard: Standard, suffix: Suffix) => ({
  ...named(`Coin${standard}721${suffix}` as const, nft721),
  ...named(`Coin${standard}1155${suffix}` as const, nft1155),
  ...named(`Transaction${standard}721${suffix}` as const, nftTransfer),
  ...named(`Transaction${standard}1155${suffix}` as const, nftTransfer),
})

/** Every record type of a chain with all of these. */
export const evmChain = <
  Coin extends string,
  Token extends string,
  Stable extends string,
  Action extends string,
  Suffix extends string = '',
>(
  coin: Coin,
  standard: Token,
  stable: Stable,
  action: Action,
  suffix: Suffix,
) => ({
  ...evmCoins(coin, standard, sourceAddress, 1, suffix),
  ...named(`Transaction${standard}20V2${suffix}` as const, transfer(evmTokenTx)),
  ...internal(coin, suffix),
  ...stableToken(stable, action, sourceAddress, 101, suffix),
  ...named(`Transaction${action}ActionV2${suffix}` as const, transfer(evmTokenTx)),
  ...nfts(standard, suffix),
})
