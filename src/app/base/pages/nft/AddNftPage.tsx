import type { ReactNode } from 'react'
import { APP_EVENT } from '@core/events'
import { _t, BlockchainDef } from '@core/globals'
import { LIMIT } from '@core/spans'
import { PROMISE_TIMEOUT } from '@core/tools'
import { isValidatdAduriAddress } from '@nk/blockchain/chain/blockchainTools'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { NFT } from '@nk/blockchain/wallet/NFTHolder'
import { isTokenID, probeNft } from '@nk/blockchain/wallet/probeNft'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import { firstEmpty, MainButton } from '../../ui/MainButton'
import { NavBarPage } from '../../ui/BasePage'
import { TextInputA } from '../../ui/controls'
import { plainDigits } from '../../ui/amount'
import { AddressField } from '../qr/AddressField'
import { FieldButtons, FieldScanner } from '../qr/fieldScanner'
import type { CommonScanResult } from '../qr/QRCodeCommonScannerPage'

interface Props extends CommonScanResult {
  wallet: WalletAccount | null
  chain?: string
  /** Fills the form. */
  nftInfo?: { readonly ContractAddress?: string; readonly TokenID?: string }
}
interface State {
  inputContractAddress: string
  inputTokenID: string
}

/** Adds an NFT that no list names, once its contract has said that the wallet owns it. */
export class AddNftPage extends NavBarPage<Props, State> {
  override state: State = {
    inputContractAddress: this.props.nftInfo?.ContractAddress ?? '',
    inputTokenID: this.props.nftInfo?.TokenID ?? '',
  }
  private readonly scanner = new FieldScanner(this)

  override componentDidUpdate(before: Props): void {
    this.scanner.update(before, this.props)
  }

  private get currentChain(): string {
    return this.props.chain ?? BlockchainDef.CHAIN_NAME.Ethereum
  }
  isValidateAddress(text: string): boolean {
    return isValidatdAduriAddress(this.currentChain, text)
  }
  isInputsValid(): boolean {
    return this.isValidateAddress(this.state.inputContractAddress) && isTokenID(this.state.inputTokenID)
  }

  async onNextButtonClicked(): Promise<void> {
    const { wallet } = this.props
    const [coin] = [wallet?.mainTokenOfChain(this.currentChain)].flat()
    if (!wallet || !coin) return this.showAlert(_t('NFTPage.noGasToken'), _t('NFTPage.noGasTokenMsg'))
    try {
      const wait = { busy: _t('NFTPage.updatingInfo'), limit: LIMIT.long }
      const { nft, isOwned } = await this.waitFor(this.lookUp(wallet, coin), wait)
      if (isOwned) this.add(wallet, nft)
      else if (nft.isNorvikDAduriRC721Token)
        this.showAlert(_t('NFTPage.differentOwner'), _t('NFTPage.differentOwnerMsg'))
      else this.showAlert(_t('NFTPage.ownerNumberZero'), _t('NFTPage.ownerNumberZeroMgs'))
    } catch (error) {
      if (error === PROMISE_TIMEOUT) return this.toastMessage(_t('NFTPage.updateTimeOut'), 1500)
      console.log('try add nft fail: ', error)
      this.showAlert(_t('NFTPage.addNftFail'), _t('NFTPage.addNftFailMsg'))
    }
  }
  private async lookUp(wallet: WalletAccount, coin: BlockChainCoin) {
    const nft = await probeNft(coin, this.state.inputContractAddress, this.state.inputTokenID)
    const isOwned = await nft.checkIsOwned()
    // Reading the metadata stores the NFT, which would overwrite the record of one that is held
    const held = wallet.HoldingNFToken.find((other) => other.isSameToken(nft))
    return { isOwned, nft: held ?? (isOwned ? await nft.getMetadata() : nft) }
  }
  private add(wallet: WalletAccount, addNft: NFT): void {
    if ('error' in wallet.insertNFTokenToWallet(addNft)) throw new Error('insert NFToken to wallet fail')
    this.sendEvent(APP_EVENT.hadAddNftToken, addNft)
    this.popPage({ addNft, forceUpdateNumber: Date.now() })
  }

  override renderNavigationTitle(): ReactNode {
    return this.props.navTitle ?? _t('NFTPage.addNftButton')
  }
  override renderPage(): ReactNode {
    const { inputContractAddress, inputTokenID } = this.state
    const label = _t('NFTPage.tokenID')
    const setID = (text: string) => this.setState({ inputTokenID: plainDigits(text) })
    return (
      <>
        <AddressField
          label={_t('NFTPage.contractAddress')}
          value={inputContractAddress}
          onChange={(address) => this.setState({ inputContractAddress: address })}
          isAddress={(text) => this.isValidateAddress(text)}
          scanner={this.scanner}
        />
        <TextInputA
          label={label}
          inputMode="numeric"
          autoComplete="off"
          value={inputTokenID}
          onChangeText={setID}
          wrong={!!inputTokenID && !isTokenID(inputTokenID) && _t('NFTPage.invalidTokenID')}
          end={
            <FieldButtons label={label} value={inputTokenID} scanner={this.scanner} onPaste={setID} onScan={setID} />
          }
        />
        <p className="card info">{_t('NFTPage.addNftTips')}</p>
      </>
    )
  }
  override renderFoot(): ReactNode {
    const { inputContractAddress, inputTokenID } = this.state
    const missing = firstEmpty(
      [_t('NFTPage.contractAddress'), inputContractAddress],
      [_t('NFTPage.tokenID'), inputTokenID],
    )
    return (
      <MainButton isReady={this.isInputsValid()} missing={missing} onPress={() => void this.onNextButtonClicked()}>
        {_t('common.nextButton')}
      </MainButton>
    )
  }
}
