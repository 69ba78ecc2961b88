import { _t } from '@core/globals'
import { isRecent, Tools } from '@core/tools'
import { awake, hearServers } from '../../network/hear'
import type { CrystalUTXO } from './Crystal'
import type { UtxoNetwork } from './NorvikUtxoClient'
import type { UtxoCoin } from './UtxoCoin'

// Reads race the servers of a line, so one that lies could speak for all: of an output that is worth more than he tells, the
// rest goes as a fee. So each is heard, and what it has told stays known: it may be ill when a payment is signed

/** Seconds that a server may take for one transaction. */
const SILENCE = 5
/** Of each server's list, the largest: the others are small change. And as many that it lists no more. */
const MOST_KEPT = 100
/** Milliseconds after which each server is heard again: the one that answers first may have left a new output out. */
const HEARD_FOR = 600_000
const heardAt = new WeakMap<UtxoCoin, number>()

/** By server and output. */
type Told = Readonly<Record<string, Readonly<Record<string, string>> | undefined>>

const nameOf = ({ ApiUrl }: UtxoNetwork) => String(ApiUrl)
const toldBefore = ({ UnspentOut }: UtxoCoin): Told => Tools.JSONParse<Told>(UnspentOut) ?? {}
const largest = (outputs: readonly CrystalUTXO[]) =>
  outputs.toSorted((a, b) => Number(b.amount - a.amount)).slice(0, MOST_KEPT)

function keep(coin: UtxoCoin, server: UtxoNetwork, outputs: readonly CrystalUTXO[]): void {
  const [name, before] = [nameOf(server), toldBefore(coin)]
  const valueOf = new Map(outputs.map(({ claim, Satoshis }) => [claim, Satoshis]))
  const listed = new Map(largest(outputs).map(({ claim, Satoshis }) => [claim, Satoshis]))
  // It may leave out what it has told before, as while it builds its index anew
  const leftOut = Object.entries(before[name] ?? {})
    .filter(([claim]) => !listed.has(claim))
    .map(([claim, told]) => [claim, valueOf.get(claim) ?? told])
  const worth = Object.fromEntries([...leftOut.slice(-MOST_KEPT), ...listed])
  const servers = new Set(coin.walletNetwork?.eachServer.map(nameOf))
  const others = Object.entries(before).filter(([other]) => servers.has(other))
  coin.UnspentOut = JSON.stringify({ ...Object.fromEntries(others), [name]: worth })
  coin.updatePureProperty({ UnspentOut: coin.UnspentOut })
}

/** What each server lists. A late answer counts the next time. */
function hearLists(coin: UtxoCoin) {
  heardAt.set(coin, Date.now())
  return hearServers(coin.walletNetwork, async (server) => {
    const outputs = await coin.toldBy(server)
    keep(coin, server, outputs)
    return [server, outputs] as const
  })
}

/** Once money has come in, whoever tells of it. */
export async function noteWorth(coin: UtxoCoin): Promise<void> {
  const told = toldBefore(coin)
  const isNoted = (server: UtxoNetwork) =>
    largest(coin.UnspentCrystal).every(({ claim }) => told[nameOf(server)]?.[claim] !== undefined)
  const isHeard = isRecent(heardAt.get(coin) ?? 0, HEARD_FOR)
  if (!isHeard || !coin.walletNetwork?.eachServer.every(isNoted)) await hearLists(coin)
}

/**
 * Rejects where a server says that one is worth more. Who has told its list is heard out: the liar may have sent so many small
 * outputs that nobody is through with them in a moment.
 */
export async function compareServers(coin: UtxoCoin, inputs: readonly CrystalUTXO[]): Promise<void> {
  const lists = await hearLists(coin)
  const told = toldBefore(coin)
  const isWorthMore = (server: UtxoNetwork) =>
    inputs.some(({ claim, amount }) => BigInt(told[nameOf(server)]?.[claim] ?? 0) > amount)
  const disputes = lists.map((list) => isDisputedAt(coin, inputs, ...list))
  if (coin.walletNetwork?.eachServer.some(isWorthMore) || (await Promise.all(disputes)).includes(true))
    throw new Error(_t('common.unclearAnswer'))
}
/** Where it falls silent, nothing more is asked. */
async function isDisputedAt(
  coin: UtxoCoin,
  inputs: readonly CrystalUTXO[],
  server: UtxoNetwork,
  unspent: readonly CrystalUTXO[],
): Promise<boolean> {
  const listed = new Map(unspent.map(({ claim, amount }) => [claim, amount]))
  if (inputs.some(({ claim, amount }) => (listed.get(claim) ?? 0n) > amount)) return true
  // What waits for its block is in no such list, but the payment that made it is known
  for (const input of inputs.filter(({ claim }) => !listed.has(claim))) {
    const isDisputed = coin.askForOrigin(input, server).then(
      (origin) => !coin.isMadeBy(origin, input),
      () => false,
    )
    const told = await Promise.race([isDisputed, awake(SILENCE)])
    if (told !== false) return !!told
  }
  return false
}
