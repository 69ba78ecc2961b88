import type { Texts } from './languages'

export const homes = {
  coinPage: {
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
} as const satisfies Texts
