import { _t } from '@core/globals'
import { platform } from '@platform'
import type { KeyValueStore } from '../platform/keyValueStore'
import { ObjectDatabase } from '../platform/objectDatabase'
import { claimStorage, keepStorage, onForeground } from '../platform/storage'
import { business, businessStore } from './businessStore'
import * as chains from './chainStores'
import { main } from './mainStore'
import { managers, tables, type Managers, type New, type RecordManager, type RecordTypes } from './recordManager'

/** Each file with its schema version. New tables come without a new one. */
const files = {
  main: [1, main],
  ethereumTestDB: [23, chains.ethereumTestDB],
  selvoraChainDB: [7, chains.selvoraChainDB],
  selvoraChainTestDB: [5, chains.selvoraChainTestDB],
  ethereumWDB: [7, chains.ethereumWDB],
  ethereumFairDB: [7, chains.ethereumFairDB],
  okuChainDB: [4, chains.okuChainDB],
  aptosChainDB: [6, chains.aptosChainDB],
  tronDB: [4, chains.tronDB],
  polygonDB: [6, chains.polygonDB],
} as const satisfies Record<string, readonly [version: number, types: RecordTypes]>

type Business = ReturnType<typeof businessStore>

export interface StoreManager
  extends
    Managers<typeof main>,
    Managers<typeof chains.ethereumTestDB>,
    Managers<typeof chains.selvoraChainDB>,
    Managers<typeof chains.selvoraChainTestDB>,
    Managers<typeof chains.ethereumWDB>,
    Managers<typeof chains.ethereumFairDB>,
    Managers<typeof chains.okuChainDB>,
    Managers<typeof chains.aptosChainDB>,
    Managers<typeof chains.tronDB>,
    Managers<typeof chains.polygonDB>,
    Pick<Business, 'QRPaymentHashSigORderMgr' | 'PushDeFiMessageMgr'> {
  readonly BizDBStore: Business
  readonly AppAsyncStore: KeyValueStore
  /** Settles when long histories are in memory, too. They follow the first screen; until then, using one fails. */
  readHistories(): Promise<void>
  /** Settles when everything written so far is on disk: wait for it before you call something saved. */
  flushed(): Promise<void>
}

/** What the manager's `push` takes: `NewRecord<'CoinBTCMgr'>`. */
export type NewRecord<Member extends keyof StoreManager> =
  StoreManager[Member] extends RecordManager<infer F> ? New<F> : never

/** Rejects with the reason when the phone gives no storage: without it a wallet must not be made. */
export async function openStores(): Promise<StoreManager> {
  if (!(await claimStorage())) throw new Error(_t('common.openInAnotherTab'))
  const opening = Object.entries(files).map(async ([name, [version, types]]) => {
    const file = await ObjectDatabase.open(name, version, tables(types))
    return { file, managers: managers(file, types) }
  })
  const [businessFile, , ...opened] = await Promise.all([
    ObjectDatabase.open('business', 18, tables(business)),
    platform.keyValueStore.open(),
    ...opening,
  ])
  const BizDBStore = businessStore(businessFile)
  const { QRPaymentHashSigORderMgr, PushDeFiMessageMgr } = BizDBStore

  const all = [businessFile, ...opened.map(({ file }) => file)]
  const readHistories = async () => void (await Promise.all(all.map((file) => file.readHistories())))
  const flushed = async () => {
    try {
      await Promise.all(all.map((file) => file.flushed()))
    } catch (cause) {
      throw new Error(_t('common.notSaved'), { cause })
    }
  }
  onForeground(() => flushed().catch((error: unknown) => console.error('records are not on disk yet:', error)))
  if (businessFile.isNew) keepStorage().catch((error: unknown) => console.error('storage may be cleared:', error))
  return Object.assign(
    {
      AppAsyncStore: platform.keyValueStore,
      BizDBStore,
      QRPaymentHashSigORderMgr,
      PushDeFiMessageMgr,
      readHistories,
      flushed,
    },
    ...opened.map((one) => one.managers),
  )
}
