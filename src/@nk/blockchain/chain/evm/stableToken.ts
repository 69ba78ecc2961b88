import { NorvikDAduriRC20Token, type TokenRecord } from './rc20'

/**
 * Between the tokens of a chain and the general ones: what a stable token of three contracts has more.
 * A chain's plain token says no to the flag.
 */
export class NorvikStableToken<R extends object = TokenRecord> extends NorvikDAduriRC20Token<R> {
  override get isNorvikDAduriStableToken() {
    return true
  }
}
