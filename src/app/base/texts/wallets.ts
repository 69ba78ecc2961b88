import type { Texts } from './languages'

const passwordForm = {
  passwordTips: ['Password', '密码', '密碼', 'パスワード'],
  passwordConfirmTips: ['Repeat the password', '重复密码', '重複密碼', 'パスワード（確認）'],
  passwordConfirmInputTips: ['Once more', '再输入一次', '再輸入一次', 'もう一度'],
  passwordErrorMsg: [
    'Use at least 10 characters of three kinds: small letters, capitals, digits, symbols. Type the same password twice.',
    '密码至少 10 个字符，并包含小写字母、大写字母、数字、符号中的三种。两次输入须一致。',
    '密碼至少 10 個字元，並包含小寫字母、大寫字母、數字、符號中的三種。兩次輸入須一致。',
    '10 文字以上で、小文字・大文字・数字・記号のうち 3 種類を使ってください。2 回とも同じパスワードを入力します。',
  ],
  walletNameTips: ['Name', '名称', '名稱', '名前'],
} as const satisfies Texts[string]

/** Wallets come, are kept and go. */
export const wallets = {
  hdWalletHomePage: {
    welcome: ['Your coins, your keys', '您的币，您的密钥', '您的幣，您的金鑰', 'あなたのコイン、あなたの鍵'],
    keysStay: [
      'They stay on this phone',
      '密钥只保存在这部手机上',
      '金鑰只保存在這部手機上',
      '鍵はこの端末から出ません',
    ],
    createWallet: ['Create a wallet', '创建钱包', '建立錢包', 'ウォレットを作る'],
    createWalletMsg: ['With twelve new words', '生成十二个新的助记词', '產生十二個新的助記詞', '新しい 12 個の単語で'],
    recoverWallet: ['Recover a wallet', '恢复钱包', '恢復錢包', 'ウォレットを復元する'],
    recoverWalletMsg: [
      'From its twelve words and its password',
      '用原有的十二个助记词和密码',
      '用原有的十二個助記詞和密碼',
      '12 個の単語とパスワードから',
    ],
    readProtocol: ['I agree to the', '我同意', '我同意', '同意します：'],
    protocolName: ['User agreement', '用户协议', '使用者協議', '利用規約'],
  },
  mnemonicLanguage: {
    title: ['Language of the words', '助记词的语言', '助記詞的語言', '単語の言語'],
    EN: ['English', '英文', '英文', '英語'],
    CN: ['Chinese', '中文', '中文', '中国語'],
    JA: ['Japanese', '日文', '日文', '日本語'],
  },
  createWalletPage: {
    genMnemonic: ['Backup words', '助记词', '助記詞', 'バックアップの単語'],
    copyMnemonicAttention: [
      'Write these words on paper, in this order, and show them to nobody.',
      '请按顺序把这些词抄在纸上，不要给任何人看。',
      '請按順序把這些詞抄在紙上，不要給任何人看。',
      'この順番どおりに紙に書き、誰にも見せないでください。',
    ],
    passwordNeededToo: [
      'Another wallet also needs your wallet password to find the coins.',
      '在其他钱包中恢复时，还需要您的钱包密码才能找到这些币。',
      '在其他錢包中恢復時，還需要您的錢包密碼才能找到這些幣。',
      'ほかのウォレットで復元するときは、ウォレットのパスワードも必要です。',
    ],
    randomChange: ['Other words', '换一组', '換一組', '別の単語にする'],
    saveTips: [
      'Have you written down all twelve words? Next you tap them in their order.',
      '十二个词都抄好了吗？接下来请按顺序点选。',
      '十二個詞都抄好了嗎？接下來請按順序點選。',
      '12 個の単語をすべて書きましたか？次に、順番どおりにタップします。',
    ],
    toCheckButton: ['I wrote them down', '抄好了', '抄好了', '書きました'],
    backToCopy: ['Not yet', '还没有', '還沒有', 'まだです'],
    checkMnemonic: ['Check your words', '核对助记词', '核對助記詞', '単語の確認'],
    checkMnemonicTips: [
      'Tap the words in their order',
      '请按顺序点选这些词',
      '請按順序點選這些詞',
      '順番どおりに単語をタップしてください',
    ],
    checkMnemonicButton: ['Check', '核对', '核對', '確認する'],
    checkMnemonicSuccess: ['All words are right', '全部正确', '全部正確', 'すべて正しい順番です'],
    checkMnemonicFail: ['The order is not right', '顺序不对', '順序不對', '順番が違います'],
    checkMnemonicFailMsg: [
      'Compare the words with your paper. A tap on a chosen word takes it back.',
      '请与您抄写的内容核对。点一下已选的词即可撤回。',
      '請與您抄寫的內容核對。點一下已選的詞即可撤回。',
      '書いた紙と見比べてください。選んだ単語をタップすると取り消せます。',
    ],
    skipCheck: ['Skip', '跳过', '略過', 'スキップ'],

    setWallet: ['New wallet', '新钱包', '新錢包', '新しいウォレット'],
    defaultWalletNamePre: ['My ', '我的', '我的', 'マイ'],
    ...passwordForm,
    passwordInputTips: [
      'At least 10 characters of three kinds',
      '至少 10 个字符，包含三种类型',
      '至少 10 個字元，包含三種類型',
      '10 文字以上、3 種類以上',
    ],
    passwordRule: [
      'At least 10 characters of three kinds',
      '至少 10 个字符，包含三种类型',
      '至少 10 個字元，包含三種類型',
      '10 文字以上、3 種類以上',
    ],
    passwordStake: [
      'The password locks this phone’s copy and is part of your keys. Nobody can reset it: keep it with the twelve words.',
      '密码用于锁住这部手机上的数据，也是密钥的一部分。没有人能重置它：请与十二个助记词一起保管。',
      '密碼用於鎖住這部手機上的資料，也是金鑰的一部分。沒有人能重設它：請與十二個助記詞一起保管。',
      'パスワードは端末内のデータを守り、鍵の一部にもなります。誰も再設定できません。12 個の単語と一緒に保管してください。',
    ],
    createButton: ['Create the wallet', '创建钱包', '建立錢包', 'ウォレットを作る'],
    creatingWallet: ['Creating the wallet', '正在创建钱包', '正在建立錢包', 'ウォレットを作っています'],
    createError: ['The wallet was not created', '钱包未能创建', '錢包未能建立', 'ウォレットを作れませんでした'],
    passwordError: ['This password does not fit', '密码不符合要求', '密碼不符合要求', 'このパスワードは使えません'],
  },
  recoverWalletPage: {
    inputMnemonic: ['Backup words', '助记词', '助記詞', 'バックアップの単語'],
    inputBackupMnemonic: [
      'Type your twelve words in their order, or paste them all into one field.',
      '请按顺序输入十二个助记词，也可以一次全部粘贴。',
      '請按順序輸入十二個助記詞，也可以一次全部貼上。',
      '12 個の単語を順番に入力するか、まとめて貼り付けてください。',
    ],
    scanResultIncorrect: [
      'This code holds no backup words',
      '此二维码不含助记词',
      '此 QR Code 不含助記詞',
      'このコードに単語はありません',
    ],
    invalidMnemonic: [
      'These words do not fit together',
      '助记词无效',
      '助記詞無效',
      '単語の組み合わせが正しくありません',
    ],
    invalidMnemonicMsg: [
      'Compare every word and the order with your paper.',
      '请逐词核对拼写和顺序。',
      '請逐詞核對拼寫和順序。',
      'つづりと順番を紙と見比べてください。',
    ],
    cancelToCheck: ['Check them', '去核对', '去核對', '見直す'],

    inputWalletInfo: ['Recover a wallet', '恢复钱包', '恢復錢包', 'ウォレットの復元'],
    defaultWalletNamePre: ['My ', '我的', '我的', 'マイ'],
    ...passwordForm,
    passwordInputTips: [
      'The password of this wallet',
      '创建该钱包时的密码',
      '建立該錢包時的密碼',
      'このウォレットのパスワード',
    ],
    passwordStake: [
      'Use the password that the wallet was made with: the same words with another password open another, empty wallet.',
      '请使用创建该钱包时的密码：同样的助记词配上别的密码，打开的是另一个空钱包。',
      '請使用建立該錢包時的密碼：同樣的助記詞配上別的密碼，開啟的是另一個空錢包。',
      '作成時のパスワードを使ってください。同じ単語でもパスワードが違うと、別の空のウォレットが開きます。',
    ],
    recoverButton: ['Recover the wallet', '恢复钱包', '恢復錢包', 'ウォレットを復元する'],
    recoveringWallet: ['Recovering the wallet', '正在恢复钱包', '正在恢復錢包', 'ウォレットを復元しています'],
    recoverWalletFail: [
      'The wallet was not recovered',
      '钱包未能恢复',
      '錢包未能恢復',
      'ウォレットを復元できませんでした',
    ],
    passwordError: ['This password does not fit', '密码不符合要求', '密碼不符合要求', 'このパスワードは使えません'],
  },
} as const satisfies Texts
