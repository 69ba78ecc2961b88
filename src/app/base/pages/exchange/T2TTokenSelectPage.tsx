import type { ReactNode } from 'react'
import { SECOND } from '@core/spans'
import { reasonOf } from '@core/tools'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import { type AssetInfo, heldAsset } from '@function_module/exchange/assets'
import { NavBarPage } from '../../ui/BasePage'
import { Amount } from '../../ui/figures'
import { PullRefresh } from '../../ui/lists/PullRefresh'
import { balanceText } from '../home/amounts'
import { notHeld } from './exchangeForm'
import { AssetIcon, keyTypeName } from './parts'

const BALANCE_LIMIT = 12 * SECOND

interface Props {
  tokenInfoList?: readonly AssetInfo[]
  /** Whose balances are shown. */
  wallet?: WalletAccount | null
  onSelectedToken?(info: AssetInfo): void
}

/** Picks the token of one side of a pair. */
export class T2TTokenSelectPage extends NavBarPage<Props> {
  private readonly rows = (this.props.tokenInfoList ?? []).map((info) => ({
    info,
    instance: heldAsset(this.props.wallet, info),
  }))

  private async refreshBalances(): Promise<void> {
    const balances = Promise.all(this.rows.map(({ instance }) => instance?.getListedBalance()))
    await this.waitFor(balances, { limit: BALANCE_LIMIT, late: () => this.refreshPage() }).catch((error: unknown) =>
      console.log(`update balance fail: ${reasonOf(error)}`),
    )
    this.refreshPage()
  }
  private choose(info: AssetInfo): void {
    this.runInCurrentScene(() => this.props.onSelectedToken?.(info))
    this.popPage()
  }

  override renderNavigationTitle(): ReactNode {
    return this.props.navTitle ?? 'Token List'
  }
  override renderPage(): ReactNode {
    return (
      <PullRefresh onRefresh={() => this.refreshBalances()}>
        <div className="card" hidden={this.rows.length === 0}>
          {this.rows.map(({ info, instance }, i) => (
            <button key={i} type="button" className="row" onClick={() => this.choose(info)}>
              <AssetIcon info={info} />
              <span className="grow">
                <b>{info.Symbol}</b>
                <small>{keyTypeName(info) ?? instance?.ShowName ?? info.Name}</small>
              </span>
              {this.props.wallet && this.renderBalance(instance)}
            </button>
          ))}
        </div>
      </PullRefresh>
    )
  }
  private renderBalance(coin: BlockChainCoin | null): ReactNode {
    return coin ? (
      <b>
        <Amount text={balanceText(coin)} size="row" />
      </b>
    ) : (
      <small>{notHeld()}</small>
    )
  }
}
