import type { Texts } from './languages'

/** Details of transactions. */
export const details = {
  txDetailPage_ETH: {
    txDetail: ['Transaction', '交易详情', '交易詳情', '取引の詳細'],
    txID: ['Transaction ID', '交易哈希', '交易雜湊', '取引 ID'],
    block: ['Block', '区块', '區塊', 'ブロック'],
    time: ['Time', '时间', '時間', '日時'],
    from: ['From', '付款方', '付款方', '送金元'],
    refunds: [
      'To send money back, ask for an address first.',
      '如需退款，请先向对方索取地址。',
      '如需退款，請先向對方索取地址。',
      '返金する前に、送り先を相手に確認してください。',
    ],
    to: ['To', '收款方', '收款方', '送金先'],
    noAddress: ['No address', '无地址', '無地址', 'アドレスなし'],
    updating: ['Refreshing', '正在刷新', '正在重新整理', '更新中'],
    openInBrowser: ['Open in explorer', '在区块浏览器中查看', '在區塊瀏覽器中檢視', 'エクスプローラーで開く'],
    gasPrice: ['Gas price', 'Gas 价格', 'Gas 價格', 'ガス価格'],
    gasLimit: ['Gas limit', 'Gas 上限', 'Gas 上限', 'ガス上限'],
    gasUsed: ['Gas used', '已用 Gas', '已用 Gas', '使用ガス'],
    txType: ['Type', '类型', '類型', '種類'],
    sent: ['sent', '已转出', '已轉出', '送金'],
    received: ['received', '已收到', '已收到', '受け取り'],
    toYourself: ['to yourself', '转给自己', '轉給自己', '自分宛て'],
    confirmed: ['{} Confirmed', '{} 次确认', '{} 次確認', '{} 承認'],
    noTime: ['unconfirmed', '未确认', '未確認', '未承認'],
    receipt: ['Receipt', '执行结果', '執行結果', '実行結果'],
    fail: ['Fail', '失败', '失敗', '失敗'],
  },
  txDetailPage_BTC: {
    fee: ['Fee', '手续费', '手續費', '手数料'],
    balanceAtThatTime: ['Balance afterwards', '当时余额', '當時餘額', 'この取引後の残高'],
    change: ['Change, back to you', '找零，退回给您', '找零，退回給您', 'おつり（自分に戻ります）'],
    copyLegacy: ['Copy legacy address', '复制传统地址', '複製傳統地址', 'レガシーアドレスをコピー'],
    copyCash: ['Copy cash address', '复制 Cash 地址', '複製 Cash 地址', 'Cash アドレスをコピー'],
  },
  txDetailPage_TRX: {
    netCost: ['Bandwidth', '带宽', '頻寬', '帯域幅'],
    netUsage: ['Used', '已用', '已用', '使用'],
    netFee: ['Paid', '付费', '付費', '支払い'],
    energyCost: ['Energy', '能量', '能量', 'エネルギー'],
    energyUsage: ['Used', '已用', '已用', '使用'],
    energyFee: ['Paid', '付费', '付費', '支払い'],
    originEnergyUsage: ['By the contract', '合约承担', '合約承擔', 'コントラクト負担'],
  },
  txDetailPage_XRP: {
    ledger: ['Ledger', '账本', '帳本', 'レジャー'],
  },
  txDetailPage_Internal: {
    txID: ['Made by transaction', '来自交易', '來自交易', '元の取引'],
    internalTx: ['Paid by a contract', '合约内部转账', '合約內部轉帳', 'コントラクトからの送金'],
  },
} as const satisfies Texts
