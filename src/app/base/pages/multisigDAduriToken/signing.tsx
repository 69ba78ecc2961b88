import { ChevronLeft, ChevronRight } from 'lucide-react'
import type { ReactNode } from 'react'
import { _t } from '@core/globals'
import { SECOND } from '@core/spans'
import { fewWords, Tools } from '@core/tools'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { NorvikDAduriMultisigTxOrder as Order, SignResult } from '@nk/blockchain/multisig/order'
import type { PartnerWallet } from '@nk/blockchain/multisig/partners'
import type { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import { type Page, usePage } from '../../ui/BasePage'
import { IconButton } from '../../ui/controls'
import { Sheet } from '../../ui/sheets'
import { Spinner } from '../../ui/Spinner'
import { whyFailed } from '../../ui/whyFailed'
import { confirmPayment } from '../payment/questions'
import './multisig.css'

// What the page that collects signatures and the co-signer's page have in common

/** Some paged codes with their title, and arrows where there are several. */
export function Codes(props: {
  title: string
  page: number
  total: number
  onMove(page: number): void
  children: ReactNode
}) {
  const { title, page, total, onMove, children } = props
  return (
    <section className="card center codes" aria-label={title}>
      <b>{title}</b>
      {children}
      {total > 1 && (
        <div className="pair">
          <span>
            {page > 0 && (
              <IconButton icon={ChevronLeft} label={_t('syncGasPricesPage.prePage')} onPress={() => onMove(page - 1)} />
            )}
          </span>
          <small role="status">{`(${page + 1}/${total}P)`}</small>
          <span>
            {page < total - 1 && (
              <IconButton
                icon={ChevronRight}
                label={_t('syncGasPricesPage.nextPage')}
                onPress={() => onMove(page + 1)}
              />
            )}
          </span>
        </div>
      )}
    </section>
  )
}

/** For several questions about a multisig account or a request to sign. After it they count as unanswered. */
export const CHECK_LIMIT = 25 * SECOND

export const Checking = ({ text }: { text: string }) => (
  <div className="card verdict" role="status">
    <Spinner />
    {text}
  </div>
)

interface WalletRow {
  readonly wallet: HDWallet
  readonly coin: BlockChainCoin
  choose(): void
}

function WalletSelectPrompt({ title, rows }: { title: string; rows: readonly WalletRow[] }) {
  const page = usePage()
  return (
    <Sheet title={title}>
      {rows.map(({ wallet, coin, choose }) => (
        <button key={wallet.WalletID} type="button" className="row" onClick={() => page.dismissPrompt(choose)}>
          <img className="avatar" src={wallet.AvatarImage} alt="" />
          <span className="grow">
            <b>
              <bdi>{wallet.Name}</bdi>
            </b>
            <small>{Tools.ellipsizeStrMiddle(coin.ShowAddress ?? '', 12, 10)}</small>
          </span>
          <ChevronRight />
        </button>
      ))}
    </Sheet>
  )
}

/** A single wallet is taken unasked. */
export function chooseWallet(page: Page, title: string, rows: readonly WalletRow[]): void {
  const [only, ...others] = rows
  if (only && others.length === 0) only.choose()
  else page.showPrompt(<WalletSelectPrompt title={title} rows={rows} />)
}

/** Null when the user gives up. Else the busy toast shows. */
export async function passwordOf(page: Page, wallet: HDWallet, message: string): Promise<string | null> {
  const password = await page.passwordOf(
    wallet,
    _t('MultisigEToken.inputPassword'),
    `${fewWords(wallet.Name)}: ${message}`,
  )
  if (password === null) return null
  page.showActivityToast(_t('MultisigEToken.signing'))
  await page.pause(200) // deriving the key stops the screen: the toast must be drawn before
  return password
}

/** Has a partner whose key is on this phone sign. With several, the user chooses. */
export function signAsPartner(
  page: Page,
  order: Order,
  wallets: readonly PartnerWallet[],
  then: (result: SignResult) => void,
): void {
  const sign = async ({ PartnerWallet: wallet, PartnerToken: coin }: PartnerWallet) => {
    const { Transaction: payment, MultisigAccount: own } = order // its maker was asked then
    if (payment && !own && !(await confirmPayment(page, payment, 'partner'))) return
    const password = await passwordOf(page, wallet, _t('MultisigEToken.signAsPartnerMsg'))
    if (password === null) return
    try {
      const result = await order.signOrderWithWallet(wallet, coin, password)
      then(result)
    } catch (error) {
      page.showAlert(_t('paymentETHPage.singFail'), whyFailed(error))
    } finally {
      page.hideActivityToast()
    }
  }
  const rows = wallets.map((entry) => ({
    wallet: entry.PartnerWallet,
    coin: entry.PartnerToken,
    choose: () => void sign(entry),
  }))
  chooseWallet(page, _t('MultisigEToken.selectSignWallet'), rows)
}
