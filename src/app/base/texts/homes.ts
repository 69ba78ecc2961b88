import type { Texts } from './languages'

/** Coin homes, their histories, and receiving. */
export const homes = {
  coinPage: {
    receiptButton: ['Receive', '收款', '收款', '受け取る'],
    paymentButton: ['Send', '转账', '轉帳', '送る'],
    syncBalanceButton: ['Update the cold wallet', '同步到冷钱包', '同步到冷錢包', 'コールドウォレットを更新'],
    copyAddress: ['Copy the address', '复制地址', '複製地址', 'アドレスをコピー'],
    information: ['Details', '详细信息', '詳細資訊', '詳細'],
    txList: ['Transactions', '交易记录', '交易記錄', '取引'],
    txDetail: ['Transaction', '交易详情', '交易詳情', '取引の詳細'],
    noTransactions: ['No transactions yet', '暂无交易', '尚無交易', '取引はまだありません'],
    pullDownRefresh: [
      'What you receive appears here. Pull down to refresh.',
      '收到的款项会显示在这里。下拉可刷新。',
      '收到的款項會顯示在這裡。下拉可重新整理。',
      '受け取るとここに表示されます。下に引くと更新します。',
    ],
    to: ['To', '至', '至', '宛先'],
    from: ['From', '来自', '來自', '送金元'],
    txDirection_Self: ['To yourself', '转给自己', '轉給自己', '自分宛て'],
    feeStr: ['Fee', '手续费', '手續費', '手数料'],
    contractTxFee: ['Contract call, fee', '合约调用，手续费', '合約呼叫，手續費', 'コントラクト呼び出し、手数料'],
    txAccepted: ['Done', '已完成', '已完成', '完了'],
    txFailed: ['Failed', '失败', '失敗', '失敗'],
    txPending: ['Pending', '处理中', '處理中', '処理中'],
    unconfirmed: ['Unconfirmed', '未确认', '未確認', '未承認'],
    updateInfo: ['Updating the balance', '正在更新余额', '正在更新餘額', '残高を更新中'],
    updateTimeOut: [
      'The network did not answer in time',
      '网络响应超时',
      '網路回應逾時',
      'ネットワークが時間内に応答しませんでした',
    ],
    updateBalanceFail: ['Balance not updated', '余额更新失败', '餘額更新失敗', '残高を更新できません'],
    updateBalanceFailMsg1: ['Reason', '原因', '原因', '理由'],
    updateBalanceFailMsg2: ['please try again', '请重试', '請重試', 'もう一度お試しください'],
  },
  coinInformationPage: {
    backupPrivateKey: ['Back up the private key', '备份私钥', '備份私鑰', '秘密鍵をバックアップ'],
    inputPassword: ['Wallet password', '钱包密码', '錢包密碼', 'ウォレットのパスワード'],
    inputPwForPrivateKey: [
      'It unlocks the key of this coin. Make sure that nobody sees your screen.',
      '用于解锁此币种的私钥。请确保周围无人看到屏幕。',
      '用於解鎖此幣種的私鑰。請確保周圍無人看到螢幕。',
      'このコインの鍵を取り出します。画面を誰にも見られないようにしてください。',
    ],
    incorrectPw: ['Wrong password', '密码错误', '密碼錯誤', 'パスワードが違います'],
    inCorrectPwMsg: [
      'This is not the password of this wallet.',
      '这不是此钱包的密码。',
      '這不是此錢包的密碼。',
      'このウォレットのパスワードではありません。',
    ],
    recoverPrivateKey: ['Preparing the key', '正在生成私钥', '正在產生私鑰', '鍵を準備中'],
    recoverFail: ['No key', '无法生成私钥', '無法產生私鑰', '鍵を取り出せません'],
    recoverFailMsg: [
      'The key could not be derived from this wallet. Your coins are not affected.',
      '无法从此钱包生成私钥。您的资产不受影响。',
      '無法從此錢包產生私鑰。您的資產不受影響。',
      'このウォレットから鍵を取り出せませんでした。コインに影響はありません。',
    ],
  },
  OKUTokenPage: { transAllTo: ['Move all to', '全部转到', '全部轉到', 'すべてを移す先:'] },
  MessageSignPage: {
    signMessage: ['Sign a message', '签名消息', '簽署訊息', 'メッセージに署名'],
    verifySign: ['Verify a signature', '验证签名', '驗證簽名', '署名を検証'],
  },
  MultiSigBTC: {
    createPageTitle: ['New address of several keys', '创建多签地址', '建立多簽地址', 'マルチシグアドレスを作成'],
  },
  MultisigEToken: {
    createPageTitle: ['New shared account', '创建多签账户', '建立多簽帳戶', 'マルチシグアカウントを作成'],
    unfinishedTxOrder: ['To be signed', '待签名', '待簽名', '署名待ち'],
  },
  MultiKeyTRX: {
    createPageTitle: ['New account of several keys', '创建多签账户', '建立多簽帳戶', 'マルチシグアカウントを作成'],
    unActivation: ['Not activated', '未激活', '未啟用', '未有効化'],
    activation: ['Activate', '激活', '啟用', '有効化'],
    activationTitle: ['Not enough TRX', 'TRX 余额不足', 'TRX 餘額不足', 'TRX が足りません'],
    activationTip: [
      'Activating this account takes 100 TRX. Receive some first.',
      '激活此账户需要 100 TRX，请先转入。',
      '啟用此帳戶需要 100 TRX，請先轉入。',
      'このアカウントの有効化には 100 TRX が必要です。先に入金してください。',
    ],
  },
  receiptPage: {
    copyAddressSuccess: ['Address copied', '地址已复制', '地址已複製', 'アドレスをコピーしました'],
  },
} as const satisfies Texts
