import type { ChainDataSource } from '../network/ChainDataSource'
import { seek } from '../network/hear'
import type { BlockChainCoin } from './BlockChainCoin'
import type { BlockchainTransaction } from './BlockchainTransaction'

const DAY = 86_400_000

/** The newest payment of the last day that a block has. */
async function newestPayment(coin: BlockChainCoin): Promise<BlockchainTransaction | undefined> {
  await coin.readStoredHistory()
  coin.TransListUpdateTime = null // another phone may have paid
  await coin.getTransactionList().catch((error: unknown) => console.log('no news of the history: ', error))
  const since = Date.now() - DAY
  return coin.recentTransactions.find((one) => one.BlockNumber > 0 && one.Time > since && one.TxDirection() === 'SEND')
}

/**
 * One server tells of no money where the phone knows of some: the first that has some is believed. One that doesn't know the
 * newest payment lags, and may still count what has gone out. Undefined where none has any, unless all have said so.
 */
export async function findMoney<
  Line extends { readonly Network: ChainDataSource | null },
  Answer extends { readonly balance: string | number },
>(
  coin: BlockChainCoin,
  servers: readonly Line[],
  question: (server: Line) => Promise<Answer>,
): Promise<Answer | undefined> {
  const newest = await newestPayment(coin)
  const none: Answer[] = []
  const answers = servers.map(async (server) => {
    if (newest) {
      const details = await coin.ask<object>((callback) => server.Network!.getTransaction(newest.Hash, callback))
      if (!(Number(Reflect.get(details, 'BlockNumber')) > 0)) throw new Error('a server lags')
    }
    const answer = await question(server)
    if (String(answer.balance) === '0') none.push(answer)
    return answer
  })
  const some = await seek(answers, ({ balance }) => String(balance) !== '0')
  return some ?? (none.length === servers.length ? none[0] : undefined)
}
