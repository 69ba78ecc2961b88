import { Button } from 'antd-mobile'
import type { ComponentProps } from 'react'
import { _t } from '@core/globals'
import type { NorvikDAduriMultisigTxOrder as Order } from '@nk/blockchain/multisig/order'
import { usePage } from '../../ui/BasePage'
import { Sheet } from '../../ui/sheets'
import { MultisigTxOrderList } from '../home/MultisigTxOrderList'
import './multisig.css'

interface Props extends Pick<ComponentProps<typeof MultisigTxOrderList>, 'listHolder'> {
  /** Both run once the sheet has closed. */
  onSelectedOrder(order: Order): void
  onCreateButtonClicked(): void
}

/** A sheet in which the user goes on with an unfinished order, or starts another. */
export function MultisigTxOrderListPrompt({ listHolder, onSelectedOrder, onCreateButtonClicked }: Props) {
  const page = usePage()
  return (
    <Sheet title={_t('MultisigEToken.unfinishedTxOrder')}>
      <div className="body order-sheet">
        <MultisigTxOrderList
          listHolder={listHolder}
          onCellClicked={(order) => page.dismissPrompt(() => onSelectedOrder(order))}
        />
      </div>
      <div className="foot">
        <Button color="primary" onClick={() => page.dismissPrompt(onCreateButtonClicked)}>
          {_t('MultisigEToken.createNew')}
        </Button>
      </div>
    </Sheet>
  )
}
