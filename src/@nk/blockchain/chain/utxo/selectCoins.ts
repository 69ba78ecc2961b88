export interface Candidate {
  txId: string
  vout: number
  value: string | number | bigint
  /** Is spent only where those with less don't do: the network may not take it. */
  doubt?: number
}

/** What shall be paid. Payment screens hand amounts over as text. */
export interface Target {
  address: string
  value: string | number | bigint
}

interface Options<T> {
  /** Change below this joins the fee: nodes don't pass on such an output, or it costs more than it is worth. */
  dust: number
  /** Size of one signed input; the default fits a single signature. */
  inputBytes?: number
  /** What the transaction carries besides, such as a null-data output. */
  extraBytes?: number
  /** Is spent in any case and becomes the first input. */
  must?: T
}

export interface Selection<T> {
  /** Absent, like `outputs`, when the candidates cannot pay. */
  inputs?: T[]
  /** The targets in their order, then at most one output without an address: the change. */
  outputs?: { address?: string; value: bigint }[]
  fee: bigint
  /** The candidates could pay, but not in one transaction: what the largest that fit into one can pay. */
  most?: bigint
}

/** Nodes pass on no larger transaction. */
const LARGEST = 100_000

/** Version, lock time and the two counts. */
const FRAME_BYTES = 10
const outputBytes = (address: string) => (address.length > 45 ? 43 : 34) // long addresses hold 32 bytes in place of 20

const sizeOf = (targets: readonly Pick<Target, 'address'>[], extraBytes = 0) =>
  FRAME_BYTES + extraBytes + targets.reduce((sum, { address }) => sum + outputBytes(address), 0)
function feeAt(feeRate: string | number) {
  const milliRate = BigInt(Math.ceil(Number(feeRate) * 1000))
  return (bytes: number) => (BigInt(bytes) * milliRate + 999n) / 1000n
}
const roomBeside = (fixedBytes: number, inputBytes: number) =>
  Math.floor((LARGEST - fixedBytes - outputBytes('')) / inputBytes)
const falling = <T extends Pick<Candidate, 'value'>>(candidates: readonly T[]) =>
  candidates.toSorted((a, b) => (BigInt(a.value) < BigInt(b.value) ? 1 : BigInt(a.value) > BigInt(b.value) ? -1 : 0))

/** The most that one payment can carry to the address beside the others: all candidates that bring more than they cost. */
export function mostFor(
  address: string,
  candidates: readonly Pick<Candidate, 'value'>[],
  others: readonly Target[],
  feeRate: string | number,
  { inputBytes = 148 }: Pick<Options<Candidate>, 'inputBytes'> = {},
): bigint {
  const feeFor = feeAt(feeRate)
  const fixedBytes = sizeOf([...others, { address }])
  const inputs = falling(candidates)
    .filter(({ value }) => BigInt(value) > feeFor(inputBytes))
    .slice(0, roomBeside(fixedBytes, inputBytes))
  const sum = inputs.reduce((all, { value }) => all + BigInt(value), 0n)
  const fee = feeFor(fixedBytes + Math.max(inputs.length, 1) * inputBytes)
  return others.reduce((left, { value }) => left - BigInt(value), sum - fee)
}

/** Chooses what pays the targets and the fee: the smallest coin that is enough alone, else the largest ones. */
export function selectCoins<T extends Candidate>(
  candidates: readonly T[],
  targets: readonly Target[],
  feeRate: string | number,
  options: Options<T>,
): Selection<T> {
  const mostDoubt = candidates.reduce((most, { doubt = 0 }) => Math.max(most, doubt), 0)
  const others = candidates.filter(({ doubt = 0 }) => doubt < mostDoubt)
  const without = mostDoubt > 0 ? selectCoins(others, targets, feeRate, options) : null
  if (without?.inputs) return without

  const { dust, inputBytes = 148, extraBytes = 0, must } = options
  const feeFor = feeAt(feeRate)
  const outputs: Selection<T>['outputs'] = targets.map(({ address, value }) => ({ address, value: BigInt(value) }))
  const total = outputs.reduce((sum, { value }) => sum + value, 0n)
  const fixedBytes = sizeOf(targets, extraBytes)

  const largest = falling(candidates.filter((coin) => coin !== must))
  const inputs = must ? [must] : []
  let available = BigInt(must?.value ?? 0)
  const needed = (more = 0) => total + feeFor(fixedBytes + (inputs.length + more) * inputBytes)

  if (inputs.length === 0 || available < needed()) {
    const enough = largest.findLast(({ value }) => available + BigInt(value) >= needed(1))
    for (const coin of enough ? [enough] : largest) {
      inputs.push(coin)
      available += BigInt(coin.value)
      if (available >= needed()) break
    }
  }
  if (inputs.length === 0 || available < needed()) return { fee: needed() - total }
  const room = roomBeside(fixedBytes, inputBytes)
  if (inputs.length > room) {
    const sum = inputs.slice(0, room).reduce((all, { value }) => all + BigInt(value), 0n)
    return { fee: needed() - total, most: sum - feeFor(fixedBytes + room * inputBytes) }
  }

  const change = available - needed() - feeFor(outputBytes(''))
  if (change >= BigInt(dust) && change > 0n) outputs.push({ value: change })
  const paid = outputs.reduce((sum, { value }) => sum + value, 0n)
  return { inputs, outputs, fee: available - paid }
}
