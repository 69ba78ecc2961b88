import type { ComponentProps, ComponentType } from 'react'
import { RedEvave } from '@core/globals'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'

// Each page has properties of its own; here they meet
// oxlint-disable-next-line typescript/no-explicit-any
export type PageComponent = ComponentType<any>

/** Every screen that the code may open, and the bottom of the stack, which holds the tabs. */
export type RouteName = keyof typeof pages | 'DrawerHomePage'

type PageOf<Name> = Name extends keyof typeof pages ? Awaited<ReturnType<(typeof pages)[Name]>> : ComponentType<object>
type All<Union> = (Union extends unknown ? (one: Union) => void : never) extends (all: infer Each) => void
  ? Each
  : never

/** The parameters of a route are the properties of its page. For several routes at once: what all of them need. */
export type Params<Name extends RouteName> = object & All<ComponentProps<PageOf<Name>>>
/** What follows a route's name in a call: its parameters, which may be left out where the page needs none. */
export type ParamsArgument<Name extends RouteName> =
  Record<never, never> extends Params<Name> ? [params?: Params<Name>] : [params: Params<Name>]
/** A route together with its parameters, as a table or a function hands them on: `UIMgr.open(destination)`. */
export type Destination<Name extends RouteName = RouteName> = { [N in Name]: [name: N, params: Params<N>] }[Name]
/**
 * For a page that a table has chosen by the coin: the table vouches for the coin's class, which the compiler can't
 * follow. All other parameters are checked.
 */
export type CoinParams<Name extends RouteName> = Omit<Params<Name>, 'token'> & { token: BlockChainCoin }
/** The routes that open without parameters. */
export type PlainRoute = { [N in RouteName]: [] extends ParamsArgument<N> ? N : never }[RouteName]

const transactionDetail = () => import('./pages/transaction/TransactionDetailPage').then((m) => m.TransactionDetailPage)
const manageCoins = () => import('./pages/coinManagement/ManageWalletCoinPage').then((m) => m.ManageWalletCoinPage)
const deFiSite = () => import('./pages/webPages/KEPDeFiWebPage').then((m) => m.KEPDeFiWebPage)
const networkLines = () => import('./pages/networkLines/SettingNetworkPage').then((m) => m.SettingNetworkPage)
const adminHome = () => import('./pages/stableToken/AdminHomePage').then((m) => m.AdminHomePage)
const adminHomeV2 = () => import('./pages/stableToken/v2/AdminHomePage').then((m) => m.AdminHomePage)
const searchTokens = () => import('./pages/tokenSearch/SearchTokenPage').then((m) => m.SearchTokenPage)
/** With what follows a scanned code on the wallet's home: once the scanner has closed, nothing would tell that it doesn't come. */
const scanner = async () => {
  const following = [import('./pages/home/qrDispatch'), import('./pages/home/scannedAddress')]
  const [page] = await Promise.all([import('./pages/qr/QRCodeScannerPage'), ...following])
  return page.QRCodeScannerPage
}
/** These pages may be opened before the wake-up has made their registry. */
const staking = async <Module>(code: Promise<Module>) => (await Promise.all([code, RedEvave.loadAPEStakeMgr()]))[0]
const stakeActions = () => staking(import('@function_module/apeStake/pages/actionPages'))

/** What most people open every day: fetched ahead, so that it opens at once. All else loads when it is opened. */
export const everydayPages: readonly RouteName[] = [
  'DrawerMenuPage',
  'TokenHomePagePro',
  'TokenHomePage_BTC',
  'coinTradingReceipt',
  'qrCodeScanner',
  'PaymentETHPage',
  'PaymentBTCPage',
  'PaymentTRXPage',
  'sendTransaction',
  'transactionDetailETH',
  'QRCodeCommonScannerPage',
  'QRPaymentReceiptPage',
  'tabUserHome',
  'SettingLanguagePage',
  'WalletDetailInfoPage',
  'BackupMnemonicPage',
  'BackupPrivateKeyPage',
]

export const pages = {
  // Tabs and drawer
  tabAssessmentHome: () => import('../okuwallet/AssetHomePage').then((m) => m.AssetHomePage),
  DrawerMenuPage: () => import('./pages/home/DrawerMenuPage').then((m) => m.DrawerMenuPage),
  tabDiscovery: () => import('./pages/webPages/DiscoveryPage').then((m) => m.DiscoveryPage),
  tabUserHome: () => import('./pages/settings/UserHomePage').then((m) => m.UserHomePage),

  // Web sites
  DiscoveryListPage: () => import('./pages/webPages/DiscoveryListPage').then((m) => m.DiscoveryListPage),
  NewsHomePage: () => import('./pages/webPages/sites').then((m) => m.NewsHomePage),
  QuotationsHomePage: () => import('./pages/webPages/sites').then((m) => m.QuotationsHomePage),

  // Settings
  SettingLanguagePage: () => import('./pages/settings/ChoicePage').then((m) => m.SettingLanguagePage),
  SettingShowCoinValuePage: () => import('./pages/settings/ChoicePage').then((m) => m.SettingShowCoinValuePage),
  UserHomeGridPage: () => import('./pages/settings/UserHomeGridPage').then((m) => m.UserHomeGridPage),
  UserProtocolPage: () => import('./pages/settings/AgreementPage').then((m) => m.UserProtocolPage),
  UserPrivatePage: () => import('./pages/settings/AgreementPage').then((m) => m.UserPrivatePage),

  // Wallets
  CreateHDWalletHomePage: () => import('@app/okuwallet/CreateHDWalletHomePage').then((m) => m.CreateHDWalletHomePage),
  GenerateMnemonicPage: () => import('./pages/wallet/GenerateMnemonicPage').then((m) => m.GenerateMnemonicPage),
  ConfirmMnemonicPage: () => import('./pages/wallet/ConfirmMnemonicPage').then((m) => m.ConfirmMnemonicPage),
  SetMnemonicPasswordPage: () =>
    import('./pages/wallet/SetMnemonicPasswordPage').then((m) => m.SetMnemonicPasswordPage),
  InputMnemonicPage: () => import('./pages/wallet/InputMnemonicPage').then((m) => m.InputMnemonicPage),
  InputMnemonicPasswordPage: () =>
    import('./pages/wallet/SetMnemonicPasswordPage').then((m) => m.InputMnemonicPasswordPage),
  CreateOBWalletHomePage: () => import('./pages/wallet/CreateOBWalletHomePage').then((m) => m.CreateOBWalletHomePage),
  WalletDetailInfoPage: () =>
    import.meta.env.MODE === 'full'
      ? import('./pages/wallet/WalletDetailInfoPage').then((m) => m.WalletDetailInfoPage)
      : import('@app/okuwallet/WalletDetailInfoPage').then((m) => m.WalletDetailInfoPage),
  BackupMnemonicPage: () => import('./pages/wallet/BackupMnemonicPage').then((m) => m.BackupMnemonicPage),
  BackupPrivateKeyPage: () => import('./pages/wallet/BackupPrivateKeyPage').then((m) => m.BackupPrivateKeyPage),

  // Coin homes, receiving
  TokenHomePagePro: () => import('./pages/token/TokenHomePagePro').then((m) => m.TokenHomePagePro),
  TokenHomePage_BTC: () => import('./pages/token/homes').then((m) => m.TokenHomePage_BTC),
  TokenHomePage_ETH: () => import('./pages/token/homes').then((m) => m.TokenHomePage_ETH),
  TokenHomePage_OKU: () => import('./pages/token/homes').then((m) => m.TokenHomePage_OKU),
  TokenHomePage_TRX: () => import('./pages/token/homes').then((m) => m.TokenHomePage_TRX),
  coinTradingReceipt: () => import('./pages/token/ReceiptPage').then((m) => m.ReceiptPage),
  QRPaymentReceiptPage: () => import('./pages/token/QRPaymentReceiptPage').then((m) => m.QRPaymentReceiptPage),

  // Payment, signing
  PaymentETHPage: () => import('./pages/payment/PaymentETHPage').then((m) => m.PaymentETHPage),
  PaymentBTCPage: () => import('./pages/payment/utxoChains').then((m) => m.PaymentBTCPage),
  PaymentBTC20Page: () => import('./pages/payment/utxoChains').then((m) => m.PaymentBTCPage),
  PaymentZECPage: () => import('./pages/payment/utxoChains').then((m) => m.PaymentZECPage),
  PaymentOKUPage: () => import('./pages/payment/utxoChains').then((m) => m.PaymentOKUPage),
  PaymentTRXPage: () => import('./pages/payment/PaymentTRXPage').then((m) => m.PaymentTRXPage),
  PaymentAPTPage: () => import('./pages/payment/accountChains').then((m) => m.PaymentAPTPage),
  PaymentDOTPage: () => import('./pages/payment/accountChains').then((m) => m.PaymentDOTPage),
  PaymentSOLPage: () => import('./pages/payment/accountChains').then((m) => m.PaymentSOLPage),
  PaymentXRPPage: () => import('./pages/payment/accountChains').then((m) => m.PaymentXRPPage),
  PaymentXMRPage: () => import('./pages/payment/accountChains').then((m) => m.PaymentXMRPage),
  PaymentMoneroPage: () => import('./pages/payment/accountChains').then((m) => m.PaymentXMRPage),
  sendTransaction: () => import('./pages/payment/SendTransactionPage').then((m) => m.SendTransactionPage),

  // Transactions
  transactionDetailETH: transactionDetail,
  transactionDetailBTC: transactionDetail,
  TransactionDetailPageTRX: transactionDetail,
  InternalTransactionDetailPage: transactionDetail,

  // Scanner
  qrCodeScanner: scanner,
  CommonPermission: () => import('./pages/qr/CommonPermission').then((m) => m.CommonPermission),
  QRCodeCommonScannerPage: () => import('./pages/qr/QRCodeCommonScannerPage').then((m) => m.QRCodeCommonScannerPage),

  // Homes and details of further chains
  TokenHomePage_XRP: () => import('./pages/token/homes').then((m) => m.TokenHomePage_XRP),
  TokenHomePage_XMR: () => import('./pages/token/TokenHomePage_XMR').then((m) => m.TokenHomePage_XMR),
  transactionDetailXRP: transactionDetail,
  transactionDetailPageXMR: transactionDetail,
  TransactionDetailPageDOT: transactionDetail,
  TransactionDetailPageAPT: transactionDetail,

  // Cold-storage devices
  RequestCSSignMessagePage: () => import('./pages/csWallet/SignHashQRPage').then((m) => m.RequestCSSignMessagePage),
  bindWalletHome: () => import('./pages/csWallet/BindWalletHomePage').then((m) => m.BindWalletHomePage),
  RequestColdWalletPaymentSignedPage: () =>
    import('./pages/csWallet/RequestColdWalletPaymentSignedPage').then((m) => m.RequestColdWalletPaymentSignedPage),
  CSWalletUtilPage: () => import('./pages/csWallet/CSWalletUtilPage').then((m) => m.CSWalletUtilPage),
  CSWalletOTAHomePage: () => import('./pages/csWallet/CSWalletOTAHomePage').then((m) => m.CSWalletOTAHomePage),
  CSWalletGVHomePage: () => import('./pages/csWallet/CSWalletGVHomePage').then((m) => m.CSWalletGVHomePage),
  SyncXMRMixinUtxoPage: () => import('./pages/csWallet/moneroPages').then((m) => m.SyncXMRMixinUtxoPage),
  RequestColdWalletSignXMRUtxoPage: () =>
    import('./pages/csWallet/moneroPages').then((m) => m.RequestColdWalletSignXMRUtxoPage),
  SyncBalance: () => import('./pages/csWallet/syncPages').then((m) => m.SyncBalancePage),
  SyncTokenPage: () => import('./pages/csWallet/syncPages').then((m) => m.SyncTokenPage),
  SyncOBWalletAccountPage: () => import('./pages/csWallet/syncPages').then((m) => m.SyncOBWalletAccountPage),
  SyncEthGas: () => import('./pages/csWallet/syncPages').then((m) => m.SyncEthGasPage),
  SyncTimestampPage: () => import('./pages/csWallet/syncPages').then((m) => m.SyncTimestampPage),

  // Key cards, external wallets
  BindDUDWalletHomePage: () =>
    import('./pages/cardWallet/BindZEVaduWalletHomePage').then((m) => m.BindZEVaduWalletHomePage),
  CardWalletUtilPage: () => import('./pages/cardWallet/CardWalletUtilPage').then((m) => m.CardWalletUtilPage),
  CreateCardWalletPage: () => import('./pages/cardWallet/CreateCardWalletPage').then((m) => m.CreateCardWalletPage),
  ShowAutoMnemonicPage: () => import('./pages/cardWallet/ShowAutoMnemonicPage').then((m) => m.ShowAutoMnemonicPage),
  ObserveCardWalletBalancePage: () =>
    import('./pages/cardWallet/ObserveCardWalletBalancePage').then((m) => m.ObserveCardWalletBalancePage),
  RecoverBlankCardPage: () => import('./pages/cardWallet/RecoverBlankCardPage').then((m) => m.RecoverBlankCardPage),
  ChangeDUDWalletPwPage: () => import('./pages/cardWallet/ChangeDUDWalletPwPage').then((m) => m.ChangeDUDWalletPwPage),
  PaymentURETHPage: () => import('./pages/ur/PaymentURETHPage').then((m) => m.PaymentURETHPage),
  QRCodeEncodeURPage: () => import('./pages/ur/QRCodeEncodeURPage').then((m) => m.QRCodeEncodeURPage),

  // Contract multisig accounts
  CreateMultisigDAduriTokenPage: () =>
    import('./pages/multisigDAduriToken/CreateMultisigDAduriTokenPage').then((m) => m.CreateMultisigDAduriTokenPage),
  ConfirmMultisigDAduriTokenPage: () =>
    import('./pages/multisigDAduriToken/ConfirmMultisigPage').then((m) => m.ConfirmMultisigPage),
  BindDAduriMultisigAccountPage: () =>
    import('./pages/multisigDAduriToken/BindDAduriMultisigAccountPage').then((m) => m.BindDAduriMultisigAccountPage),
  ShareMultisigDAduriTokenInfoPage: () =>
    import('./pages/multisigDAduriToken/ShareMultisigInfoPage').then((m) => m.ShareMultisigInfoPage),
  ManageCreatedMultisigDAduriAccountPage: () =>
    import('./pages/multisigDAduriToken/ManageCreatedMultisigDAduriAccountPage').then(
      (m) => m.ManageCreatedMultisigDAduriAccountPage,
    ),
  MultisigAccountInfoPage: () =>
    import('./pages/multisigDAduriToken/MultisigAccountInfoPage').then((m) => m.MultisigAccountInfoPage),

  // Payments of contract multisig accounts
  PaymentDAduriMultisigTokenPage: () =>
    import('./pages/multisigDAduriToken/orderForms').then((m) => m.PaymentDAduriMultisigTokenPage),
  PaymentTronChainMultisigTokenPage: () =>
    import('./pages/multisigDAduriToken/orderForms').then((m) => m.PaymentTronChainMultisigTokenPage),
  SendDAduriMultisigRC721Page: () =>
    import('./pages/multisigDAduriToken/orderForms').then((m) => m.SendDAduriMultisigRC721Page),
  SendDAduriMultisigRC1155Page: () =>
    import('./pages/multisigDAduriToken/orderForms').then((m) => m.SendDAduriMultisigRC1155Page),
  CollectDAduriMultisigTxSignPage: () =>
    import('./pages/multisigDAduriToken/paymentSignPages').then((m) => m.CollectDAduriMultisigTxSignPage),
  SignDAduriMultisigTxHashPage: () =>
    import('./pages/multisigDAduriToken/paymentSignPages').then((m) => m.SignDAduriMultisigTxHashPage),

  // Bitcoin M-of-N addresses, TRON multi-key accounts
  CreateMultiSigBTCPage: () => import('./pages/multisigKeys/bitcoinPages').then((m) => m.CreateMultiSigBTCPage),
  ConfirmMultiSigPage: () => import('./pages/multisigKeys/bitcoinPages').then((m) => m.ConfirmMultiSigPage),
  CreateMultiKeyTRXPage: () => import('./pages/multisigKeys/tronPages').then((m) => m.CreateMultiKeyTRXPage),
  ConfirmMultiKeyTRXPage: () => import('./pages/multisigKeys/tronPages').then((m) => m.ConfirmMultiKeyTRXPage),
  ActivityMultiKeyTRXPage: () => import('./pages/multisigKeys/tronPages').then((m) => m.ActivityMultiKeyTRXPage),
  AddMultiSigTokenPage: () => import('./pages/multisigKeys/AddMultiSigTokenPage').then((m) => m.AddMultiSigTokenPage),
  ShareMultiSigInfoPage: () =>
    import('./pages/multisigKeys/ShareMultiSigInfoPage').then((m) => m.ShareMultiSigInfoPage),
  RequestMultiSigBTCSignPage: () =>
    import('./pages/multisigKeys/requestPages').then((m) => m.RequestMultiSigBTCSignPage),
  RequestMultiKeyTRXSignPage: () =>
    import('./pages/multisigKeys/requestPages').then((m) => m.requestMultiKeyTRXSignPage),
  QRSignMultiSigTransactionPage: () =>
    import('./pages/multisigKeys/QRSignMultiSigTransactionPage').then((m) => m.QRSignMultiSigTransactionPage),

  // Orders of payment servers
  ManageHashSigOrderListPage: () =>
    import('./pages/paymentOrder/ManageHashSigOrderListPage').then((m) => m.ManageHashSigOrderListPage),
  QRPaymentHashSigOrderSignalPage: () =>
    import('./pages/paymentOrder/QRPaymentHashSigOrderSignalPage').then((m) => m.QRPaymentHashSigOrderSignalPage),
  RequestCSSignHashOrderPage: () =>
    import('./pages/paymentOrder/QRPaymentHashSigOrderSignalPage').then((m) => m.RequestCSSignHashOrderPage),
  SendHashSigOrderPage: () => import('./pages/paymentOrder/SendHashSigOrderPage').then((m) => m.SendHashSigOrderPage),
  HashSigOrderInfoPage: () => import('./pages/paymentOrder/HashSigOrderInfoPage').then((m) => m.HashSigOrderInfoPage),

  // Managing wallets, coins and tokens
  ManageWalletAccountPage: () =>
    import('./pages/walletManagement/ManageWalletAccount').then((m) => m.ManageWalletAccount),
  ManageTransactionListPage: () =>
    import('./pages/walletManagement/ManageTransactionListPage').then((m) => m.ManageTransactionListPage),
  ManageHDWalletCoinPage: manageCoins,
  ManageCSWalletCoinPage: manageCoins,
  ManageOBWalletCoinPage: manageCoins,
  ManageMultisigWalletCoinPage: manageCoins,
  SearchTokenHomePage: () => import('./pages/tokenSearch/SearchTokenHomePage').then((m) => m.SearchTokenHomePage),
  SearchERC20CoinPage: searchTokens,
  SearchKRC20CoinPage: searchTokens,
  SearchJXRC20CoinPage: searchTokens,
  SearchYRC20CoinPage: searchTokens,
  SearchBRC20CoinPage: searchTokens,
  SearchHRC20CoinPage: searchTokens,
  SearchEWRC20CoinPage: searchTokens,
  SearchETFRC20CoinPage: searchTokens,
  SearchBTC20CoinPage: searchTokens,
  SearchTRC20CoinPage: searchTokens,

  // Menus, network lines, tools
  SettingNetworkPage: networkLines,
  SettingAppBlockchainNetworkPage: networkLines,
  WalletSettingPage: () => import('./pages/settings/menus').then((m) => m.WalletSettingPage),
  CommonSettingPage: () => import('./pages/settings/menus').then((m) => m.CommonSettingPage),
  ToolsPage: () => import('./pages/settings/menus').then((m) => m.ToolsPage),
  SettingQRSizePage: () => import('./pages/settings/preferences').then((m) => m.SettingQRSizePage),
  SettingSmallFilterPage: () => import('./pages/settings/preferences').then((m) => m.SettingSmallFilterPage),
  AboutUsPage: () => import('./pages/settings/information').then((m) => m.AboutUsPage),
  OnlineServerPage: () => import('./pages/settings/information').then((m) => m.OnlineServerPage),
  FeedbackPage: () => import('./pages/settings/information').then((m) => m.FeedbackPage),
  HelpPage: () => import('./pages/settings/information').then((m) => m.HelpPage),
  AddressBookPage: () => import('./pages/settings/information').then((m) => m.AddressBookPage),
  ShoppingPage: () => import('./pages/webPages/sites').then((m) => m.ShoppingPage),
  qrCodeGeneratePage: () => import('./pages/tools/QRCodeGeneratePage').then((m) => m.QRCodeGeneratePage),
  BCHAddressConverterPage: () => import('./pages/tools/AddressConverterPage').then((m) => m.BCHAddressConverterPage),
  BSVAddressConverterPage: () => import('./pages/tools/AddressConverterPage').then((m) => m.BSVAddressConverterPage),

  // NFTs, signed messages
  AddNftPage: () => import('./pages/nft/AddNftPage').then((m) => m.AddNftPage),
  NonFungibleTokenInfoPage: () =>
    import('./pages/nft/NonFungibleTokenInfoPage').then((m) => m.NonFungibleTokenInfoPage),
  NFTAnimationWebPage: () => import('./pages/nft/animation').then((m) => m.NFTAnimationWebPage),
  NFTHistoryListPage: () => import('./pages/nft/history').then((m) => m.NFTHistoryListPage),
  NFTTransactionDetailPage: () => import('./pages/nft/history').then((m) => m.NFTTransactionDetailPage),
  SendRC721Page: () => import('./pages/nft/send').then((m) => m.SendRC721Page),
  SendRC1155Page: () => import('./pages/nft/send').then((m) => m.SendRC1155Page),
  SignMessagePage: () => import('./pages/signMessage/SignMessagePage').then((m) => m.SignMessagePage),
  VerifySignMessagePage: () => import('./pages/signMessage/VerifySignMessagePage').then((m) => m.VerifySignMessagePage),

  // DApps and DeFi
  CommonBrowserPage: () => import('./pages/webPages/NKBaseWebPage').then((m) => m.CommonWebPage),
  DAppWebPage: () => import('./pages/webPages/DAppWebPage').then((m) => m.DAppWebPage),
  KEPDeFiWebPage: deFiSite,
  KEPDeFiWebView: deFiSite,
  tabDeFiHome: () => import('./pages/webPages/defi/DeFiPage').then((m) => m.DeFiPage),
  PowerPage: () => import('./pages/webPages/defi/DeFiPage').then((m) => m.PowerPage),
  DefiPushMessageListPage: () => import('./pages/webPages/defi/messages').then((m) => m.DefiPushMessageListPage),
  DefiPushMessageDetailPage: () => import('./pages/webPages/defi/messages').then((m) => m.DefiPushMessageDetailPage),

  // Stable tokens of version 1
  TokenInformationPage: () => import('./pages/stableToken/TokenInformationPage').then((m) => m.TokenInformationPage),
  ProxyAdminHomePage: adminHome,
  StoreAdminHomePage: adminHome,
  PrintTokenAdminHomePage: adminHome,
  SweepAccountAdminHomePage: adminHome,
  ActionDetailPage: () => import('./pages/stableToken/ActionDetailPage').then((m) => m.ActionDetailPage),
  ChangeAdminPage: () => import('./pages/stableToken/forms').then((m) => m.ChangeAdminPage),
  SetImplementAddressPage: () => import('./pages/stableToken/forms').then((m) => m.SetImplementAddressPage),
  PrintTokenPage: () => import('./pages/stableToken/forms').then((m) => m.PrintTokenPage),
  BurnTokenPage: () => import('./pages/stableToken/forms').then((m) => m.BurnTokenPage),
  SweepAccountPage: () => import('./pages/stableToken/forms').then((m) => m.SweepAccountPage),
  ConfirmChangeAdminPage: () => import('./pages/stableToken/forms').then((m) => m.ConfirmActionPage),
  ConfirmSetImplementAddressPage: () => import('./pages/stableToken/forms').then((m) => m.ConfirmActionPage),
  ConfirmPrintTokenPage: () => import('./pages/stableToken/forms').then((m) => m.ConfirmActionPage),
  SweepAccountSignPage: () => import('./pages/stableToken/SweepAccountSignPage').then((m) => m.SweepAccountSignPage),
  SendAdminActionPage: () => import('./pages/stableToken/SendAdminActionPage').then((m) => m.SendAdminActionPage),
  RequestCSSignAdminActionTXPage: () =>
    import('./pages/csWallet/SignHashQRPage').then((m) => m.RequestCSSignAdminActionTXPage),

  // Stable tokens of version 2
  NKSTV2TokenInformationPage: () =>
    import('./pages/stableToken/v2/NKSTV2TokenInformationPage').then((m) => m.NKSTV2TokenInformationPage),
  NKSTV2SupplyAdminHomePage: adminHomeV2,
  NKSTV2ContractOwnerAdminHomePage: adminHomeV2,
  NKSTV2FrozenAdminHomePage: adminHomeV2,
  NKSTV2HolderHomePage: adminHomeV2,
  NKSTV2PrintTokenPage: () => import('./pages/stableToken/v2/forms').then((m) => m.PrintTokenPage),
  NKSTV2BurnTokenPage: () => import('./pages/stableToken/v2/forms').then((m) => m.BurnTokenPage),
  NKSTV2RequestChangeAdminPage: () => import('./pages/stableToken/v2/forms').then((m) => m.ChangeAdminPage),
  NKSTV2FrozenAccountPage: () => import('./pages/stableToken/v2/forms').then((m) => m.FrozenAccountPage),
  NKSTV2OwnerSendTokenPage: () => import('./pages/stableToken/v2/forms').then((m) => m.OwnerSendTokenPage),
  NKSTV2WipeAccountPage: () => import('./pages/stableToken/v2/forms').then((m) => m.WipeFrozenedAccountPage),
  NKSTV2ActionDetailPage: () => import('./pages/stableToken/v2/actionPages').then((m) => m.ActionDetailPage),
  NKSTV2SendAdminActionPage: () => import('./pages/stableToken/v2/actionPages').then((m) => m.SendAdminActionPage),
  NKSTV2CollectDAduriMultisigAdminActionSignPage: () =>
    import('./pages/stableToken/v2/signPages').then((m) => m.CollectDAduriMultisigAdminActionSignPage),
  NKSTV2SignDAduriMultisigAdminActionPage: () =>
    import('./pages/stableToken/v2/signPages').then((m) => m.SignDAduriMultisigAdminActionPage),

  // Exchange
  DExchange: () =>
    import('./pages/exchange/T2TDExchangeWithClaimListPage').then((m) => m.T2TDExchangeWithClaimListPage),
  T2TTokenSelectPage: () => import('./pages/exchange/T2TTokenSelectPage').then((m) => m.T2TTokenSelectPage),
  WalletAccountSelectPage: () =>
    import('./pages/exchange/WalletAccountSelectPage').then((m) => m.WalletAccountSelectPage),
  T2TDExchangeSendOrderTxPage: () => import('./pages/exchange/SendOrderTxPage').then((m) => m.SendOrderTxPage),
  ExchangeOrderListPage: () => import('./pages/exchange/orderPages').then((m) => m.ExchangeOrderListPage),
  T2TDExchangeOrderInfoPage: () => import('./pages/exchange/orderPages').then((m) => m.ExchangeOrderPage),
  TokenHomePage_USDTMapping: () => import('./pages/exchange/homes').then((m) => m.TokenHomePage_USDTMapping),
  TokenHomePage_RUDAMapping: () => import('./pages/exchange/homes').then((m) => m.TokenHomePage_RUDAMapping),
  TokenHomePage_ZAZA2USDT: () => import('./pages/exchange/homes').then((m) => m.TokenHomePage_ZAZA2USDT),
  PaymentUSDTOmni2ZAZAPage: () =>
    import('./pages/exchange/FixedRateExchangePage').then((m) => m.PaymentUSDTOmni2ZAZAPage),
  PaymentUSDTERC202ZAZAPage: () =>
    import('./pages/exchange/FixedRateExchangePage').then((m) => m.PaymentUSDTERC202ZAZAPage),
  PaymentZAZA2USDTPage: () => import('./pages/exchange/FixedRateExchangePage').then((m) => m.PaymentZAZA2USDTPage),
  PaymentUSDTOmni2YCoinPage: () =>
    import('./pages/exchange/FixedRateExchangePage').then((m) => m.PaymentUSDTOmni2YCoinPage),
  PaymentUSDTERC202YCoinPage: () =>
    import('./pages/exchange/FixedRateExchangePage').then((m) => m.PaymentUSDTERC202YCoinPage),
  PaymentUSDTTRC202YCoinPage: () =>
    import('./pages/exchange/FixedRateExchangePage').then((m) => m.PaymentUSDTTRC202YCoinPage),
  PaymentMappingRUDAPage: () => import('./pages/exchange/FixedRateExchangePage').then((m) => m.PaymentMappingRUDAPage),

  // Exchange sites
  BindWalletToKepREZoPage: () =>
    import('./pages/dcExchange/BindWalletToKepREZoPage').then((m) => m.BindWalletToKepREZoPage),
  PaymentOrderPage: () => import('./pages/dcExchange/PaymentOrderPage').then((m) => m.PaymentOrderPage),
  SignOrderPage: () => import('./pages/dcExchange/SignOrderPage').then((m) => m.SignOrderPage),

  // Staking
  TokenHomePage_erc20APE: () =>
    staking(import('@function_module/apeStake/pages/TokenHomePage_erc20APE')).then((m) => m.TokenHomePage_erc20APE),
  StakeApeTokenPage: () => stakeActions().then((m) => m.StakeApeTokenPage),
  ClaimApeTokenPage: () => stakeActions().then((m) => m.ClaimApeTokenPage),
  WithdrawApeTokenPage: () => stakeActions().then((m) => m.WithdrawApeTokenPage),

  // Chat
  AiChat: () => import('@function_module/aiChat/pages/AiChatHomePage').then((m) => m.AiChatHomePage),
}

/** A page's code is loaded when it is first opened. */
export const pageOfRoute = (name: keyof typeof pages): Promise<PageComponent> => pages[name]()

const ofPayments =
  /[sS]end|[tT]ransaction[DL]|Tx|Order|DEx|Sign(?!Message)|Admin|Action|NKST|DAduri|DApp|DeFiWeb|NFT[HT]|Activity|Ape|URETH/
/**
 * It shows stored payments or orders, or pays without a form that waits for them at "Next": it opens once long histories are
 * read. A coin's home opens before, and its history follows.
 */
export const isOfPayments = (name: RouteName): boolean => ofPayments.test(name)
