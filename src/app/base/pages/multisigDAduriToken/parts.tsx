import { TriangleAlert, type LucideIcon } from 'lucide-react'
import type { ComponentProps, ReactNode } from 'react'
import { TAG_LENGTH } from '@core/fields'
import { _t, RedEvave } from '@core/globals'
import { Tools } from '@core/tools'
import { chainAddressToHumanAddress } from '@nk/blockchain/chain/blockchainTools'
import type { ClaimedPayment } from '@nk/blockchain/multisig/payment'
import { chainTitle } from '../../ui/chainTitle'
import { TextInputA } from '../../ui/controls'
import { Address } from '../../ui/Address'
import { Figures, formatAmount } from '../../ui/figures'
import { NFTImageComp } from '../token/NFTImageComp'
import './multisig.css'

interface Typed {
  readonly Threshold: number
  readonly Partners: readonly unknown[]
  readonly Version?: string
}
export const majorOf = (version: string): string => `(v${Tools.splitVersion(version).bigNum})`
/** "2-of-3 (v1)" */
export const typeOf = ({ Threshold, Partners, Version }: Typed): string =>
  `${Threshold}-of-${Partners.length}${Version ? ` ${majorOf(Version)}` : ''}`

export function Section({ title }: { title: string }) {
  return (
    <div className="section">
      <h2>{title}</h2>
    </div>
  )
}

export function Fact({ title, isBad, children }: { title: string; isBad?: boolean; children: ReactNode }) {
  return (
    <div className="pair">
      <span>{title}</span>
      <span className={isBad ? 'is-bad' : undefined}>{children}</span>
    </div>
  )
}

/** An order's nonce, with the contract's once that has passed it. */
export function NonceFact({ nonce, current }: { nonce: number; current: number }) {
  return (
    <Fact title="Nonce" isBad={current > nonce}>
      {current > nonce ? `${nonce} (now ${current})` : nonce}
    </Fact>
  )
}

export function AddressFact({ title, chain, address }: { title: string; chain: string | null; address: string }) {
  return (
    <>
      <small>{title}</small>
      <Address text={chainAddressToHumanAddress(chain ?? '', address)} />
    </>
  )
}

interface Placed extends Typed {
  readonly BelongToChain: string | null
  readonly Address: string
  readonly isConfirmed?: boolean
}

/** An address is shown once money that arrives there can be moved. */
export function AccountFacts({ account }: { account: Placed }) {
  return (
    <div className="card facts">
      <Fact title={_t('common.blockChain')}>{chainTitle(account.BelongToChain ?? '')}</Fact>
      <Fact title={_t('MultisigEToken.type')}>{typeOf(account)}</Fact>
      {account.isConfirmed !== false && (
        <AddressFact title={_t('MultisigEToken.address')} chain={account.BelongToChain} address={account.Address} />
      )}
    </div>
  )
}

export interface PaymentFactsProps {
  chain: string
  payment: ClaimedPayment
  nft?: ComponentProps<typeof NFTImageComp>['nftoken'] | null
  /** What the user calls the account that pays. */
  accountName?: string | null
  /** The account holds less. */
  isShort?: boolean
  children?: ReactNode
}

export function PaymentFacts({ chain, payment, nft, accountName, isShort, children }: PaymentFactsProps) {
  const { FromAddress, ToAddress, TokenSymbol, AmountDefaultUnit: amount } = payment
  const name = accountName || RedEvave.Blockchain.multisigModuleOfChain(chain)?.heldAccount(FromAddress)?.Name
  return (
    <div className="card facts">
      <div className="subject">
        {nft && <NFTImageComp nftoken={nft} />}
        <div>
          <b className={isShort ? 'is-bad' : undefined}>
            <Figures text={amount ? formatAmount(amount, TokenSymbol) : TokenSymbol} />
          </b>
          <small>{chainTitle(chain)}</small>
        </div>
      </div>
      <AddressFact title={_t('MultisigEToken.to')} chain={chain} address={ToAddress} />
      <AddressFact
        title={[_t('MultisigEToken.from'), name].filter(Boolean).join(' · ')}
        chain={chain}
        address={FromAddress}
      />
      {children}
    </div>
  )
}

/** What the phone has found out, in a sentence or two. Without an icon of its own it warns. */
export function Verdict({ icon: Icon, title, text }: { icon?: LucideIcon; title: string; text?: string }) {
  return (
    <div className={Icon ? 'card verdict is-good' : 'card verdict is-bad'} role={Icon ? 'status' : 'alert'}>
      {Icon ? <Icon /> : <TriangleAlert />}
      <div>
        <b>{title}</b>
        {text && <p>{text}</p>}
      </div>
    </div>
  )
}

/** No wallet signs for others with the key of an account that has partners itself. */
export function isShared(address: string): boolean {
  const { WalletAccounts, MultisigAccounts } = RedEvave.WalletMgr
  const shared = [...MultisigAccounts, ...WalletAccounts.flatMap((wallet) => wallet.HoldingChainCoinMultiKeyTrx)]
  return shared.some((held) => Tools.isSameAddress(held.Address, address))
}

/** A partner's tag while it is edited. */
export interface TagState {
  readonly Tag: string
  /** The app has filled it in: the user's own takes its place. */
  readonly isAutoTag: boolean
}
export const isTagDuplicate = (tag: string, partners: readonly TagState[]): boolean =>
  !!tag && partners.filter(({ Tag }) => Tag === tag).length > 1
export const isAddressDuplicate = (address: string, partners: readonly { readonly Address: string }[]): boolean =>
  partners.filter((partner) => Tools.isSameAddress(partner.Address, address)).length > 1

interface HolderCardProps {
  title: string
  /** Beside the title, and at the end of its line. */
  mark?: ReactNode
  end?: ReactNode
  children: ReactNode
}

/** One of those who hold an account. */
export function HolderCard({ title, mark, end, children }: HolderCardProps) {
  return (
    <section className="card partner" aria-label={title}>
      <div className="pair">
        <b className="mark">
          {title}
          {mark}
        </b>
        <span>{end}</span>
      </div>
      {children}
    </section>
  )
}

/** Its children are the address. */
interface PartnerCardProps extends Omit<HolderCardProps, 'title'> {
  index: number
  partners: readonly TagState[]
  onTagChange(tag: string): void
  onTagLeft?(): void
}

export function PartnerCard({ index, partners, mark, end, children, onTagChange, onTagLeft }: PartnerCardProps) {
  const { Tag, isAutoTag } = partners[index]!
  return (
    <HolderCard title={`${_t('MultisigEToken.address')}-${index + 1}`} mark={mark} end={end}>
      {children}
      <TextInputA
        label={_t('MultisigEToken.tag')}
        placeholder={_t('MultisigEToken.tagInputPrompt')}
        maxLength={TAG_LENGTH}
        value={Tag}
        onChangeText={onTagChange}
        onFocus={({ target }) => isAutoTag && target.select()}
        onBlur={onTagLeft}
        wrong={isTagDuplicate(Tag, partners) && _t('MultisigEToken.duplicateTag')}
      />
    </HolderCard>
  )
}
