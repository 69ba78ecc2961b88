import { X } from 'lucide-react'
import { useId, type ReactNode } from 'react'
import { _t } from '@core/globals'
import { usePage } from './BasePage'
import { IconButton, ListCell } from './plainControls'

/** The content of a page's sheet: a head with its title and "×", then rows. Open it by `page.showPrompt(<Sheet …/>)`. */
export function Sheet({ title, children }: { title: ReactNode; children: ReactNode }) {
  const page = usePage()
  const id = useId()
  return (
    <section role="dialog" aria-labelledby={id}>
      <div className="sheet-head">
        <span id={id}>{title}</span>
        <IconButton icon={X} label={_t('common.close')} onPress={() => page.dismissPrompt()} />
      </div>
      <div className="sheet-body">{children}</div>
    </section>
  )
}

type Row = Omit<Parameters<typeof ListCell>[0], 'onPress' | 'title'> & { key: string; text: string }

/** Rows to choose from. The choice is reported once the sheet has closed, so that it may open the next one. */
export function CustomizeActionSheetPrompt<R extends Row>({
  title,
  data,
  onCellClicked,
}: {
  title: ReactNode
  data: readonly R[]
  onCellClicked(key: R['key']): void
}) {
  const page = usePage()
  return (
    <Sheet title={title}>
      {data.map(({ key, text, ...row }) => (
        <ListCell key={key} title={text} {...row} onPress={() => page.dismissPrompt(() => onCellClicked(key))} />
      ))}
    </Sheet>
  )
}
