interface Crystal<C> {
  readonly OwnerAddress: string | null
  isSameUtxo(other: C): boolean
}
interface Spending<C> {
  readonly InputCrystals: readonly C[]
  readonly OutputCrystals: readonly C[]
}

/** What transactions that still wait for a block change about the unspent outputs of one address. */
export class utxoHelper<C extends Crystal<C>> {
  constructor(public Owner: string | null) {}

  private own(crystals: readonly C[]): C[] {
    return crystals.filter(({ OwnerAddress }) => OwnerAddress === this.Owner)
  }

  /** The unspent outputs after the transaction. */
  confirmedSendTx(unspent: readonly C[], { InputCrystals, OutputCrystals }: Spending<C>): C[] {
    const spent = this.own(InputCrystals)
    const left = unspent.filter((crystal) => !holds(spent, crystal))
    return [...left, ...this.own(OutputCrystals).filter((crystal) => !holds(left, crystal))]
  }

  /** Applies the waiting transactions of this address. They may spend each other's change, and come in any order. */
  manualResetUtxo(confirmed: readonly C[] = [], pool: readonly Spending<C>[] = []): C[] {
    let unspent = [...confirmed]
    const deferred: Spending<C>[] = []
    const isKnown = ({ OutputCrystals }: Spending<C>) =>
      this.own(OutputCrystals).some((crystal) => holds(confirmed, crystal))
    const sent = pool.filter((transaction) => this.own(transaction.InputCrystals).length > 0 && !isKnown(transaction))
    for (const transaction of sent) {
      if (this.own(transaction.InputCrystals).every((crystal) => holds(unspent, crystal)))
        unspent = this.confirmedSendTx(unspent, transaction)
      else deferred.push(transaction)
    }
    const isDone = deferred.length === 0 || deferred.length === sent.length
    return isDone ? unspent : this.manualResetUtxo(unspent, deferred)
  }
}

const holds = <C extends Crystal<C>>(list: readonly C[], crystal: C) => list.some((one) => one.isSameUtxo(crystal))
