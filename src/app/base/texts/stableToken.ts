import type { Texts } from './languages'

/** Stable tokens and their administration. */
export const stableToken = {
  stableTokenInfoPage: {
    // The information page
    updating: ['Refreshing', '正在刷新', '正在重新整理', '更新中'],
    readFail: ['The contract could not be read', '无法读取合约', '無法讀取合約', 'コントラクトを読み取れませんでした'],
    totalAmount: ['Total supply', '发行总量', '發行總量', '総発行量'],
    proxyAdmin: ['Proxy admin', '代理层管理员', '代理層管理員', 'プロキシ管理者'],
    proxyAdminPermission: [
      'Decides which contract runs the token',
      '决定由哪个合约运行代币',
      '決定由哪個合約執行代幣',
      'トークンを動かすコントラクトを決めます',
    ],
    storeAdmin: ['Store admin', '存储层管理员', '儲存層管理員', 'ストア管理者'],
    storeAdminPermission: [
      'Decides which contract may change balances',
      '决定哪个合约可以修改余额',
      '決定哪個合約可以修改餘額',
      '残高を変更できるコントラクトを決めます',
    ],
    printAdmin: ['Supply admin', '发行管理员', '發行管理員', '発行管理者'],
    printAdminPermission: ['Prints and burns tokens', '增发和销毁代币', '增發和銷毀代幣', 'トークンを発行・焼却します'],
    sweepAdmin: ['Sweep admin', '归集管理员', '歸集管理員', '回収管理者'],
    sweepAdminPermission: [
      'Moves the tokens of holders who have agreed',
      '转移已授权持有者的代币',
      '轉移已授權持有者的代幣',
      '同意した保有者のトークンを移します',
    ],
    sweepApplication: ['Allow a sweep', '授权归集', '授權歸集', '回収を許可'],
    sweepApplicationPermission: [
      'Let the sweep admin move your tokens',
      '允许归集管理员转移您的代币',
      '允許歸集管理員轉移您的代幣',
      '回収管理者によるトークンの移動を許可します',
    ],

    // Actions of version 1, and their stages
    proxySetImplement: ['Set the implementation', '设置实现合约', '設定實作合約', '実装コントラクトの設定'],
    storeSetImplement: [
      'Set the store’s implementation',
      '设置存储层的实现合约',
      '設定儲存層的實作合約',
      'ストアの実装コントラクトの設定',
    ],
    printToken: ['Print tokens', '增发代币', '增發代幣', 'トークンの発行'],
    burnToken: ['Burn tokens', '销毁代币', '銷毀代幣', 'トークンの焼却'],
    sweepAccount: ['Sweep an account', '归集账户', '歸集帳戶', 'アカウントの回収'],
    changeAdmin: ['Change the admin', '更换管理员', '更換管理員', '管理者の変更'],
    stageInit: ['Not yet requested', '尚未申请', '尚未申請', '未申請'],
    stageSendApplicationTx: ['Request sent', '申请已发送', '申請已送出', '申請を送信済み'],
    stageApplicationTxConfirmed: ['Ready to confirm', '等待确认', '等待確認', '確定待ち'],
    stageSendConfirmTx: ['Confirmation sent', '确认已发送', '確認已送出', '確定を送信済み'],
    stageConfirmTxConfirmed: ['Done', '已完成', '已完成', '完了'],
    stageApplicationTxRunFail: ['The request failed', '申请失败', '申請失敗', '申請に失敗しました'],
    stageConfirmTxRunFail: ['The confirmation failed', '确认失败', '確認失敗', '確定に失敗しました'],

    // Paused tokens and frozen addresses
    frozenStateFrozenIn: ['Receiving is blocked', '已冻结转入', '已凍結轉入', '受け取りが凍結されています'],
    aimAddressState: ['State of the receiver', '收款地址状态', '收款地址狀態', '送金先の状態'],
    contractIsPaused: ['The token is paused', '代币已暂停', '代幣已暫停', 'トークンは停止中です'],
    canNotDoThisWhenPaused: [
      'Its issuer has stopped all transfers for now.',
      '发行方已暂停所有转账。',
      '發行方已暫停所有轉帳。',
      '発行者がすべての送金を一時停止しています。',
    ],
    frozenStateFrozenOut: ['Sending is blocked', '已冻结转出', '已凍結轉出', '送金が凍結されています'],
    currentUserState: ['State of your address', '您的地址状态', '您的地址狀態', 'アドレスの状態'],
    canNotDoThis: [
      'so this is not possible now',
      '因此暂时无法进行此操作',
      '因此暫時無法進行此操作',
      'そのため、この操作はできません',
    ],
  },
} as const satisfies Texts
