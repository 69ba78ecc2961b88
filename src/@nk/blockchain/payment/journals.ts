import { _t } from '@core/globals'
import { Tools } from '@core/tools'
import { isStorageFull } from '../../../platform/storage'
import type { BlockChainCoin } from '../coin/BlockChainCoin'
import type { BlockchainTransaction } from '../coin/BlockchainTransaction'
import { isSharedCoin, type SharedCoin } from '../coin/kinds'
import { sentFrom } from './sentFrom'

/** Where a payment is kept that was handed in. */
export interface Journal {
  has(payment: BlockchainTransaction): boolean
  /** Before it leaves, also when it is sent again. Where this gives false, nothing leaves. */
  add(payment: BlockchainTransaction): boolean
  /** After a refusal of the first attempt, or where it could only be added by half. */
  remove(payment: BlockchainTransaction): void
}

/** By their hashes, until the app ends. */
const handedIn = new Set<string>()
type Named = Pick<BlockchainTransaction, 'Hash'>
/** The network has it, or may have: paying anew could pay twice. */
export const mayBeOut = ({ Hash }: Named): boolean => handedIn.has(Hash)
export const noteHandedIn = ({ Hash }: Named): void => void handedIn.add(Hash)
export const noteRefused = ({ Hash }: Named): void => void handedIn.delete(Hash)

/** Lists a payment from here, with the time that it has. False where the store refuses it. */
export function enterHistory(coin: BlockChainCoin, payment: BlockchainTransaction): boolean {
  if (!payment.saveToDataBase()) return false
  coin.unshiftIntoTransactions(payment)
  coin.Transactions.sort((one, other) => other.Time - one.Time)
  coin.hadSendTransaction(payment)
  return coin.saveToDataBase()
}

function historyOf(coin: BlockChainCoin): Journal {
  // The same bill paid anew can give the same bytes, also from another wallet with the address
  const find = ({ Hash }: Named) => sentFrom(coin).find((one) => Tools.isSameAddress(one.Hash, Hash))
  return {
    has: (payment) => !!find(payment),
    add(payment) {
      const kept = find(payment)
      return kept ? Object.assign(kept, { Time: payment.Time }).saveToDataBase() : enterHistory(coin, payment)
    },
    remove: (payment) => coin.takeBackTransaction(payment),
  }
}

/** Of an account of several keys: an order becomes a payment before it leaves, and an order again once it is refused. */
function ordersOf(coin: SharedCoin, { Time: madeAt }: BlockchainTransaction): Journal {
  const history = historyOf(coin)
  return {
    ...history,
    add: (payment) => history.add(payment.isUnFinish ? coin.sendTxSucces(payment, payment.signedHash) : payment),
    remove(payment) {
      history.remove(payment)
      coin.keepAsOrder(Object.assign(payment, { Time: madeAt })) // its partners' time may be over
    },
  }
}

/** Until it is handed in, it waits under a key of its own. */
export const asOrder = <T extends BlockchainTransaction>(payment: T): T =>
  Object.assign(payment, { Hash: Tools.genUUID(64), isUnFinish: true, isPoolTx: false, ReceiptStatus: 0 })

/**
 * An order that was handed in is a payment. So earlier versions marked it; or the network lists it, though it has refused it, or
 * a partner has sent it.
 */
export function adoptOrders(coin: SharedCoin): void {
  for (const order of coin.UnTransactions) {
    const { signedHash, isPoolTx, RawTxData, Remarks } = order
    const listed = signedHash ? coin.transactionInSaveList({ Hash: signedHash }) : null
    if (!listed && !(isPoolTx && signedHash)) continue
    const payment = coin.sendTxSucces(order, signedHash)
    if (listed) Object.assign(listed, { RawTxData, Remarks, isLocalSendTx: true }).saveToDataBase()
    else enterHistory(coin, Object.assign(payment, { isPoolTx: false }))
  }
}

/** What leaves no record. */
const calls: Journal = { has: mayBeOut, add: () => true, remove() {} }

/** @param coin that pays; null where its wallet isn't on this phone */
export function journalOf(payment: BlockchainTransaction, coin: BlockChainCoin | null): Journal {
  if (!coin || !payment.DBKey) return calls
  return isSharedCoin(coin) ? ordersOf(coin, payment) : historyOf(coin)
}

/** Tells the user of a payment that was not sent, since the disk has refused to note it. */
export function notNoted(error: unknown): string {
  console.error('the payment is not on disk: ', error)
  return _t(isStorageFull(error) ? 'sendTxPage.notRecorded' : 'sendTxPage.notNoted')
}
