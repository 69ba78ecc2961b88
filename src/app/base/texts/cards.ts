import type { Texts } from './languages'

/** Key cards, and signing for an external wallet. */
export const cards = {
  requestNFCSignPage: {
    analysisZEVaduInfo: ['Reading the card', '正在读取卡片', '正在讀取卡片', 'カードを読み取っています'],
    scanInvalidData: ['The card cannot be read', '无法读取卡片', '無法讀取卡片', 'カードを読み取れません'],
    scanInvalidDataMsg: [
      'This card doesn’t belong to this app, or its data is damaged.',
      '该卡片不属于本应用，或其数据已损坏。',
      '該卡片不屬於本應用程式，或其資料已損壞。',
      'このアプリのカードではないか、データが壊れています。',
    ],
    passwordError: ['Wrong card password', '卡片密码错误', '卡片密碼錯誤', 'カードのパスワードが違います'],
    passwordErrorMsg: ['Please try again.', '请重试。', '請重試。', 'もう一度お試しください。'],
    readCardError: ['The card was not read', '读取卡片失败', '讀取卡片失敗', 'カードの読み取りに失敗しました'],
    signingTrans: ['Signing', '正在签名', '正在簽名', '署名しています'],
    scanCardAgain: [
      'Hold the card to the phone again',
      '请再次将卡片靠近手机',
      '請再次將卡片靠近手機',
      'もう一度カードをかざしてください',
    ],
    singFail: ['Not signed', '签名失败', '簽名失敗', '署名できませんでした'],
    signFailMsg: ['Reason', '原因', '原因', '理由'],
    walletNotSupportToken: [
      'This chain is not available',
      '不支持该链',
      '不支援該鏈',
      'このチェーンには対応していません',
    ],
    walletNotSupportTokenMsg: [
      'The app cannot sign for this chain with a card.',
      '本应用无法用卡片为该链签名。',
      '本應用程式無法用卡片為該鏈簽名。',
      'このアプリは、カードでこのチェーンの署名ができません。',
    ],
    notThisWalletTrans: ['Different card', '卡片不符', '卡片不符', '別のカードです'],
    notThisWalletTransMsg: [
      'This card does not hold the key of the payment. Nothing was sent.',
      '该卡片不包含本次付款的密钥，未发送任何内容。',
      '該卡片不包含本次付款的金鑰，未發送任何內容。',
      'このカードには送金の鍵がありません。何も送信されていません。',
    ],
    notThisWalletOrder: ['Different card', '卡片不符', '卡片不符', '別のカードです'],
    notThisWalletOrderMsg: [
      'This card does not hold the key that the order asks for.',
      '该卡片不包含订单所需的密钥。',
      '該卡片不包含訂單所需的金鑰。',
      'このカードには、注文に必要な鍵がありません。',
    ],
    notBindThisWalletYet: ['Wallet not found', '未找到钱包', '找不到錢包', 'ウォレットが見つかりません'],
    notBindThisWalletYetMsg: [
      'Add the wallet of this card first.',
      '请先添加该卡片的钱包。',
      '請先新增該卡片的錢包。',
      '先にこのカードのウォレットを追加してください。',
    ],
  },
  bindZEVaduWalletPage: {
    scanButton: ['Hold the card to the phone', '请将卡片靠近手机', '請將卡片靠近手機', 'カードをかざしてください'],
    connectionError: ['No connection', '连接失败', '連線失敗', '接続できません'],
    connectionErrorMsg: [
      'The card server does not answer. Please try again.',
      '卡片服务器无响应，请重试。',
      '卡片伺服器沒有回應，請重試。',
      'カードのサーバーが応答しません。もう一度お試しください。',
    ],
    notAimWalletID: ['Different card', '卡片不符', '卡片不符', '別のカードです'],
    notAimWalletIDMsg: [
      'This card belongs to another wallet.',
      '该卡片属于其他钱包。',
      '該卡片屬於其他錢包。',
      'このカードは別のウォレットのものです。',
    ],
  },
  nfcManager: {
    notEnable: ['NFC is off', 'NFC 未开启', 'NFC 未開啟', 'NFC がオフです'],
    notEnableMsg: [
      'Switch NFC on to use the card.',
      '请开启 NFC 以使用卡片。',
      '請開啟 NFC 以使用卡片。',
      'カードを使うには NFC をオンにしてください。',
    ],
    toOpenNFC: ['Open settings', '前往设置', '前往設定', '設定を開く'],
    cancel: ['Cancel', '取消', '取消', 'キャンセル'],
  },
  qrURPage: {
    noWallet: [
      'No wallet here has this account',
      '本机没有持有该账户的钱包',
      '本機沒有持有該帳戶的錢包',
      'このアカウントを持つウォレットがありません',
    ],
  },
} as const satisfies Texts
