import { type NSTAdminAction, NSTAdminActionTools, SETTLED, type Stage } from '@nk/blockchain/chain/evm/adminAction'
import { text } from './actions'

const looks: Partial<Record<Stage, 'waiting' | 'accepted' | 'failed'>> = {
  SendApplicationTx: 'waiting',
  SendConfirmTx: 'waiting',
  ConfirmTxConfirmed: 'accepted',
  ApplicationTxContractFail: 'failed',
  ConfirmTxContractFail: 'failed',
}

/** Stages move on only by a pull, so one that waits for the chain says so. */
export function ActionStage({ action: { Stage } }: { action: NSTAdminAction }) {
  return (
    <div className="action-stage">
      <b className={looks[Stage]}>{NSTAdminActionTools.actionStageToString(Stage)}</b>
      {looks[Stage] === 'waiting' && <small>{text('waitsForBlocks').replace('{}', String(SETTLED))}</small>}
    </div>
  )
}
