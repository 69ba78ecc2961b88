import { ChevronLeft, TriangleAlert } from 'lucide-react'
import { Component, type ReactNode } from 'react'
import { _t, StoreMgr } from '@core/globals'
import { NotReadYet } from '@store/recordManager'
import { EmptyView, IconButton } from '../plainControls'
import { Opening } from '../Spinner'

interface Props {
  children: ReactNode
  onBack?(): void
}

/** A page's code did not arrive: no connection, or a newer build has replaced it. */
export class NotLoaded extends Error {}

interface State {
  error: unknown
  hasHistories: boolean
}

/**
 * Keeps the fault of one page from taking the whole app down. Right after the start, long histories are still being read: a
 * page that needs one is drawn once they are there.
 */
export class PageBoundary extends Component<Props, State> {
  override state: State = { error: undefined, hasHistories: false }

  static getDerivedStateFromError(error: unknown) {
    return { error }
  }
  override componentDidCatch(error: unknown) {
    if (!(error instanceof NotReadYet) || this.state.hasHistories) return
    const drawAgain = () => this.setState({ error: undefined, hasHistories: true })
    void StoreMgr.readHistories().then(drawAgain, drawAgain)
  }

  override render() {
    const { error, hasHistories } = this.state
    const { children, onBack } = this.props
    if (error === undefined) return children
    if (error instanceof NotReadYet && !hasHistories) return <Opening />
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
