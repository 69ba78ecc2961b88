import type { Texts } from './languages'

/** NFTs. */
export const nft = {
  NFTPage: {
    nftToken: ['NFTs', 'NFT', 'NFT', 'NFT'],
    noNftYet: ['No NFTs yet', '暂无 NFT', '尚無 NFT', 'NFT はまだありません'],
    notLoaded: ['NFTs not loaded', '无法加载 NFT', '無法載入 NFT', 'NFT を読み込めません'],
    addNftButton: ['Add an NFT', '添加 NFT', '新增 NFT', 'NFT を追加'],
    updatingInfo: ['Asking the network', '正在查询', '正在查詢', 'ネットワークに照会中'],
    updateTimeOut: ['The network takes too long', '网络响应超时', '網路回應逾時', 'ネットワークの応答がありません'],

    // Adding
    contractAddress: ['Contract address', '合约地址', '合約地址', 'コントラクトアドレス'],
    tokenID: ['Token ID', '代币 ID', '代幣 ID', 'トークン ID'],
    invalidTokenID: ['A token ID is a whole number', '代币 ID 应为整数', '代幣 ID 應為整數', 'トークン ID は整数です'],
    addNftTips: [
      'Is an NFT missing? Add it here, if its contract says that it is yours.',
      '缺少 NFT？如果合约显示它归您所有，可以在这里添加。',
      '缺少 NFT？如果合約顯示它歸您所有，可以在這裡新增。',
      'NFT が見当たりませんか？コントラクト上であなたのものなら、ここで追加できます。',
    ],
    noGasToken: ['The chain’s coin is missing', '缺少该链的主币', '缺少該鏈的主幣', 'チェーンのコインがありません'],
    noGasTokenMsg: [
      'Add it to this wallet first: NFTs are held at its address.',
      '请先将其添加到此钱包：NFT 存放在它的地址上。',
      '請先將其新增到此錢包：NFT 存放在它的地址上。',
      '先にこのウォレットへ追加してください。NFT はそのアドレスで保有されます。',
    ],
    differentOwner: ['Not your NFT', '此 NFT 不属于您', '此 NFT 不屬於您', 'この NFT の所有者ではありません'],
    differentOwnerMsg: [
      'Its contract names another owner.',
      '合约显示它属于其他地址。',
      '合約顯示它屬於其他地址。',
      'コントラクト上の所有者は別のアドレスです。',
    ],
    ownerNumberZero: ['You have none of it', '您未持有此 NFT', '您未持有此 NFT', 'この NFT を保有していません'],
    ownerNumberZeroMgs: [
      'Its contract counts none at your address.',
      '合约显示您的地址持有数量为零。',
      '合約顯示您的地址持有數量為零。',
      'コントラクト上、このウォレットの保有数は 0 です。',
    ],
    addNftFail: ['Not added', '添加失败', '新增失敗', '追加できませんでした'],
    addNftFailMsg: [
      'No such NFT was found. Check the contract address, the token ID and your connection.',
      '未找到此 NFT。请检查合约地址、代币 ID 和网络连接。',
      '找不到此 NFT。請檢查合約地址、代幣 ID 和網路連線。',
      'NFT が見つかりません。コントラクトアドレス、トークン ID、通信状態を確認してください。',
    ],

    // One NFT
    balance: ['You have', '持有数量', '持有數量', '保有数'],
    details: ['Details', '详情', '詳情', '詳細'],
    properties: ['Properties', '属性', '屬性', 'プロパティ'],
    makerSays: ['Its maker says', '创作者的说明', '創作者的說明', '作者による説明'],
    tokenStandard: ['Standard', '代币标准', '代幣標準', '規格'],
    hasLeft: ['No longer yours', '已不属于您', '已不屬於您', '現在は保有していません'],
    ownerAddress: ['It now belongs to', '现在的持有者', '現在的持有者', '現在の所有者'],
    ownerGetError: [
      'The owner could not be checked',
      '无法确认持有者',
      '無法確認持有者',
      '所有者を確認できませんでした',
    ],
    send: ['Send', '发送', '傳送', '送る'],
    deleteNft: ['Take it off the list?', '从列表中移除？', '從清單中移除？', '一覧から削除しますか？'],
    deleteNftMsg: [
      'Its history leaves with it. The NFT stays on the chain, and you can add it again.',
      '其记录将一并移除。它仍保留在链上，您可以再次添加。',
      '其記錄將一併移除。它仍保留在鏈上，您可以再次新增。',
      '履歴も一緒に外れます。チェーン上には残り、あとで追加し直せます。',
    ],
    play: ['Play', '播放', '播放', '再生'],
    pause: ['Pause', '暂停', '暫停', '一時停止'],
    played: ['Played', '播放进度', '播放進度', '再生位置'],

    // Its history
    historyTitle: ['History', '转移记录', '轉移記錄', '履歴'],
    wholeHistory: ['Whole history', '全部记录', '全部記錄', 'すべての履歴'],
    historyFrom: ['From', '转出方', '轉出方', '送り元'],
    historyTo: ['To', '接收方', '接收方', '送り先'],
    historyNum: ['Count', '数量', '數量', '数量'],
    noHistory: ['No transfers yet', '暂无转移记录', '尚無轉移記錄', '履歴はまだありません'],
    historyGetError: [
      'The history could not be loaded',
      '无法加载转移记录',
      '無法載入轉移記錄',
      '履歴を読み込めませんでした',
    ],
  },
} as const satisfies Texts
