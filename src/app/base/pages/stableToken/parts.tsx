import { Button } from 'antd-mobile'
import { ChevronRight } from 'lucide-react'
import type { ReactNode } from 'react'
import { _t } from '@core/globals'
import { Tools } from '@core/tools'
import { SETTLED } from '@nk/blockchain/chain/evm/transaction'
import type { stableToken } from '../../texts/stableToken'
import { Address } from '../../ui/Address'
import { Amount, formatAmount } from '../../ui/figures'
import './stableToken.css'

export type TextName = keyof typeof stableToken.stableTokenInfoPage
export const text = (name: TextName): string => _t(`stableTokenInfoPage.${name}`)

/** Under the name of its label: an address, an amount in whole tokens, or a text. */
export type Field = { label: TextName } & ({ address: string } | { amount: string; unit: string } | { value: string })
export type StageLook = 'waiting' | 'lost' | 'accepted' | 'failed'

export interface Step {
  readonly title: string
  readonly disabled?: boolean
  readonly color?: 'primary' | 'danger'
  run(): unknown
}

/** An admin action of either version, as screens show it. */
export interface ActionView {
  readonly name: string
  readonly fields: readonly Field[]
  readonly createTime: number
  readonly stage: string
  readonly look?: StageLook
}

export function Fields({ fields }: { fields: readonly Field[] }) {
  return fields.map((field) => (
    <div key={field.label} className="action-field">
      <small>{text(field.label)}</small>
      {'address' in field && <Address text={field.address} />}
      {'amount' in field && <Amount text={field.amount} unit={field.unit} />}
      {'value' in field && field.value}
    </div>
  ))
}

/** The same as text, for a question. */
export const linesOf = (fields: readonly Field[]): string[] =>
  fields.map((field) => {
    const value =
      'amount' in field ? formatAmount(field.amount, field.unit) : 'value' in field ? field.value : field.address
    return `${text(field.label)}: ${value}`
  })

/** Stages move on only by a pull, so one that waits for the chain says so. */
export function ActionStage({ stage, look }: ActionView) {
  return (
    <div className="action-stage">
      <b className={look === 'lost' ? 'waiting' : look}>{stage}</b>
      {look === 'lost' && <small>{text('notOnChain')}</small>}
      {look === 'waiting' && <small>{text('waitsForBlocks').replace('{}', String(SETTLED))}</small>}
    </div>
  )
}

/** What an action does, under its name. */
export function ActionCard({ name, fields, children }: Pick<ActionView, 'name' | 'fields'> & { children?: ReactNode }) {
  return (
    <div className="card admin-action">
      <h2>{name}</h2>
      <Fields fields={fields} />
      {children}
    </div>
  )
}

export function ActionListCell({ view, step, onOpen }: { view: ActionView; step?: Step | null; onOpen(): void }) {
  return (
    <div className="card admin-action">
      <button type="button" onClick={onOpen}>
        <span className="pair">
          <b>{view.name}</b>
          <small>{Tools.formatTimeStamp(view.createTime)}</small>
          <ChevronRight />
        </span>
        <Fields fields={view.fields} />
      </button>
      <div className="pair">
        <ActionStage {...view} />
        {step && (
          <button type="button" className="link" onClick={() => void step.run()}>
            {step.title}
          </button>
        )}
      </div>
    </div>
  )
}

/** The first has a line of its own. */
export function StepButtons({ steps }: { steps: readonly Step[] }) {
  return (
    <div className="admin-buttons">
      {steps.map(({ title, disabled, color, run }) => (
        <Button key={title} color={color} disabled={disabled} onClick={() => void run()}>
          {title}
        </Button>
      ))}
    </div>
  )
}
