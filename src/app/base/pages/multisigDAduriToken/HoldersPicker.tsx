import { Picker } from 'antd-mobile'
import { Users } from 'lucide-react'
import { useState } from 'react'
import { _t } from '@core/globals'
import { ListCell } from '../../ui/controls'
import { useBack } from '../../ui/navigation'

interface Props {
  holders: number
  signers: number
  mostHolders: number
  leastSigners: number
  onConfirm(holders: number, signers: number): void
}

const column = (title: string, least: number, most: number) =>
  Array.from({ length: most - least + 1 }, (_, i) => ({ value: least + i, label: `${title}: ${least + i}` }))

/** A row that says how many hold an account and how many must sign; it opens two wheels. */
export function HoldersPicker({ holders, signers, mostHolders, leastSigners, onConfirm }: Props) {
  const [isOpen, setOpen] = useState(false)
  useBack(isOpen, () => setOpen(false))
  const chosen = `${_t('MultisigEToken.chooseHoldersNumber')} ${holders}, ${_t('MultisigEToken.chooseSignersNumber')} ${signers}`
  return (
    <div className="card">
      <ListCell icon={Users} title={chosen} onPress={() => setOpen(true)} />
      <Picker
        visible={isOpen}
        title={_t('MultisigEToken.multiSigType')}
        confirmText={_t('createOBWalletPage.confirm')}
        cancelText={_t('createOBWalletPage.cancel')}
        value={[holders, signers]}
        columns={([count]) => [
          column(_t('MultisigEToken.holdersNumber'), 2, mostHolders),
          column(_t('MultisigEToken.signersNumber'), leastSigners, Number(count ?? holders)),
        ]}
        onConfirm={([count, needed]) => onConfirm(Number(count), Math.min(Number(needed), Number(count)))}
        onClose={() => setOpen(false)}
        destroyOnClose
      />
    </div>
  )
}
