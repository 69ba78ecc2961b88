import type { Source } from '../../model'
import type { NetworkSpec } from '../../network/ChainNetworkDescriptor'
import { UNSERVED } from '../utxo/altChain'
import { detailsOf, NorvikUtxoClient, type Side, type TransactionRow, UtxoNetwork } from '../utxo/NorvikUtxoClient'

/** Its descriptor takes none of these, but Bitcoin's names. */
export const NMC_NETWORK_NAME = { Mainnet: 'livenet', Testnet: 'testnet' } as const

/** Its server also tells the scripts of inputs and outputs. */
const further = ({ value, scriptSig, sequence, txinwitness, scriptPubKey, reqSigs, type }: Side): Source => ({
  Swartz: String(value),
  Script: scriptSig ?? scriptPubKey,
  Sequence: sequence,
  TxInWitness: txinwitness,
  ReqSigs: reqSigs,
  Type: type,
})

export class NorvikNMCNetwork extends NorvikUtxoClient {
  protected override readonly server = { address: 'addr', listAddress: 'addr', keeps0x: true, link: null }

  override TxDataToObject(row: TransactionRow): Source | null {
    return detailsOf(row, further)
  }
}

export class NMCNetwork extends UtxoNetwork {
  static override readonly spec: NetworkSpec = {
    list: 'NMC',
    names: { Mainnet: 1, Testnet3: UNSERVED },
    keys: ['url', 'network', 'type?'],
    sources: {
      NorvikNMC: {
        type: 'NorvikNMCNetwork',
        Client: NorvikNMCNetwork,
        needs: ['url'],
        same: ['network', 'type', 'url'],
      },
    },
    unchecked: true,
  }
}
