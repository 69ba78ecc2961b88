import { Button } from 'antd-mobile'
import type { ReactNode } from 'react'
import type { SharedBitcoin, SharedTron } from '@coldwallet/qr/sharedAddress'
import { _t, StoreMgr } from '@core/globals'
import { MultiSigBTCHelper } from '@nk/blockchain/chain/bitcoin/MultiSigBTCHelper'
import { MultiKeyTRXHelper } from '@nk/blockchain/chain/tron/MultiKeyTRXHelper'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import type { Page } from '../../ui/BasePage'
import { Address } from '../../ui/Address'
import { whyFailed } from '../../ui/whyFailed'
import { Fact, HolderCard, Section } from '../multisigDAduriToken/parts'
import './multisigKeys.css'

/**
 * False when the user has read why the wallet doesn't have them. Backup words don't bring back an account of several
 * keys, so it is on disk before the page says that it was added.
 */
export async function addCoins(
  page: Page,
  wallet: WalletAccount,
  coins: readonly BlockChainCoin[],
  refusal: string,
): Promise<boolean> {
  const held = coins.map((coin) => wallet.insertCoinToWallet(coin, true))
  const isTaken = held.length > 0 && !held.some((one) => 'error' in one)
  const saved = isTaken ? StoreMgr.flushed().then(() => null, whyFailed) : Promise.resolve(refusal)
  const problem = await page.waitFor(saved, { busy: _t('MultisigEToken.CreatingLocalAccount') })
  if (problem === null) return true
  for (const coin of coins) if (held.includes(coin)) wallet.removeCoinFromWallet(coin)
  page.showAlert(problem)
  return false
}

interface AccountProps {
  address: string
  threshold: number
  holders: number
  children?: ReactNode
}

export function AccountCard({ address, threshold, holders, children }: AccountProps) {
  return (
    <div className="card facts">
      <small>{_t('MultiSigBTC.address')}</small>
      <Address text={address} />
      <Fact title={_t('MultiSigBTC.type')}>{`${threshold}-of-${holders}`}</Fact>
      {children}
    </div>
  )
}

function KeyCard({ title, isOwn, text, note }: { title: string; isOwn: boolean; text: string; note: string }) {
  return (
    <HolderCard title={title} end={isOwn && <small className="own-key">{_t('MultiSigBTC.mylogo')}</small>}>
      <Address text={text} />
      <small>{note}</small>
    </HolderCard>
  )
}

interface Buttons {
  buttonTitle?: string
  onClicked?(): void
  onDeleteClicked?(): void
}

function CellButtons({ buttonTitle, onClicked, onDeleteClicked }: Buttons) {
  if (!onClicked && !onDeleteClicked) return null
  return (
    <div className="cell-buttons">
      {onClicked && (
        <Button block color="primary" onClick={onClicked}>
          {buttonTitle}
        </Button>
      )}
      {onDeleteClicked && (
        <Button block color="danger" fill="none" onClick={onDeleteClicked}>
          {_t('MultiKeyTRX.deleteTitle')}
        </Button>
      )}
    </div>
  )
}

export const isOwnPublicKey = (key: string): boolean =>
  !!MultiSigBTCHelper.pointOf(key) && MultiSigBTCHelper.isSameAddresses(key)

/** A Bitcoin M-of-N address and its holders. */
export function MultiSigTokenInfoCell({ tokenInfo, ...buttons }: { tokenInfo: SharedBitcoin } & Buttons) {
  const { address, signTotal, partners, tag } = tokenInfo
  return (
    <>
      <AccountCard address={address} threshold={signTotal} holders={partners.length}>
        {tag && <Fact title={_t('MultiSigBTC.tag')}>{tag}</Fact>}
      </AccountCard>
      <Section title={_t('MultiSigBTC.partners')} />
      {partners.map((partner, index) => (
        <KeyCard
          key={index}
          title={`${_t('MultiSigBTC.publicKey')}${index + 1}`}
          isOwn={isOwnPublicKey(partner.pub)}
          text={partner.pub}
          note={`${_t('MultiSigBTC.tag')}: ${partner.tag}`}
        />
      ))}
      <CellButtons {...buttons} />
    </>
  )
}

/** A TRON multi-key account and its holders. */
export function MultiKeyTRXTokenInfoCell({ tokenInfo, ...buttons }: { tokenInfo: SharedTron } & Buttons) {
  const { address, threshold, keys } = tokenInfo
  return (
    <>
      <AccountCard address={address} threshold={threshold} holders={keys.length} />
      <Section title={_t('MultiKeyTRX.keysTitle')} />
      {keys.map((key, index) => (
        <KeyCard
          key={index}
          title={_t('MultiKeyTRX.keyNumber').replace('{}', String(index + 1))}
          isOwn={MultiKeyTRXHelper.isSameAddresses(key.Address)}
          text={key.Address}
          note={_t('MultiKeyTRX.keyWeight').replace('{}', String(key.Weight))}
        />
      ))}
      <CellButtons {...buttons} />
    </>
  )
}
