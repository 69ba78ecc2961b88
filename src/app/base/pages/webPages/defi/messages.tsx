import { BellOff } from 'lucide-react'
import { useEffect, useRef, useState, type ReactNode } from 'react'
import { APP_EVENT } from '@core/events'
import { _t, PushNotifyMgr } from '@core/globals'
import { LIMIT } from '@core/spans'
import { Tools } from '@core/tools'
import type { DefiPushMessage } from '@function_module/push/DefiPushMessage'
import { NavBarPage, usePage } from '../../../ui/BasePage'
import { EmptyView, NotLoadedView } from '../../../ui/controls'
import { PullRefresh } from '../../../ui/lists/PullRefresh'
import { type RefreshList, RefreshListView } from '../../../ui/lists/RefreshListView'
import { useListLoad } from '../../../ui/lists/useListLoad'
import './defi.css'

function DeFiMessageListCell({ message, onPress }: { message: DefiPushMessage; onPress(): void }) {
  const { HadRead, BriefIntro, PublishTime, DetailInfo } = message
  return (
    <button type="button" className="row plain defi-message" onClick={onPress}>
      {!HadRead && <i className="unread" role="img" aria-label={_t('PushMessagePage.unread')} />}
      <span className="grow">
        <span className="pair">
          <b>{BriefIntro}</b>
          <small>{Tools.formatTimeStamp(PublishTime)}</small>
        </span>
        <small className="excerpt">{DetailInfo}</small>
      </span>
    </button>
  )
}

function MessageList() {
  const page = usePage()
  const manager = PushNotifyMgr.DefiMessageMgr
  const list = useRef<RefreshList>(null)
  const [messages, setMessages] = useState([...manager.Messages])
  const takeRows = () => setMessages([...manager.Messages])
  const { hasFailed, run, runNext } = useListLoad(list, { limit: LIMIT.long, takeRows })
  const load = (work: () => Promise<unknown>, start = run) => void start(work, 'get DeFi push message error: ')
  useEffect(() => void list.current?.beginHeaderRefresh(), [])

  const open = (message: DefiPushMessage) => {
    message.setHaveRead()
    takeRows()
    page.sendEvent(APP_EVENT.getDefiNewPushMessage, manager.Messages) // the page below counts the unread ones
    page.pushPage('DefiPushMessageDetailPage', { message })
  }
  return (
    <RefreshListView
      ref={list}
      data={messages}
      keyOf={({ MessageID }) => MessageID ?? ''}
      renderItem={(message) => <DeFiMessageListCell message={message} onPress={() => open(message)} />}
      empty={
        hasFailed ? (
          <NotLoadedView title={_t('PushMessagePage.notLoaded')} />
        ) : (
          <EmptyView icon={BellOff} title={_t('PushMessagePage.noMoreMessage')} />
        )
      }
      onHeaderRefresh={() => load(() => manager.getPushMessageList())}
      onFooterRefresh={() => load(() => manager.getNextPushMessages(), runNext)}
    />
  )
}

export class DefiPushMessageListPage extends NavBarPage {
  override renderNavigationTitle(): ReactNode {
    return _t('PushMessagePage.message')
  }
  override renderPage(): ReactNode {
    return <MessageList />
  }
}

export class DefiPushMessageDetailPage extends NavBarPage<{ message: DefiPushMessage }> {
  override renderNavigationTitle(): ReactNode {
    return _t('PushMessagePage.message')
  }
  override renderPage(): ReactNode {
    const { BriefIntro, PublishTime, DetailInfo } = this.props.message
    return (
      <PullRefresh onRefresh={() => this.pause(1000)} refreshingText={_t('PushMessagePage.updateInfo')}>
        <article className="card defi-letter">
          <h2>{BriefIntro}</h2>
          <small>{Tools.formatTimeStamp(PublishTime)}</small>
          <p>{DetailInfo}</p>
        </article>
      </PullRefresh>
    )
  }
}
