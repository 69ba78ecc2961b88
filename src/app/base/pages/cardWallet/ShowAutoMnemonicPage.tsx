import { Button } from 'antd-mobile'
import type { ReactNode } from 'react'
import { _t } from '@core/globals'
import { Tools } from '@core/tools'
import { platform } from '@platform'
import { NavBarPage } from '../../ui/BasePage'
import { copySecret } from '../../ui/copySecret'
import { SystemBack, UIMgr } from '../../ui/navigation/navigation'
import { CardNumberLine, CardWords } from './parts'

/** The words that were made for a card on the spot, with the card's number. */
export class ShowAutoMnemonicPage extends NavBarPage<{ Mnemonic?: string; CardID?: string }> {
  override componentDidMount(): void {
    super.componentDidMount()
    platform.clipboard.clear()
  }
  override pagePopBack(): void {
    UIMgr.popTo('ToolsPage')
  }

  override renderNavigationTitle(): ReactNode {
    return _t('createDUDWalletPage.backupMnemonic')
  }
  override renderPage(): ReactNode {
    const { Mnemonic = '', CardID } = this.props
    return (
      <>
        <SystemBack to={() => this.pagePopBack()} />
        {CardID && <CardNumberLine label={_t('createDUDWalletPage.dudCardNumber')} CardID={CardID} />}
        <CardWords Mnemonic={Mnemonic} />
      </>
    )
  }
  override renderFoot(): ReactNode {
    const { Mnemonic = '', CardID = '' } = this.props
    const lines = () => [`Time: ${Tools.formatTimeStampS()}`, `Card: ${CardID}`, `Mnemonic: ${Mnemonic}`].join('\n')
    return (
      <Button block onClick={() => void copySecret(this, lines())}>
        {_t('createDUDWalletPage.copyCardInfo')}
      </Button>
    )
  }
}
