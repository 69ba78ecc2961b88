import { secp256k1 } from '@noble/curves/secp256k1.js'
import type { KeyPair } from '../keys'
import { addressToScript } from '../utxo/address'
import { CrystalBTC } from '../utxo/Crystal'
import { type Candidate, selectCoins, type Selection } from '../utxo/selectCoins'
import { signTransaction } from '../utxo/sign'
import { mainNet } from './BitcoinUtil'
import { createCommitTxData, createRevealTx, createTextInscription, transferText } from './inscription'

export interface Transfer {
  /** Outputs of the sender that may pay for it. */
  readonly pool: readonly CrystalBTC[]
  /** The commit spends it in any case. */
  readonly must?: CrystalBTC
  /** Whether an output is spent only where the others don't do. */
  readonly isOthers?: (output: CrystalBTC) => boolean
  readonly from: string
  readonly to: string
  readonly ticker: string
  /** In whole tokens. */
  readonly amount: string
  readonly feeRate: string
}
interface Coin extends Candidate {
  readonly crystal?: CrystalBTC
}

/** What an output holds that carries an inscription: the least that nodes pass on. */
const POSTAGE = 546
const dust = POSTAGE

/** Builds and signs the commit, the reveal and the transfer of a BRC-20 amount. Tells what of the sender's they spend, and their fees. */
export function signTransfer({ pool, must, isOthers, from, to, ticker, amount, feeRate }: Transfer, node: KeyPair) {
  const home = { script: addressToScript(from, mainNet), amount: BigInt(POSTAGE) }
  const sign = ({ inputs, outputs, fee }: Selection<Coin>) => {
    if (!inputs || !outputs) throw new Error('utxo selection fail')
    const unsigned = {
      version: 2,
      inputs: inputs.map(({ txId, vout, value }) => ({ txid: txId, index: vout, amount: BigInt(value) })),
      outputs: outputs.map(({ address, value }) => ({
        script: addressToScript(address ?? from, mainNet),
        amount: value,
      })),
    }
    const { hash: txId, rawTx } = signTransaction(unsigned, node, 'legacy')
    const change: Coin[] = outputs.flatMap(({ address, value }, vout) => (address ? [] : [{ txId, vout, value }]))
    return { signed: { txId, rawTx }, inputs, change, fee }
  }

  const commitment = createCommitTxData(node.publicKey, createTextInscription(transferText(ticker, amount)))
  // The size of the reveal, and with it the fee that the commit has to bring, is known from a trial
  const nowhere = { txid: '11'.repeat(32), index: 0, amount: home.amount }
  const { txSize } = createRevealTx(commitment, nowhere, home, node.privateKey)
  const committed = POSTAGE + Math.ceil(txSize * Number(feeRate))

  const coins: Coin[] = pool.map((crystal) => {
    const { TransactionHash, OutIndex: vout, Satoshis: value } = crystal
    return { txId: TransactionHash!, vout, value, crystal, doubt: Number(isOthers?.(crystal) ?? 0) }
  })
  const targets = [{ address: commitment.revealAddress, value: committed }]
  const first = coins.find(({ crystal }) => crystal && crystal === must)
  const commit = sign(selectCoins(coins, targets, feeRate, { dust, must: first }))
  const outpoint = { txid: commit.signed.txId, index: 0, amount: BigInt(committed) }
  const reveal = createRevealTx(commitment, outpoint, home, node.privateKey)

  // The inscription sits on the first satoshi of the first input, so it goes to the first output
  const inscribed: Coin = { txId: reveal.txId, vout: 0, value: POSTAGE }
  const rest = [...coins.filter((coin) => !commit.inputs.includes(coin)), ...commit.change]
  const transfer = sign(selectCoins(rest, [{ address: to, value: POSTAGE }], feeRate, { dust, must: inscribed }))

  // With the commit's change and the inscribed output: they may get their block while the transfer still waits
  const spent = [...commit.inputs, ...transfer.inputs].map(({ crystal, txId, vout, value }) => {
    return (
      crystal ?? new CrystalBTC({ OwnerAddress: from, TransactionHash: txId, OutIndex: vout, Satoshis: String(value) })
    )
  })
  const fee = commit.fee + BigInt(committed - POSTAGE) + transfer.fee
  return { spent, fee, transactions: [commit.signed, reveal, transfer.signed] as const }
}

/** What the three will cost, in satoshi. No fee depends on the key, so a trial with a random one tells it. */
export function feeOfTransfer(transfer: Transfer): bigint {
  const { secretKey: privateKey, publicKey } = secp256k1.keygen()
  return signTransfer(transfer, { privateKey, publicKey }).fee
}
