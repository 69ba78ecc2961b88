import startMonero from '@mymonero/mymonero-monero-client'
import { hex } from '@scure/base'
import type { Decoy, FurtherRequest, OwnOutput } from './request'

let moneroCore: ReturnType<typeof startMonero> | undefined

/** The decoys of a request don't fill the rings of all inputs. */
export class TooFewDecoys extends Error {
  constructor(readonly missing: number) {
    super()
  }
}

const row = ({ publicKey, globalIndex, rct }: Decoy) => ({ public_key: publicKey, global_index: globalIndex, rct })

export async function openMonero(seed: Uint8Array) {
  const core = await (moneroCore ??= startMonero())
  const { address, privateViewKey, publicSpendKey, privateSpendKey } = core.addressAndKeysFromSeed(
    hex.encode(seed),
    'MAINNET',
  )
  const keyImageOf = ({ txPubKey, index }: Pick<OwnOutput, 'txPubKey' | 'index'>) =>
    core.generateKeyImage(txPubKey, privateViewKey, publicSpendKey, privateSpendKey, index)
  const run = (step: keyof typeof core.Module, request: object) => {
    const answer = JSON.parse(core.Module[step](JSON.stringify(request)))
    if (answer.err_msg) throw new Error(answer.err_msg)
    return answer
  }
  /** Those that the phone has shown apart from a request. */
  const decoys: Decoy[] = []

  function sign({ to, amount, feeRate, feeMask = 10_000, unspentOuts, mixinOuts }: FurtherRequest) {
    const outputs = unspentOuts.map((own) => {
      return { ...row(own), amount: own.amount, index: own.index, tx_pub_key: own.txPubKey, spend_key_images: [] }
    })
    const { amounts, count }: { amounts: string[]; count: string } = run('prepareTx', {
      destinations: [{ to_address: to, send_amount: amount.padStart(13, '0').replace(/\d{12}$/, '.$&') }],
      is_sweeping: false,
      from_address_string: address,
      sec_viewKey_string: privateViewKey,
      sec_spendKey_string: privateSpendKey,
      pub_spendKey_string: publicSpendKey,
      priority: '1',
      nettype_string: 'MAINNET',
      unspentOuts: { outputs, per_byte_fee: feeRate, fee_mask: feeMask, fork_version: 16 },
    })
    const pool = [...new Map([...mixinOuts, ...decoys].map((decoy) => [decoy.globalIndex, row(decoy)])).values()]
    const mixin = Number(count) - 1
    if (pool.length < amounts.length * mixin) throw new TooFewDecoys(amounts.length * mixin - pool.length)
    const amount_outs = amounts.map((_, n) => ({ amount: '0', outputs: pool.slice(n * mixin, (n + 1) * mixin) }))
    const { tx_hash: txHash, serialized_signed_tx: txHex } = run('createAndSignTx', { amount_outs })
    const offered = unspentOuts.map((own) => ({ ...own, keyImage: keyImageOf(own) }))
    return { txHash, txHex, spent: offered.filter(({ keyImage }) => txHex.includes(keyImage)) }
  }
  return { address, ext: { viewKey: privateViewKey }, sign, keyImageOf, decoys }
}
