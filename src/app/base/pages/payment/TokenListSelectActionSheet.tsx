import { Check } from 'lucide-react'
import { _t } from '@core/globals'
import { Tools } from '@core/tools'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import { usePage } from '../../ui/BasePage'
import { CoinIcon, CoinName, listedName } from '../../ui/figures'
import { Sheet } from '../../ui/sheets'

/** One coin of a list is chosen. */
export function TokenListSelectActionSheet<T extends BlockChainCoin>({
  tokenList,
  currentToken,
  onSelectToken,
}: {
  tokenList: readonly T[]
  currentToken: BlockChainCoin | null
  onSelectToken(token: T): void
}) {
  const page = usePage()
  const same = ['BelongToChain', 'Name', 'Address'] as const
  return (
    <Sheet title={_t('common.selectToken')}>
      {tokenList.map((token) => (
        <TokenListCell
          key={`${token.Name} ${token.Address}`}
          token={token}
          isCurrentToken={same.every((field) => token[field] === currentToken?.[field])}
          onCellClicked={() => page.dismissPrompt(() => onSelectToken(token))}
        />
      ))}
    </Sheet>
  )
}

export function TokenListCell({
  token,
  isCurrentToken,
  onCellClicked,
}: {
  token: BlockChainCoin
  isCurrentToken: boolean
  onCellClicked(): void
}) {
  const { ShowIcon, Symbol, ShowAddress } = token
  return (
    <button type="button" className="row account" aria-current={isCurrentToken} onClick={onCellClicked}>
      <CoinIcon image={ShowIcon} symbol={Symbol} />
      <span className="grow">
        <CoinName text={listedName(token)} />
        <small>{Tools.ellipsizeStrMiddle(ShowAddress ?? '', 12, 12)}</small>
      </span>
      {isCurrentToken && <Check />}
    </button>
  )
}
