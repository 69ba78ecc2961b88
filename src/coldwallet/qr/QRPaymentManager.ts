import { BlockchainDef } from '@core/globals'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import { QRPaymentCodec, type HashSignCode, type PaymentCode, type Receipt } from './payment'
import type { QRPaymentNetwork } from './QRPaymentNetwork'

/** Reads payment codes and says which coin of a wallet pays or signs them. */
export class QRPaymentManager {
  readonly Codec = new QRPaymentCodec()
  private network?: QRPaymentNetwork

  /** The one client of the servers that ask for signatures. The first screen does without it. */
  async loadNetworkMgr(): Promise<QRPaymentNetwork> {
    const { QRPaymentNetwork } = await import('./QRPaymentNetwork')
    return (this.network ??= new QRPaymentNetwork())
  }

  isQRPaymentQRCode(text: string): boolean {
    return this.decodeQRString(text) !== null
  }

  decodeQRString(text: string | null | undefined): PaymentCode | null {
    return text ? this.Codec.decodeEncryptString(text) : null
  }

  /** The address in a scanned text: it may stand alone, or in a receive code with an amount. */
  addressIn(text: string): string {
    const code = this.decodeQRString(text)
    return code?.function === 'tx' ? code.tx.ToAddress : text
  }

  /** Null when the wallet holds no such coin. */
  paymentTokenForReceiptCode(wallet: WalletAccount | null, receipt: Receipt | null): BlockChainCoin | null {
    if (!wallet || !receipt?.BelongToChain) return null
    const { BelongToChain, ContractAddress, PropertyID, InscriptionId } = receipt
    const { CHAIN_NAME } = BlockchainDef
    if (!ContractAddress && !PropertyID && !InscriptionId) {
      const coin = BelongToChain === CHAIN_NAME.DOVUruv ? wallet.LastPaymentOku : wallet.mainTokenOfChain(BelongToChain)
      return Array.isArray(coin) ? null : coin
    }
    const held: BlockChainCoin[] = wallet.HoldingChainCoin.filter((coin) => coin.BelongToChain === BelongToChain)
    if (BelongToChain === CHAIN_NAME.Bitcoin)
      return (
        held.find((coin) => PropertyID && coin.PropertyID === PropertyID) ??
        held.find((coin) => InscriptionId && coin.InscriptionId === InscriptionId) ??
        null
      )
    // The token of a multi-key account has the same contract as the wallet's own
    return (
      held.find((coin) => ContractAddress && coin.ContractAddress === ContractAddress && !coin.isMultiKeyTRC20) ?? null
    )
  }

  /** The same for coins that several keys hold together: all that can pay, or null when there is no such kind. */
  paymentMultiKeyTokenForReceiptCode(wallet: WalletAccount | null, receipt: Receipt | null): BlockChainCoin[] | null {
    if (!wallet || !receipt) return null
    const { BelongToChain, ContractAddress, PropertyID, InscriptionId } = receipt
    const { CHAIN_NAME, COIN_NAME, COIN_CONTRACT_VERSION } = BlockchainDef
    const named = (name = '') => wallet.HoldingAllChainCoinOfName(name) ?? []
    if (BelongToChain === CHAIN_NAME.Tron && ContractAddress)
      return wallet
        .HoldingChainCoinOfContract(COIN_CONTRACT_VERSION.MultiKeyTRC20)
        .filter((coin) => coin.ContractAddress === ContractAddress)
    if (ContractAddress || PropertyID || InscriptionId) return null
    if (BelongToChain === CHAIN_NAME.Bitcoin) return named(COIN_NAME.MultiSigBTC)
    return BelongToChain === CHAIN_NAME.Tron ? named(COIN_NAME.MultiKeyTRX) : null
  }

  /** Null when the order asks for something else than a signature. */
  async checkoutOrderInfoWithID(...asked: Parameters<QRPaymentNetwork['checkoutOrder']>) {
    return (await this.loadNetworkMgr()).checkoutOrder(...asked)
  }

  signTokenForSignalCode(wallet: WalletAccount | null, code: HashSignCode | null): BlockChainCoin | null {
    const coin = wallet && code?.BelongToChain ? wallet.mainTokenOfChain(code.BelongToChain) : null
    return Array.isArray(coin) ? null : coin
  }
}
