import { Button } from 'antd-mobile'
import { RefreshCw } from 'lucide-react'
import { createRef } from 'react'
import { _t, BlockchainDef } from '@core/globals'
import { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import type { MnemonicLanguage } from '@nk/blockchain/wallet/mnemonic'
import { NavBarPage } from '../../ui/BasePage'
import { showRest } from '../../ui/showRest'
import { type AimProps, isForCard, LanguageChoice, loadAhead, WordList, WORDS } from './mnemonicParts'
import './wallet.css'

interface State {
  mnemonicLanguage: MnemonicLanguage
  mnemonic: string | null
  MnemonicWordList: string[]
}

/** Twelve new words to write down. */
export class GenerateMnemonicPage extends NavBarPage<AimProps, State> {
  override state: State = { mnemonicLanguage: 'en', mnemonic: null, MnemonicWordList: [] }
  private readonly words = createRef<HTMLOListElement>()

  override componentDidMount() {
    super.componentDidMount()
    void this.generate(this.state.mnemonicLanguage)
    loadAhead('ConfirmMnemonicPage', 'SetMnemonicPasswordPage')
  }
  override renderNavigationTitle() {
    return _t('createWalletPage.genMnemonic')
  }

  private async generate(language: MnemonicLanguage) {
    const mnemonic = await HDWallet.generateRandomMnemonic(language)
    if (!this.didMount || language !== this.state.mnemonicLanguage) return // another language was chosen meanwhile
    this.setState({ mnemonic, MnemonicWordList: mnemonic?.split(' ') ?? [] })
  }
  private choose = (mnemonicLanguage: MnemonicLanguage) => {
    this.setState({ mnemonicLanguage }, () => void this.generate(mnemonicLanguage))
  }

  private get isComplete() {
    return this.state.MnemonicWordList.length === WORDS
  }

  override renderPage() {
    const { mnemonicLanguage, MnemonicWordList } = this.state
    return (
      <>
        <div className="card">
          <WordList ref={this.words} words={this.isComplete ? MnemonicWordList : []} />
        </div>
        <div className="card info">
          <p>{_t('createWalletPage.copyMnemonicAttention')}</p>
          <p>
            {_t(isForCard(this.props) ? 'createDUDWalletPage.wordsAreNotEnough' : 'createWalletPage.passwordNeededToo')}
          </p>
        </div>
        <LanguageChoice languages={['en', 'cn']} selected={mnemonicLanguage} onSelect={this.choose} />
        <button type="button" className="link alone" onClick={() => void this.generate(mnemonicLanguage)}>
          <RefreshCw />
          {_t('createWalletPage.randomChange')}
        </button>
      </>
    )
  }
  override renderFoot() {
    return (
      <Button block color="primary" disabled={!this.isComplete} onClick={() => this.next()}>
        {_t('common.nextButton')}
      </Button>
    )
  }

  private next() {
    const { mnemonic: str, mnemonicLanguage: language } = this.state
    // In the check, a last word that nobody has seen is simply the one that is left
    if (!str || showRest(this.words.current)) return
    const aim = isForCard(this.props) ? { aimWalletType: BlockchainDef.WALLET_TYPE.DUD } : {}
    this.showAlert(
      _t('common.tips'),
      _t('createWalletPage.saveTips'),
      { text: _t('createWalletPage.backToCopy'), style: 'cancel' },
      {
        text: _t('createWalletPage.toCheckButton'),
        onPress: () => this.pushPage('ConfirmMnemonicPage', { Mnemonic: { str, language }, ...aim }),
      },
    )
  }
}
