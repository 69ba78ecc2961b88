import { Button } from 'antd-mobile'
import { _t } from '@core/globals'
import { Tools } from '@core/tools'
import type { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import { usePage } from '../../../ui/BasePage'
import { Address } from '../../../ui/Address'
import type { HashSignData, PanelResult, SignedHash } from '../requests'
import { withPassword } from './unlock'
import { RelatedTokenBlock } from './WalletListPopView'
import { Fact, type PanelProps, Risk, WalletFact, WebviewBasePopView } from './WebviewBasePopView'
import { whyFailed } from '../../../ui/whyFailed'

/** Signs a site's hashes, all or none. */
export function ETHLikeHashSignPopView(panel: PanelProps<SignedHash[]> & { hashSignData: HashSignData }) {
  const { currentWallet, callback } = panel
  const { Token, HashList, Descript, RelatedToken } = panel.hashSignData
  const page = usePage()

  async function sign(wallet: HDWallet, password: string): Promise<PanelResult<SignedHash[]>> {
    try {
      const signed: SignedHash[] = []
      for (const hash of HashList)
        signed.push({
          hash,
          signature: Tools.addHexHeader(await wallet.signMessageHashForToken(Token, hash, password)),
        })
      return [false, 'Success', signed]
    } catch (error) {
      return [true, _t('paymentETHPage.singFail'), whyFailed(error)]
    } finally {
      page.hideActivityToast()
    }
  }
  const onSignButtonClicked = () =>
    void withPassword(page, panel, _t('DEFIPage.signsHashes'), async (wallet, password) =>
      callback(...(await sign(wallet, password))),
    )

  const button = (
    <Button block color="primary" onClick={onSignButtonClicked}>
      {_t('SignOrder.sign')}
    </Button>
  )
  return (
    <WebviewBasePopView panel={panel} title={_t('DEFIPage.signConfirm')} foot={button}>
      <Risk text={_t('DEFIPage.hashRisk')} />
      {Descript && (
        <Fact label={_t('DEFIPage.siteSays')}>
          <p>{Descript}</p>
        </Fact>
      )}
      <Fact label={_t('DEFIPage.hashes')} value={HashList.length}>
        {HashList.map((hash, i) => (
          <Address key={i} text={Tools.addHexHeader(hash)} />
        ))}
      </Fact>
      <WalletFact wallet={currentWallet} coin={Token}>
        {currentWallet && RelatedToken && <RelatedTokenBlock wallet={currentWallet} related={RelatedToken} />}
      </WalletFact>
    </WebviewBasePopView>
  )
}
