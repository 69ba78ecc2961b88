import { StoreMgr } from '@core/globals'
import { nstAdminActionTx } from '../evm/stableTokenV2/action'
import { SupportNorvikStableToken as SupportNorvikStableTokenV2 } from '../evm/stableTokenV2/supportToken'
import { NorvikStableTokenV2 } from '../evm/stableTokenV2/token'

/** Of one kind with the stable token of version 1, but in stores of its own. */
export class EthTestStableTokenV2 extends NorvikStableTokenV2 {
  protected get store() {
    return StoreMgr.EthTestStableTokenV2Mgr
  }
  get AdminDBMgr() {
    return StoreMgr.EthTestSTV2AdminMgr
  }
  get AdminActionDBMgr() {
    return StoreMgr.EthTestSTV2AdminActionMgr
  }
  get AdminActionTxDBMgr() {
    return StoreMgr.EthTestSTV2AdminActionTxMgr
  }
}

export class TransactionEthTestSTV2AdminAction extends nstAdminActionTx {
  protected override setDefaults(): void {
    super.setDefaults()
    this.TokenSymbol = 'ETHTest STV2'
  }
}

export class SupportEthTestStableToken extends SupportNorvikStableTokenV2 {
  protected static override readonly defaults = { ChainID: 17000 }

  protected override get store() {
    return StoreMgr.EthTestSupportStableTokenV2Mgr
  }
}
