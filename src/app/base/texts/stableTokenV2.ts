import type { Text } from './languages'

/** What version 2 adds to the texts of stable tokens. */
export const stableTokenV2 = {
  // Roles of version 2
  contractOwnerAdmin: ['Contract owner', '合约所有者', '合約擁有者', 'コントラクトの所有者'],
  contractOwnerAdminPermission: [
    'Pauses and resumes all transfers',
    '暂停和恢复所有转账',
    '暫停和恢復所有轉帳',
    'すべての送金を停止・再開します',
  ],
  frozenAdmin: ['Freeze admin', '冻结管理员', '凍結管理員', '凍結管理者'],
  frozenAdminPermission: [
    'Blocks and releases addresses',
    '冻结和解冻地址',
    '凍結和解凍地址',
    'アドレスを凍結・解除します',
  ],
  contractOwnerAdminHadRenounced: [
    'The contract owner has given up the role',
    '合约所有者已放弃该角色',
    '合約擁有者已放棄該角色',
    'コントラクトの所有者は権限を放棄しました',
  ],
  printAdminHadRenounced: [
    'The supply admin has given up the role',
    '发行管理员已放弃该角色',
    '發行管理員已放棄該角色',
    '発行管理者は権限を放棄しました',
  ],
  frozenAdminHadRenounced: [
    'The freeze admin has given up the role',
    '冻结管理员已放弃该角色',
    '凍結管理員已放棄該角色',
    '凍結管理者は権限を放棄しました',
  ],
  roleOffered: [
    'This role is offered to you.',
    '有人将该角色转交给您。',
    '有人將該角色轉交給您。',
    'この権限が譲渡されようとしています。受け入れるか選んでください。',
  ],
  roleRenounced: [
    'Nobody holds this role any more.',
    '该角色已无人持有。',
    '該角色已無人持有。',
    'この権限を持つ人はもういません。',
  ],
  changeIsPending: [
    'A change of this role is waiting.',
    '该角色有一项变更在等待中。',
    '該角色有一項變更在等待中。',
    'この権限の変更が保留中です。',
  ],

  // Actions of version 2, and their stages
  renounceAdmin: ['Give up the role', '放弃角色', '放棄角色', '権限の放棄'],
  requestRenounceAdmin: ['Request to give up the role', '申请放弃角色', '申請放棄角色', '権限放棄の申請'],
  acceptRenounceAdmin: ['Give it up for good', '确认永久放弃', '確認永久放棄', '放棄を確定'],
  cancelRenounceAdmin: ['Keep the role', '取消放弃角色', '取消放棄角色', '放棄の取り消し'],
  acceptChangeAdmin: ['Accept the role', '接受角色', '接受角色', '権限の受け入れ'],
  rejectChangeAdmin: ['Decline', '拒绝', '拒絕', '辞退する'],
  cancelChangeAdmin: ['Cancel the change', '取消更换', '取消更換', '変更の取り消し'],
  resendChangeAdmin: ['New request', '重新申请', '重新申請', '申請し直す'],
  pauseContract: ['Pause the token', '暂停代币', '暫停代幣', 'トークンの停止'],
  resumeContract: ['Resume the token', '恢复代币', '恢復代幣', 'トークンの再開'],
  payment: ['Send from the contract', '从合约转出', '從合約轉出', 'コントラクトから送金'],
  frozenManage: ['Freeze or release', '冻结或解冻', '凍結或解凍', '凍結・解除'],
  setFrozenState: ['New state', '新状态', '新狀態', '新しい状態'],
  wipeAccount: ['Wipe an account', '清除账户', '清除帳戶', 'アカウントの消去'],
  stageWaitingSignActionTx: ['Waiting for signatures', '等待签名', '等待簽署', '署名待ち'],
  stageSendActionTx: ['Sent', '已发送', '已傳送', '送信済み'],
  stageActionTxConfirmed: ['Done', '已完成', '已完成', '完了'],
  stageActionTxRunFail: ['Failed', '执行失败', '執行失敗', '失敗しました'],

  // Their forms and sheets
  amount: ['Amount', '数量', '數量', '数量'],
  aimAddress: ['Address', '目标地址', '目標地址', '対象のアドレス'],
  sendFromContract: ['Send from the contract', '从合约转出', '從合約轉出', 'コントラクトから送金'],
  heldByContract: ['The contract holds', '合约持有', '合約持有', 'コントラクトの保有量'],
  hesitationPeriod: ['Waiting period', '等待期', '等待期', '待機期間'],
  after10Minutes: ['10 minutes', '10 分钟', '10 分鐘', '10 分'],
  after12Hours: ['12 hours', '12 小时', '12 小時', '12 時間'],
  after24Hours: ['24 hours', '24 小时', '24 小時', '24 時間'],
  after3Days: ['3 days', '3 天', '3 天', '3 日'],
  after7Days: ['7 days', '7 天', '7 天', '7 日'],
  periodTip: [
    'After it the new admin can accept the role. Until they have, you can cancel.',
    '等待期结束后，新管理员即可接受角色。在其接受之前，您可以取消。',
    '等待期結束後，新管理員即可接受角色。在其接受之前，您可以取消。',
    '期間が過ぎると、新しい管理者が権限を受け入れられます。受け入れられるまでは取り消せます。',
  ],
  renouncePeriodTip: [
    'After it you confirm once more. Until then you can cancel.',
    '等待期结束后需再次确认。在此之前，您可以取消。',
    '等待期結束後需再次確認。在此之前，您可以取消。',
    '期間が過ぎたら、もう一度確定します。それまでは取り消せます。',
  ],
  renounceTip: [
    'Once the role is given up, nobody can ever hold it again.',
    '角色一经放弃，任何人都无法再持有。',
    '角色一經放棄，任何人都無法再持有。',
    '放棄した権限は、二度と誰も持てません。',
  ],
  wipeTip: [
    'Destroys tokens of a frozen address. This cannot be undone.',
    '销毁已冻结地址的代币，此操作无法撤销。',
    '銷毀已凍結地址的代幣，此操作無法撤銷。',
    '凍結されたアドレスのトークンを消去します。元には戻せません。',
  ],
  pauseContractMsg: [
    'Nobody can send or receive this token until you resume it.',
    '在您恢复之前，任何人都无法转出或接收该代币。',
    '在您恢復之前，任何人都無法轉出或接收該代幣。',
    '再開するまで、誰もこのトークンを送ったり受け取ったりできません。',
  ],
  resumeContractMsg: [
    'Everybody can send and receive this token again.',
    '所有人将可以再次转出和接收该代币。',
    '所有人將可以再次轉出和接收該代幣。',
    'このトークンの送金と受け取りが再びできるようになります。',
  ],
  adminWillChangeToAddress: ['The role goes to', '角色将转交给', '角色將轉交給', '権限の譲渡先'],
  requestWillEffectWhen: ['Can be completed from', '可完成时间', '可完成時間', '確定できる日時'],
  signAndSend: ['Sign and send', '签名并发送', '簽名並傳送', '署名して送信'],
  sendTimeout: [
    'The action may be on its way. Look at its stage in the list before you run it again.',
    '操作可能已发出。再次执行之前，请先在列表中查看其进度。',
    '操作可能已傳送。再次執行之前，請先在清單中查看其進度。',
    '操作はすでに送信されている可能性があります。やり直す前に、一覧で進行状況を確認してください。',
  ],
  actionTx: ['Transaction', '交易', '交易', '取引'],

  // An admin that is a multisig account
  adminAction: ['Admin action', '管理员操作', '管理員操作', '管理者の操作'],
  actingAccount: [
    'Multisig account that acts',
    '执行操作的多签账户',
    '執行操作的多簽帳戶',
    '操作を行うマルチシグアカウント',
  ],
  multisigActionSig: ['Sign an admin action', '签署管理员操作', '簽署管理員操作', '管理者の操作に署名'],
  partnersSignFirst: [
    'Nothing is sent yet. With enough signatures, a wallet on this phone sends the action and pays the fee.',
    '现在不会发送。足够多的共管人签名后，由本机的一个钱包发送操作并支付手续费。',
    '現在不會傳送。足夠多的共管人簽名後，由本機的一個錢包傳送操作並支付手續費。',
    'まだ送信されません。必要な人数が署名したら、この端末のウォレットが操作を送信し、手数料を支払います。',
  ],
  setNonce: ['Set the nonce manually', '手动设置 Nonce', '手動設定 Nonce', 'Nonce を手動で設定'],
  deleteOrder: ['Delete this action?', '删除此操作？', '刪除此操作？', 'この操作を削除しますか？'],
  deleteOrderWarning: [
    'It leaves this phone with its signatures. What has been sent already is not called back.',
    '该操作及其签名将从本机删除。已发送的交易不会被撤回。',
    '該操作及其簽名將從本機刪除。已傳送的交易不會被撤回。',
    '操作と署名がこの端末から削除されます。送信済みの取引は取り消されません。',
  ],

  // States of an address
  frozenStateNone: ['Not frozen', '未冻结', '未凍結', '凍結なし'],
  frozenStateNow: [' (now)', '（当前）', '（目前）', '（現在）'],
  frozenStateFrozenAll: ['Fully blocked', '已冻结转入和转出', '已凍結轉入和轉出', '送金・受け取りを凍結'],
} as const satisfies Record<string, Text>
