/**
 * The largest outputs, as far as a payment needs them: an address may have hundreds, and a device reads three from a code.
 * @param fee what spending one of them may cost
 */
export function largestFor<T extends { readonly amount: bigint }>(
  outputs: readonly T[],
  due: bigint,
  fee: bigint,
): T[] {
  let missing = due
  return outputs
    .toSorted((a, b) => Number(b.amount - a.amount))
    .filter(({ amount }) => {
      const isNeeded = missing > 0n
      missing += fee - amount
      return isNeeded
    })
}
