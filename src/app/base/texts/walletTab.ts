import type { Texts } from './languages'

/** The wallet tab, its drawer, and what scanned codes lead to. */
export const walletTab = {
  assetHomePage: {
    hadNoCreateWallet: ['Welcome', '欢迎', '歡迎', 'ようこそ'],
    hadNoBindWallet: ['Welcome', '欢迎', '歡迎', 'ようこそ'],
    keysStayHere: [
      'Your keys stay on this phone',
      '密钥只保存在这部手机上',
      '金鑰只保存在這部手機上',
      '鍵はこの端末だけに保存されます',
    ],
    addWallet: ['Add a wallet', '添加钱包', '新增錢包', 'ウォレットを追加'],
    clickToCreate: [
      'Create a new one or recover yours',
      '新建钱包，或恢复已有的钱包',
      '建立新錢包，或復原既有的錢包',
      '新しく作成するか、お持ちのものを復元します',
    ],
    clickToBind: [
      'Create, recover or bind one',
      '新建、恢复或绑定钱包',
      '建立、復原或綁定錢包',
      '作成、復元、または連携します',
    ],
    total: ['Total', '总资产', '總資產', '合計'],
    totalOkuAsset: ['Total, OKU', 'OKU 总额', 'OKU 總額', 'OKU 合計'],
    asset: ['Coins', '资产', '資產', 'コイン'],
    addCoin: ['Add a coin', '添加币种', '新增幣種', 'コインを追加'],
    noCoins: ['No coins yet', '还没有币种', '尚無幣種', 'コインはまだありません'],
    noCoinsMsg: [
      'Add the coins that you want to hold here.',
      '添加您想在此持有的币种。',
      '新增您想在此持有的幣種。',
      'ここで保有するコインを追加してください。',
    ],
    allFiltered: [
      'No coin has a balance',
      '没有余额不为零的币种',
      '沒有餘額不為零的幣種',
      '残高のあるコインはありません',
    ],
    offline: [
      'You are offline. These are the last known amounts.',
      '当前处于离线状态，显示的是上次更新的金额。',
      '目前為離線狀態，顯示的是上次更新的金額。',
      'オフラインです。最後に確認した金額を表示しています。',
    ],
    zeroCurrencyFilter: ['Hide coins without balance', '隐藏零余额币种', '隱藏零餘額幣種', '残高ゼロのコインを隠す'],
    showBalance: ['Show amounts', '显示金额', '顯示金額', '金額を表示'],
    hideBalance: ['Hide amounts', '隐藏金额', '隱藏金額', '金額を隠す'],
    wallets: ['Wallets', '钱包', '錢包', 'ウォレット'],
    scan: ['Scan', '扫一扫', '掃一掃', 'スキャン'],
    receipt: ['Receive code', '收款码', '收款碼', '受け取りコード'],
    setting: ['Wallet details', '钱包详情', '錢包詳情', 'ウォレットの詳細'],
    pleaseCreateTxFromHDWalletTitle: ['Signed payment', '已签名的交易', '已簽名的交易', '署名済みの送金'],
    pleaseCreateTxFromHDWallet: [
      'Start the payment in this app first, then scan the signed code where it asks for it.',
      '请先在本应用中发起转账，再在提示处扫描已签名的二维码。',
      '請先在本應用中發起轉帳，再於提示處掃描已簽名的 QR 碼。',
      '先にこのアプリで送金を始め、求められた画面で署名済みのコードを読み取ってください。',
    ],
    noWalletForCode: [
      'Add a wallet first, then scan the code again',
      '请先添加钱包，再重新扫码',
      '請先新增錢包，再重新掃碼',
      '先にウォレットを追加してから、もう一度読み取ってください',
    ],
  },
  drawerPage: {
    hdWallet: ['On this phone', '本机钱包', '本機錢包', 'この端末'],
    createWallet: ['New wallet on this phone', '新建本机钱包', '建立本機錢包', 'この端末に新しいウォレット'],
    createWalletPureHot: ['Create a wallet', '创建钱包', '建立錢包', 'ウォレットを作成'],
    bindWallet: ['Bind a cold wallet', '绑定冷钱包', '綁定冷錢包', 'コールドウォレットを連携'],
    bindDUDWallet: ['Bind a card wallet', '绑定卡片钱包', '綁定卡片錢包', 'カードウォレットを連携'],
    createOBWallet: ['Observe an address', '观察地址', '觀察地址', 'アドレスを閲覧'],
  },
} as const satisfies Texts
