import { AppConfig } from '@core/globals'
import { BtccomBsvExplorer } from '../utxo/explorers'
import { type NodeLine, NodeSource } from '../utxo/nodeSources'
import type { AddressOperation } from '../utxo/NorvikUtxoClient'

/** A node, with an explorer beside it for outputs and history. */
export class BsvRPCNetwork extends NodeSource {
  override readonly lacks: readonly AddressOperation[] = ['getBalance']
  protected override readonly link = '/'
  readonly getUnspentList: BtccomBsvExplorer['getUnspentList']
  readonly getTransactionList: BtccomBsvExplorer['getTransactionList']
  readonly getMoreTransactionList: BtccomBsvExplorer['getMoreTransactionList']

  constructor(line: NodeLine) {
    const { BSV, BSVExplorer } = AppConfig.Settings.nodes
    super(line, BSV)
    const { NetworkName, ChainID, BrowserUrl, spec } = line
    const ApiUrl = this.ChainID > 0 ? line.ApiUrl || BSVExplorer : undefined
    const explorer = new BtccomBsvExplorer({ NetworkName, ChainID, BrowserUrl, spec, ApiUrl })
    this.getUnspentList = explorer.getUnspentList.bind(explorer)
    this.getTransactionList = explorer.getTransactionList.bind(explorer)
    this.getMoreTransactionList = explorer.getMoreTransactionList.bind(explorer)
  }
}
