import type { Texts } from './languages'

/** Bitcoin M-of-N addresses and TRON multi-key accounts. */
export const sharedAddress = {
  MultiSigBTC: {
    createPageTitle: ['New multisig address', '创建多签地址', '建立多簽地址', 'マルチシグアドレスを作成'],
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
