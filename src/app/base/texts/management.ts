import type { Texts } from './languages'

/** Managing wallets, coins and tokens. */
export const management = {
  manageWalletPage: {
    willDeleteWallet: [
      'Delete this wallet from the phone?',
      '从本机删除此钱包？',
      '從本機刪除此錢包？',
      'このウォレットを端末から削除しますか？',
    ],
    deleteButton: ['Delete', '删除', '刪除', '削除'],
    walletName: ['Name', '名称', '名稱', '名前'],
    walletID: ['Number', '编号', '編號', '番号'],
    showAccountCode: ['View-only code', '观察用二维码', '觀察用 QR Code', '閲覧用コード'],
    showAccountCodeMsg: [
      'Another phone that scans this code sees the balances. It cannot pay.',
      '另一部手机扫描后可以查看余额，但无法付款。',
      '另一部手機掃描後可以查看餘額，但無法付款。',
      '別の端末で読み取ると残高を見られます。送金はできません。',
    ],
    inputWalletName: ['Rename the wallet', '重命名钱包', '重新命名錢包', 'ウォレットの名前を変更'],
    doNotModifyName: ['The name stays as it was', '名称未更改', '名稱未變更', '名前は変更されていません'],
    backupMnemonic: ['Backup words', '助记词', '助記詞', 'バックアップの単語'],
    inputPassword: ['Wallet password', '钱包密码', '錢包密碼', 'ウォレットのパスワード'],
    inputPwForMnemonic: [
      'It opens the backup words.',
      '用于打开助记词。',
      '用於開啟助記詞。',
      '単語を開くために使います。',
    ],
    passwordHolder: ['Password', '密码', '密碼', 'パスワード'],
    incorrectPw: ['Wrong password', '密码错误', '密碼錯誤', 'パスワードが違います'],
    inCorrectPwMsg: ['Nothing was changed.', '未作任何更改。', '未作任何變更。', '何も変更されていません。'],
    recoverMnemonic: ['Opening the words', '正在打开助记词', '正在開啟助記詞', '単語を開いています'],
    recoverFail: ['The words cannot be read', '无法读取助记词', '無法讀取助記詞', '単語を読み取れません'],
    recoverFailMsg: [
      'The copy on this phone is damaged. Use the words on your paper.',
      '这部手机上的数据已损坏，请使用您抄写的助记词。',
      '這部手機上的資料已損壞，請使用您抄寫的助記詞。',
      '端末内のデータが壊れています。紙に書いた単語を使ってください。',
    ],
    deleteWallet: ['Delete the wallet', '删除钱包', '刪除錢包', 'ウォレットを削除'],
    deleteAttention: [
      'Without its twelve words and its password nobody can bring a deleted wallet back.',
      '没有十二个助记词和密码，删除后的钱包无法找回。',
      '沒有十二個助記詞和密碼，刪除後的錢包無法找回。',
      '12 個の単語とパスワードがないと、削除したウォレットは戻せません。',
    ],
    confirmPwToDelete: [
      'Without its twelve words and its password you lose the coins.',
      '没有十二个助记词和密码，您将失去这些资产。',
      '沒有十二個助記詞和密碼，您將失去這些資產。',
      '12 個の単語とパスワードがないと、コインを失います。',
    ],
    inputPwToDelete: [
      'Confirm with the password.',
      '请输入密码确认。',
      '請輸入密碼確認。',
      'パスワードで確認してください。',
    ],
    confirmAndDelete: ['Delete', '删除', '刪除', '削除'],
    willDeleteWalletMsgCS: [
      'The keys stay on the offline device.',
      '密钥仍保存在离线设备上。',
      '金鑰仍保存在離線裝置上。',
      '鍵はオフライン端末に残ります。',
    ],
    willDeleteWalletMsgDUD: [
      'The keys stay on the card.',
      '密钥仍保存在卡片上。',
      '金鑰仍保存在卡片上。',
      '鍵はカードに残ります。',
    ],
    willDeleteWalletMsgOB: [
      'You can observe its address again at any time.',
      '您可以随时重新观察该地址。',
      '您可以隨時重新觀察該地址。',
      'このアドレスはいつでもまた閲覧できます。',
    ],
    selectWallet: ['Choose a wallet', '选择钱包', '選擇錢包', 'ウォレットを選択'],
    notSupport: ['not supported', '不支持', '不支援', '非対応'],
  },
  manageTxListPage: {
    bnbCrossChain: ['To another chain', '跨链转账', '跨鏈轉帳', '別のチェーンへ'],
    sendRecords: ['Sent payments', '转账记录', '轉帳記錄', '送金履歴'],
  },
} as const satisfies Texts
