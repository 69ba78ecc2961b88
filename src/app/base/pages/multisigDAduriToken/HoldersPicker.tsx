import { Users } from 'lucide-react'
import { useState } from 'react'
import { _t } from '@core/globals'
import { usePage } from '../../ui/BasePage'
import { ListCell } from '../../ui/controls'
import { Wheel, WheelSheet } from '../../ui/Wheel'

interface Props {
  holders: number
  signers: number
  mostHolders: number
  leastSigners: number
  onConfirm(holders: number, signers: number): void
}

const range = (least: number, most: number) => Array.from({ length: most - least + 1 }, (_, i) => least + i)

/** A row that says how many hold an account and how many must sign; it opens two wheels. */
export function HoldersPicker(props: Props) {
  const page = usePage()
  const numbers = [
    [_t('MultisigEToken.chooseHoldersNumber'), props.holders],
    [_t('MultisigEToken.chooseSignersNumber'), props.signers],
  ]
  const chosen = numbers.map((pair) => pair.join('\u00a0')).join(', ')
  return (
    <div className="card">
      <ListCell icon={Users} title={chosen} onPress={() => page.showPrompt(<HoldersSheet {...props} />)} />
    </div>
  )
}

function HoldersSheet({ mostHolders, leastSigners, onConfirm, ...chosen }: Props) {
  const [holders, setHolders] = useState(chosen.holders)
  const [most, setMost] = useState(chosen.signers)
  const signers = Math.min(most, holders)
  return (
    <WheelSheet title={_t('MultisigEToken.multiSigType')} onConfirm={() => onConfirm(holders, signers)}>
      <Wheel
        label={_t('MultisigEToken.holdersNumber')}
        options={range(2, mostHolders)}
        value={holders}
        onChange={setHolders}
      />
      <Wheel
        label={_t('MultisigEToken.signersNumber')}
        options={range(leastSigners, holders)}
        value={signers}
        onChange={setMost}
      />
    </WheelSheet>
  )
}
