import { Button } from 'antd-mobile'
import { ChevronRight, Image, Plus } from 'lucide-react'
import { useImperativeHandle, useRef, useState, type Ref } from 'react'
import { _t, BlockchainDef } from '@core/globals'
import { MINUTE } from '@core/spans'
import type { NFT } from '@nk/blockchain/wallet/NFTHolder'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import { EmptyView, NotLoadedView } from '../../ui/controls'
import { UIMgr } from '../../ui/navigation/navigation'
import { RefreshListView, type RefreshList } from '../../ui/lists/RefreshListView'
import { useListLoad } from '../../ui/lists/useListLoad'
import { NFTImageComp } from './NFTImageComp'
import './nft.css'

/** The NFTs come standard by standard, and page by page. */
const LOAD_LIMIT = MINUTE

export interface NftList {
  /** After an NFT came or went. */
  patch_refreshListView(): void
  /** Without the spinner: the user has not asked. */
  refreshQuietly(): void
  scrollToOffset(offset: number): void
}

interface Props {
  wallet: WalletAccount | null
  chain?: string
  /** What the owner of the list refreshes along with it. */
  requestRefreshNftInfos?(): void
  ref?: Ref<NftList>
}

/** The NFTs of a wallet on one chain. */
export function TokenNftList({ wallet, chain: asked, requestRefreshNftInfos, ref }: Props) {
  const [chain] = useState(() => asked ?? BlockchainDef.CHAIN_NAME.Ethereum)
  const held = () => wallet?.NFTsOfChain(chain) ?? []
  const [nfts, setNfts] = useState(held)
  const [refreshes, setRefreshes] = useState(0)
  const list = useRef<RefreshList>(null)
  const takeRows = () => setNfts(held())
  const { hasFailed, run, runNext, endRefresh } = useListLoad(list, { limit: LOAD_LIMIT, takeRows })

  const load = (work: (wallet: WalletAccount) => Promise<unknown>, start = run) => {
    requestRefreshNftInfos?.()
    if (wallet) void start(() => work(wallet), 'update nft list fail: ')
    else endRefresh()
  }
  const refresh = () => {
    setRefreshes((count) => count + 1)
    load(({ NftUtil }) => NftUtil.getNftTokenList(chain))
  }
  /** The server can't go on from one that the user has added. */
  const lastListed = () => held().findLast(({ isManuallyAdd }) => !isManuallyAdd) ?? null

  useImperativeHandle(ref, () => ({
    patch_refreshListView() {
      list.current?.beginHeaderRefresh()
      setTimeout(() => {
        endRefresh()
        takeRows()
      }, 500)
    },
    refreshQuietly: refresh,
    scrollToOffset: (offset) => list.current?.scrollToOffset({ offset, animated: false }),
  }))

  const add = (
    <Button onClick={() => UIMgr.push('AddNftPage', { wallet, chain })}>
      <Plus />
      {_t('NFTPage.addNftButton')}
    </Button>
  )
  return (
    <RefreshListView
      ref={list}
      data={nfts}
      keyOf={({ ContractAddress, TokenID }) => `${ContractAddress}#${TokenID}`}
      renderItem={(nft) => <TokenNFTListCell nftoken={nft} attempt={refreshes} />}
      empty={
        hasFailed ? (
          <NotLoadedView title={_t('NFTPage.notLoaded')}>{add}</NotLoadedView>
        ) : (
          <EmptyView icon={Image} title={_t('NFTPage.noNftYet')}>
            {add}
          </EmptyView>
        )
      }
      footer={nfts.length > 0 && <div className="foot">{add}</div>}
      onHeaderRefresh={refresh}
      onFooterRefresh={() =>
        load(({ NftUtil }) => NftUtil.getMoreNftTokenList(chain, { lastNft: lastListed() }), runNext)
      }
    />
  )
}

/** Of a line: a maker may have written ten thousand characters, which the browser would all lay out. */
const MOST_SEEN = 200

export function TokenNFTListCell({ nftoken, attempt }: { nftoken: NFT; attempt: number }) {
  const { Name, Description, Balance, hasLeft, isNorvikDAduriRC1155Token } = nftoken
  return (
    <button type="button" className="row" onClick={() => UIMgr.push('NonFungibleTokenInfoPage', { token: nftoken })}>
      <NFTImageComp nftoken={nftoken} attempt={attempt} />
      <span className="grow">
        <b className="one-line">{Name?.slice(0, MOST_SEEN)}</b>
        <small className="one-line">
          {hasLeft ? _t('NFTPage.hasLeft') : (Description || Name)?.slice(0, MOST_SEEN)}
        </small>
      </span>
      {isNorvikDAduriRC1155Token && <b>{Balance.defaultUnit}</b>}
      <ChevronRight />
    </button>
  )
}
