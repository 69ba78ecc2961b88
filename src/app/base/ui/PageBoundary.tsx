import { ChevronLeft, TriangleAlert } from 'lucide-react'
import { Component, type ReactNode } from 'react'
import { _t } from '@core/globals'
import { EmptyView, IconButton } from './plainControls'

interface Props {
  children: ReactNode
  onBack?(): void
}

/** A page's code did not arrive: no connection, or a newer build has replaced it. */
export class NotLoaded extends Error {}

/** Keeps the fault of one page from taking the whole app down. */
export class PageBoundary extends Component<Props, { error: unknown }> {
  override state: { error: unknown } = { error: undefined }

  static getDerivedStateFromError(error: unknown) {
    return { error }
  }

  override render() {
    const { error } = this.state
    const { children, onBack } = this.props
    if (error === undefined) return children
    return (
      <>
        <header className="header bar" data-failed>
          {onBack && <IconButton icon={ChevronLeft} label={_t('common.back')} onPress={onBack} />}
        </header>
        <EmptyView
          icon={TriangleAlert}
          title={_t('common.error')}
          text={_t(error instanceof NotLoaded ? 'common.pageNotLoaded' : 'common.pageFault')}
        >
          <button type="button" className="link" onClick={() => location.reload()}>
            {_t('common.tryAgain')}
          </button>
        </EmptyView>
      </>
    )
  }
}
