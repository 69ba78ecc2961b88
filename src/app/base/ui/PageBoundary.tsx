import { Button } from 'antd-mobile'
import { ChevronLeft, TriangleAlert } from 'lucide-react'
import { Component, type ReactNode } from 'react'
import { _t } from '@core/globals'
import { EmptyView, IconButton } from './controls'

interface Props {
  children: ReactNode
  onBack?(): void
}

/** Keeps the fault of one page from taking the whole app down. */
export class PageBoundary extends Component<Props, { error: unknown }> {
  override state = { error: undefined }

  static getDerivedStateFromError(error: unknown) {
    return { error }
  }

  override render() {
    const { error } = this.state
    const { children, onBack } = this.props
    if (error === undefined) return children
    return (
      <>
        <header className="header bar">
          {onBack && <IconButton icon={ChevronLeft} label={_t('common.back')} onPress={onBack} />}
        </header>
        <EmptyView icon={TriangleAlert} title={_t('common.error')} text={String(error)}>
          <Button color="primary" onClick={() => location.reload()}>
            {_t('common.tryAgain')}
          </Button>
        </EmptyView>
      </>
    )
  }
}
