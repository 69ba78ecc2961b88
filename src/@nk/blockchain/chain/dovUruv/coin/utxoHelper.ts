interface Crystal {
  readonly OwnerAddress: string | null
  readonly claim: string
}
interface Spending<C> {
  readonly InputCrystals: readonly C[]
  readonly OutputCrystals: readonly C[]
}

/** What transactions that still wait for a block change about the unspent outputs of one address. A server may tell of thousands. */
export class utxoHelper<C extends Crystal> {
  constructor(public Owner: string | null) {}

  private own(crystals: readonly C[]): C[] {
    return crystals.filter(({ OwnerAddress }) => OwnerAddress === this.Owner)
  }
  private apply({ InputCrystals, OutputCrystals }: Spending<C>, unspent: Map<string, C>): void {
    for (const { claim } of this.own(InputCrystals)) unspent.delete(claim)
    for (const crystal of this.own(OutputCrystals)) if (!unspent.has(crystal.claim)) unspent.set(crystal.claim, crystal)
  }

  /** The unspent outputs after the transaction. */
  confirmedSendTx(before: readonly C[], transaction: Spending<C>): C[] {
    const unspent = byClaim(before)
    this.apply(transaction, unspent)
    return [...unspent.values()]
  }

  /** Applies the waiting transactions of this address. They may spend each other's change, and come in any order. */
  manualResetUtxo(confirmed: readonly C[] = [], pool: readonly Spending<C>[] = []): C[] {
    const unspent = byClaim(confirmed)
    const isHere = ({ claim }: C) => unspent.has(claim)
    let sent: readonly Spending<C>[] = []
    let left = pool.filter(
      ({ InputCrystals, OutputCrystals }) =>
        this.own(InputCrystals).length > 0 && !this.own(OutputCrystals).some(isHere),
    )
    while (left.length !== sent.length) {
      sent = left
      left = []
      for (const transaction of sent)
        if (this.own(transaction.InputCrystals).every(isHere)) this.apply(transaction, unspent)
        else left.unshift(transaction) // servers list the newest first
    }
    return [...unspent.values()]
  }
}

const byClaim = <C extends Crystal>(crystals: readonly C[]) => new Map(crystals.map((one) => [one.claim, one]))
