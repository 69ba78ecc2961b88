import { PullToRefresh, SpinLoading, type PullToRefreshProps } from 'antd-mobile'
import { _t } from '@core/globals'

type Props = Pick<PullToRefreshProps, 'onRefresh' | 'disabled' | 'children'> & { refreshingText?: string }

/** What is pulled down shows a spinner until the promise settles. */
export function PullRefresh({ refreshingText = _t('common.refreshing'), ...rest }: Props) {
  const spinner = <SpinLoading style={{ '--size': '20px' }} aria-label={refreshingText} />
  return <PullToRefresh {...rest} completeDelay={0} renderText={(status) => status !== 'complete' && spinner} />
}
