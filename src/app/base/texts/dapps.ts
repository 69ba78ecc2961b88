import type { Texts } from './languages'

/** DApps, DeFi sites and their messages. */
export const dapps = {
  DEFIPage: {
    dapps: ['DApps', 'DApp', 'DApp', 'DApp'],
    popular: ['Popular', '最近流行', '最近流行', '人気'],
    blockBrowser: ['Block Browser', '区块浏览器', '區塊瀏覽器', 'ブロックエクスプローラー'],
    gasPrice: ['Gas Price', 'Gas 价格', 'Gas 價格', 'ガス価格'],
    gasLimit: ['Gas Limit', 'Gas 上限', 'Gas 上限', 'ガス上限'],
    comingSoon: ['Coming soon', '即将推出', '即將推出', '近日公開'],
    notLoaded: ['Products not loaded', '无法加载产品', '無法載入產品', '商品を読み込めません'],
    invalidCountry: [
      'These products are not offered in your country.',
      '这些产品不在您所在的国家或地区提供。',
      '這些產品不在您所在的國家或地區提供。',
      'お住まいの国では、これらの商品をご利用いただけません。',
    ],

    wallet: ['Wallet', '钱包', '錢包', 'ウォレット'],
    noValidWallet: ['No suitable wallet', '没有可用的钱包', '沒有可用的錢包', '使えるウォレットがありません'],
    noValidWalletMsg: [
      'Add a wallet that holds the coins this site needs.',
      '请添加一个持有该网站所需币种的钱包。',
      '請新增一個持有該網站所需幣種的錢包。',
      'このサイトに必要なコインを持つウォレットを追加してください。',
    ],
    notColdWallet: [
      'A cold wallet cannot sign here yet',
      '尚不支持冷钱包支付',
      '尚不支援冷錢包支付',
      'コールドウォレットにはまだ対応していません',
    ],
    notCardWallet: [
      'A card wallet cannot sign here yet',
      '尚不支持卡片钱包支付',
      '尚不支援卡片錢包支付',
      'カードウォレットにはまだ対応していません',
    ],
    notObWallet: [
      'An observed wallet cannot sign',
      '观察钱包不支持',
      '觀察錢包不支援',
      '閲覧専用ウォレットでは署名できません',
    ],
    notMultisigAccount: [
      'A multisig account cannot sign here yet',
      '尚不支持多签账户支付',
      '尚不支援多簽帳戶支付',
      'マルチシグアカウントにはまだ対応していません',
    ],

    sendConfirm: ['Confirm payment', '确认付款', '確認付款', '支払いの確認'],
    amount: ['Amount', '金额', '金額', '金額'],
    toAddress: ['To', '收款方', '收款方', '送金先'],
    fee: ['Fee', '手续费', '手續費', '手数料'],
    feeRate: ['Fee rate', '费率', '費率', '手数料率'],
    setFee: ['Set the fee', '设置手续费', '設定手續費', '手数料の設定'],
    pay: ['Pay', '支付', '支付', '支払う'],
    done: ['Done', '完成', '完成', '完了'],
    noFee: ['No fee is set', '尚未设定手续费', '尚未設定手續費', '手数料が未設定です'],
    insufficientBalance: ['Insufficient Balance', '余额不足', '餘額不足', '残高が足りません'],
    signsPayment: [
      'It signs this payment of {}, which then goes out.',
      '用于签名这笔 {} 的付款，签名后即发出。',
      '用於簽名這筆 {} 的付款，簽名後即發出。',
      '{} の支払いに署名します。署名後、そのまま送信されます。',
    ],
    waitingForSite: ['Waiting for the site', '正在等待网站确认', '正在等待網站確認', 'サイトの確認を待っています'],

    changedRequest: [
      'The site has replaced its request. Read the new one.',
      '网站更换了请求，请重新阅读。',
      '網站更換了請求，請重新閱讀。',
      'サイトが内容を差し替えました。もう一度お読みください。',
    ],

    signConfirm: ['Confirm signature', '确认签名', '確認簽名', '署名の確認'],
    siteSays: ['The site says', '网站的说明', '網站的說明', 'サイトによる説明'],
    hashes: ['Hashes', '哈希', '雜湊', 'ハッシュ'],
    hashRisk: [
      'The wallet cannot read a hash. Its signature can move your coins: sign only for a site you trust.',
      '钱包无法得知哈希所代表的内容，其签名可能转走您的资产。请只为您信任的网站签名。',
      '錢包無法得知雜湊所代表的內容，其簽名可能轉走您的資產。請只為您信任的網站簽名。',
      'ハッシュが何を表すか、ウォレットには分かりません。署名によって資産が動くことがあります。信頼できるサイトでのみ署名してください。',
    ],
    signsHashes: [
      'It signs the hashes, and the site gets the signatures.',
      '用于签名这些哈希，签名将交给网站。',
      '用於簽名這些雜湊，簽名將交給網站。',
      'ハッシュに署名し、その署名をサイトに渡します。',
    ],
  },
  PushMessagePage: {
    message: ['Message', '消息', '訊息', 'メッセージ'],
    unreadMessages: ['Unread messages', '有未读消息', '有未讀訊息', '未読のメッセージ'],
    unread: ['Unread', '未读', '未讀', '未読'],
    noMoreMessage: ['No messages', '暂无消息', '暫無訊息', 'メッセージはありません'],
    notLoaded: ['Messages not loaded', '无法加载消息', '無法載入訊息', 'メッセージを読み込めません'],
    updateInfo: ['Refreshing', '正在刷新', '正在重新整理', '更新中'],
    belowThreshold: ['Below the threshold', '低于阈值', '低於門檻', 'しきい値を下回りました'],
    startAuction: ['Auction started', '拍卖已开始', '拍賣已開始', 'オークション開始'],
    hadSold: ['Sold', '已售出', '已售出', '売却済み'],
    recoveryOwnership: ['Ownership restored', '所有权已恢复', '所有權已恢復', '所有権が戻りました'],
  },
} as const satisfies Texts
