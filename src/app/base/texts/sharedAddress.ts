import type { Texts } from './languages'

/** Bitcoin M-of-N addresses and TRON multi-key accounts. */
export const sharedAddress = {
  MultiSigBTC: {
    createPageTitle: ['New multisig address', '创建多签地址', '建立多簽地址', 'マルチシグアドレスを作成'],
    invalidData: [
      'This is no partner’s signature for this payment.',
      '这不是共管人对这笔付款的签名。',
      '這不是共管人對這筆付款的簽名。',
      'この送金に対する共同管理者の署名ではありません。',
    ],
    signedAdd: [
      'This partner has signed already.',
      '该共管人已签名。',
      '該共管人已簽名。',
      'この共同管理者は署名済みです。',
    ],
  },
  MultiKeyTRX: {
    createPageTitle: ['New multisig account', '创建多签账户', '建立多簽帳戶', 'マルチシグアカウントを作成'],
    unActivation: ['Not activated', '未激活', '未啟用', '未有効化'],
    activation: ['Activate', '激活', '啟用', '有効化'],
    fee: ['Fee', '手续费', '手續費', '手数料'],
    activationTitle: ['Not enough TRX', 'TRX 余额不足', 'TRX 餘額不足', 'TRX が足りません'],
    activationTip: [
      'Activating this account takes 100 TRX. Receive some first.',
      '激活此账户需要 100 TRX，请先转入。',
      '啟用此帳戶需要 100 TRX，請先轉入。',
      'このアカウントの有効化には 100 TRX が必要です。先に入金してください。',
    ],
    notCreator: [
      'Only the wallet that created this account can activate it.',
      '只有创建此账户的钱包才能激活它。',
      '只有建立此帳戶的錢包才能啟用它。',
      'このアカウントを有効化できるのは、作成したウォレットだけです。',
    ],
    notHeld: [
      'This wallet doesn’t hold the multisig account that pays. Scan its share code first.',
      '此钱包未持有付款的多签账户，请先扫描其分享码。',
      '此錢包未持有付款的多簽帳戶，請先掃描其分享碼。',
      'このウォレットには支払い元のマルチシグアカウントがありません。先に共有コードを読み取ってください。',
    ],
    otherTransaction: [
      'The request asks for the signature of something else than it says. It can’t be signed.',
      '请求签名的内容与其声称的不符，无法签名。',
      '請求簽名的內容與其聲稱的不符，無法簽名。',
      '署名を求められた内容が、リクエストの記載と異なります。署名できません。',
    ],
    multiTxFeeTip: [
      'A multisig payment costs 1 TRX more.',
      '多签付款需额外支付 1 TRX。',
      '多簽付款需額外支付 1 TRX。',
      'マルチシグの送金には 1 TRX が追加でかかります。',
    ],
    multiTxTip: [
      'The other keys must sign within 24 hours.',
      '其他密钥须在 24 小时内完成签名。',
      '其他金鑰須在 24 小時內完成簽名。',
      'ほかの鍵は 24 時間以内に署名する必要があります。',
    ],
  },
} as const satisfies Texts
