import type { Texts } from './languages'

export const monero = {
  XMRTokenPage: {
    // Registration
    RegisterAccount: ['Register the account', '注册账户', '註冊帳戶', 'アカウントを登録'],
    whyRegister: [
      'Monero hides every payment. A server has to look for yours before the wallet can show or spend them.',
      '门罗币会隐藏每笔交易。需要先由服务器找到您的交易，钱包才能显示和使用。',
      '門羅幣會隱藏每筆交易。需要先由伺服器找到您的交易，錢包才能顯示和使用。',
      'Monero はすべての取引を隠します。表示や送金の前に、サーバーがこのウォレットの取引を探す必要があります。',
    ],
    notRegistered: ['Not registered yet', '尚未注册', '尚未註冊', 'まだ登録されていません'],
    noViewKey: [
      'No view key! Please rebind wallet and try again',
      '没有查看密钥！请重新绑定钱包后再试',
      '沒有檢視金鑰！請重新綁定錢包後再試',
      'ビューキーがありません。ウォレットを再連携してください',
    ],
    notReady: ['Not ready', '暂不支持', '暫不支援', 'まだ利用できません'],
    ProvideFirstTxInfo: [
      'The server looks for your payments from the date of the first one. It gets your view key for that: it can see what you hold, but never spend it. If nobody has paid you yet, choose today.',
      '服务器将从首笔交易的日期开始查找您的交易。为此它会获得您的查看密钥：可以看到您的资产，但无法动用。如果还没有人向您付款，请选择今天。',
      '伺服器將從首筆交易的日期開始尋找您的交易。為此它會取得您的檢視金鑰：可以看到您的資產，但無法動用。如果還沒有人向您付款，請選擇今天。',
      'サーバーは最初の取引の日付から取引を探します。そのためにビューキーを渡します。残高は見えますが、使うことはできません。まだ受け取ったことがなければ、今日を選んでください。',
    ],
    FirstTxDate: ['First transaction', '首笔交易日期', '首筆交易日期', '最初の取引日'],
    CheckRegisterState: ['Asking the server…', '正在查询注册状态…', '正在查詢註冊狀態…', '登録状況を確認しています…'],
    CheckRegisterStateFail: [
      'The server did not say whether the account is registered.',
      '无法获取注册状态。',
      '無法取得註冊狀態。',
      '登録状況を確認できませんでした。',
    ],
    RecheckRegisterState: ['Ask the server again', '重新查询注册状态', '重新查詢註冊狀態', '登録状況を再確認'],
    inputPassword: ['Wallet password', '钱包密码', '錢包密碼', 'ウォレットのパスワード'],
    inputPasswordForRegister: [
      'It unlocks the view key for the server.',
      '用于解锁提供给服务器的查看密钥。',
      '用於解鎖提供給伺服器的檢視金鑰。',
      'サーバーに渡すビューキーを取り出します。',
    ],
    registerSuccess: ['The account is registered', '注册成功', '註冊成功', '登録しました'],
    registerFail: ['Not registered', '注册失败', '註冊失敗', '登録できませんでした'],
    getPrivateViewFail: [
      'The view key did not reach the server',
      '查看密钥未能提交到服务器',
      '檢視金鑰未能提交到伺服器',
      'ビューキーをサーバーに渡せませんでした',
    ],

    // The sync
    inputPasswordForSync: [
      'It is needed to find out which of your coins are spent. The spend key stays on this phone.',
      '用于确认哪些币已被花费。花费密钥不会离开本机。',
      '用於確認哪些幣已被花費。花費金鑰不會離開本機。',
      '使用済みのコインを調べるために必要です。スペンドキーはこの端末から出ません。',
    ],
    prepareSyncing: ['Preparing the sync…', '正在准备同步…', '正在準備同步…', '同期を準備しています…'],
    startSyncing: ['The sync has begun', '已开始同步', '已開始同步', '同期を開始しました'],
    syncing: ['Syncing', '同步中', '同步中', '同期中'],
    syncFail: ['The sync failed', '同步失败', '同步失敗', '同期できませんでした'],
    lastSyncTime: ['Last sync', '上次同步', '上次同步', '前回の同期'],
    neverSync: ['Never synced', '从未同步', '從未同步', '未同期'],
    clickToSync: ['tap to sync', '点击同步', '點一下同步', 'タップして同期'],
    clickToSignUtxo: [
      'Finish the sync on your device',
      '在设备上完成同步',
      '在裝置上完成同步',
      'デバイスで同期を完了する',
    ],
    doSyncAction: ['Sync now', '立即同步', '立即同步', '今すぐ同期'],
    waitSyncingThenPayment: [
      'You can send once the sync has ended.',
      '同步完成后才能发送。',
      '同步完成後才能傳送。',
      '同期が終わると送金できます。',
    ],
    SanityCheckFailed: [
      'The network did not accept the decoys of this payment. Please create it again.',
      '网络未接受此交易的混淆输出，请重新创建。',
      '網路未接受此交易的混淆輸出，請重新建立。',
      'この取引のデコイが受け付けられませんでした。もう一度作成してください。',
    ],
  },
} as const satisfies Texts
