import { MessageCircle } from 'lucide-react'
import { NavBarPage } from '@app/base/ui/BasePage'
import { EmptyView } from '@app/base/ui/controls'
import { _t, RedEvave } from '@core/globals'
import type { ChatEntry } from '../ChatMgr'
import './chat.css'

interface Section {
  key: 'SectionKey_Chat'
  data: ChatEntry[]
}

/** The chat tab. */
export class AiChatHomePage extends NavBarPage<object, { sectionListData: Section[] }> {
  override state: { sectionListData: Section[] } = { sectionListData: [] }

  override componentDidMount(): void {
    super.componentDidMount()
    this.showList().catch((error: unknown) => console.log('reloadListData error: ', error))
    this.runDelay(
      () => this.update().catch((error: unknown) => console.log('update new chat list error: ', error)),
      200,
    )
  }

  async reloadListData(): Promise<Section[]> {
    return [{ key: 'SectionKey_Chat', data: (await RedEvave.loadAiChat()).getChatList() }]
  }
  private async showList() {
    this.setState({ sectionListData: await this.reloadListData() })
  }
  private async update() {
    await (await RedEvave.loadAiChat()).updateChatListFromNetWork()
    await this.showList()
  }

  override renderNavigationTitle() {
    return _t('aiChat.aiChat')
  }
  override navigationLeftButton() {
    return null
  }

  override renderPage() {
    const { sectionListData } = this.state
    if (sectionListData.length === 0) return <EmptyView icon={MessageCircle} title={_t('aiChat.noChats')} />
    return sectionListData.map(({ key, data }) => (
      <section key={key}>
        <div className="section">
          <h2>{_t('aiChat.chat')}</h2>
        </div>
        <div className="card">
          {data.map((entry) => (
            <ChatRow key={entry.UID} {...entry} />
          ))}
        </div>
      </section>
    ))
  }
}

function ChatRow({ Icon, Title, Description, unReadBadgeStyle }: ChatEntry) {
  return (
    <div className="row">
      <span className={unReadBadgeStyle ? 'chat-icon unread' : 'chat-icon'}>
        <img src={Icon} alt={unReadBadgeStyle ? _t('aiChat.unread') : ''} />
      </span>
      <span className="grow">
        <b>{Title}</b>
        {Description && <small>{Description}</small>}
      </span>
    </div>
  )
}
