import { MULTISIG_FUNCTION } from '@coldwallet/qr/protocol'
import { sharedBitcoin, type SharedCoin, sharedTron } from '@coldwallet/qr/sharedAddress'
import { _t, StoreMgr } from '@core/globals'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import { hangingOnCoin } from '@nk/blockchain/wallet/holding'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import { type Page, usePage } from '../../ui/BasePage'
import { AssetPageCreateReturn } from '../../ui/navigation/popReturn'
import { lossesIn } from '../coinManagement/openEnds'
import { MultiKeyTRXTokenInfoCell, MultiSigTokenInfoCell } from './cells'

// On a coin's information page

interface Props {
  token: BlockChainCoin
  wallet: WalletAccount
}

const sharing = (page: Page, token: SharedCoin) => ({
  buttonTitle: _t('MultiSigBTC.shareTitle'),
  onClicked: () => page.pushPage('ShareMultiSigInfoPage', { qrShowData: { function: MULTISIG_FUNCTION.SHARE, token } }),
})

export function MultiSigBTCInfoView({ token, wallet }: Props) {
  const page = usePage()
  const coin = wallet.HoldingChainCoinMultiSigBtc.find((held) => held === token)
  if (!coin || !['HD', 'Cold'].includes(wallet.WalletType)) return null
  return <MultiSigTokenInfoCell tokenInfo={sharedBitcoin(coin)} {...sharing(page, coin)} />
}

export function MultiKeyTRXInfoView({ token, wallet }: Props) {
  const page = usePage()
  const account = wallet.HoldingChainCoinMultiKeyTrx.find((held) => held === token)
  if (!account) return null

  const remove = async () => {
    page.showActivityToast(_t('manageHDWalletCoinPage.removingCoin'))
    await page.pause(50)
    wallet.removeCoinFromWallet(account)
    page.changeActivityToastText(_t('MultiKeyTRX.deleteSuc'))
    await page.pause(1000)
    page.popToPage('tabAssessmentHome', AssetPageCreateReturn())
  }
  const askToRemove = async () => {
    await StoreMgr.readHistories()
    const losses = lossesIn(hangingOnCoin(account, wallet.HoldingChainCoin))
    page.showAlert(
      _t('manageHDWalletCoinPage.willUnbindCoin').replace('{}', () => account.ShowName),
      [_t('manageHDWalletCoinPage.willUnbindCoinMultiKeyTRX'), ...losses].join('\n'),
      { text: _t('manageHDWalletCoinPage.cancelUnbindCoin'), style: 'cancel' },
      { text: _t('manageHDWalletCoinPage.unbindCoin'), style: 'destructive', onPress: () => void remove() },
    )
  }
  return (
    <MultiKeyTRXTokenInfoCell
      tokenInfo={sharedTron(account)}
      {...(account.isActivity && wallet.WalletType === 'HD' && sharing(page, account))}
      onDeleteClicked={() => void askToRemove()}
    />
  )
}
