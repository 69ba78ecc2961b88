import { Button } from 'antd-mobile'
import { ChevronRight, Image, Plus } from 'lucide-react'
import { useImperativeHandle, useRef, useState, type Ref } from 'react'
import { _t, BlockchainDef } from '@core/globals'
import type { NFT } from '@nk/blockchain/wallet/NFTHolder'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import { useDelay } from '../../ui/BasePage'
import { EmptyView } from '../../ui/controls'
import { UIMgr } from '../../ui/navigation'
import { RefreshListView, RefreshState, type RefreshList } from '../../ui/RefreshListView'
import { NFTImageComp } from './NFTImageComp'

const LIMIT = 60_000

export interface NftList {
  /** After an NFT came or went. */
  patch_refreshListView(): void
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
  const list = useRef<RefreshList>(null)
  const isRunning = useRef(false)
  const delay = useDelay()

  const end = () => {
    isRunning.current = false
    list.current?.endRefreshing(RefreshState.Idle)
  }
  const load = async (page: 'first' | 'next') => {
    requestRefreshNftInfos?.()
    if (!wallet) return end()
    if (isRunning.current) return
    isRunning.current = true
    const stopWatchdog = delay(end, LIMIT)
    try {
      if (page === 'first') await wallet.NftUtil.getNftTokenList(chain)
      else await wallet.NftUtil.getMoreNftTokenList(chain, { lastNft: nfts.at(-1) ?? null })
    } catch (error) {
      console.log('update nft list fail: ', error)
    }
    stopWatchdog()
    setNfts(held())
    end()
  }

  useImperativeHandle(ref, () => ({
    patch_refreshListView() {
      list.current?.beginHeaderRefresh()
      delay(() => {
        list.current?.endRefreshing(RefreshState.Idle)
        setNfts(held())
      }, 500)
    },
    scrollToOffset: (offset) => list.current?.scrollToOffset({ offset, animated: false }),
  }))

  const add = UIMgr.hasPage('AddNftPage') && (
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
      renderItem={(nft) => <TokenNFTListCell nftoken={nft} />}
      empty={
        <EmptyView icon={Image} title={_t('NFTPage.noNftYet')}>
          {add}
        </EmptyView>
      }
      footer={nfts.length > 0 && add && <div className="foot">{add}</div>}
      onHeaderRefresh={() => void load('first')}
      onFooterRefresh={() => void load('next')}
    />
  )
}

export function TokenNFTListCell({ nftoken }: { nftoken: NFT }) {
  const { Name, Description, Balance, isNorvikDAduriRC1155Token } = nftoken
  return (
    <button type="button" className="row" onClick={() => UIMgr.push('NonFungibleTokenInfoPage', { token: nftoken })}>
      <NFTImageComp nftoken={nftoken} />
      <span className="grow">
        <b className="one-line">{Name}</b>
        <small className="one-line">{Description || Name}</small>
      </span>
      {isNorvikDAduriRC1155Token && <b>{Balance.defaultUnit}</b>}
      <ChevronRight />
    </button>
  )
}
