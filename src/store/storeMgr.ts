import type { TextKey } from '@app/base/texts'
import { _t } from '@core/globals'
import { platform } from '@platform'
import type { KeyValueStore } from '../platform/keyValueStore'
import { NewerData, ObjectDatabase } from '../platform/objectDatabase'
import {
  claimStorage,
  isStorageBlocked,
  isStorageFull,
  onForeground,
  startAnewWithoutDatabases,
} from '../platform/storage'
import { business, businessStore } from './businessStore'
import * as chains from './chainStores'
import { main } from './mainStore'
import { managers, tables, type Managers, type New, type RecordManager, type RecordTypes } from './recordManager'

/**
 * Each file with its schema version. It rises whenever one of its record types changes: an older build would drop the new
 * fields, and leaves the file alone instead. New record types come without a new version.
 */
export const files = {
  business: [18, business],
  main: [3, main],
  ethereumTestDB: [24, chains.ethereumTestDB],
  selvoraChainDB: [8, chains.selvoraChainDB],
  selvoraChainTestDB: [6, chains.selvoraChainTestDB],
  ethereumWDB: [8, chains.ethereumWDB],
  ethereumFairDB: [8, chains.ethereumFairDB],
  okuChainDB: [4, chains.okuChainDB],
  aptosChainDB: [6, chains.aptosChainDB],
  tronDB: [5, chains.tronDB],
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
  /** All that a wallet has left but its own record. It goes bit by bit. */
  removeRecordsOf(WalletID: string): Promise<void>
  /** The record types of which something that was wanted can't be read. */
  losses(): string[]
}

/** What the manager's `push` takes: `NewRecord<'CoinBTCMgr'>`. */
export type NewRecord<Member extends keyof StoreManager> =
  StoreManager[Member] extends RecordManager<infer F> ? New<F> : never

/** Why there can be no app. The language may still be on its way, so its text is looked up when it is shown. */
export class StoresClosed extends Error {
  constructor(
    readonly text: TextKey,
    cause?: unknown,
  ) {
    super(text, { cause })
  }
}

function closedBy(error: unknown): StoresClosed {
  if (error instanceof NewerData) return new StoresClosed('common.newerData', error)
  if (isStorageBlocked(error)) return new StoresClosed('common.storageBlocked', error)
  return new StoresClosed(isStorageFull(error) ? 'common.notSaved' : 'common.storageUnreadable', error)
}

/** The wallets are in the main file. What another one has is only missing until it can be read again. */
async function openFile(name: string, version: number, types: RecordTypes): Promise<ObjectDatabase> {
  try {
    return await ObjectDatabase.open(name, version, tables(types))
  } catch (error) {
    if (name === 'main') throw closedBy(error)
    console.error(`${name} can't be opened:`, error)
    return ObjectDatabase.unreadable(tables(types), error)
  }
}

/** Any access tells what the browser has done to them. */
const accessSettings = () => platform.keyValueStore.load({ key: 'none' })

/** Rejects with a `StoresClosed` when the phone gives no storage: without it a wallet must not be made. */
export async function openStores(): Promise<StoreManager> {
  let save: (() => Promise<void>) | undefined
  const isFree = await claimStorage(async () => save?.()).catch((error: unknown) => Promise.reject(closedBy(error)))
  if (!isFree) throw new StoresClosed('common.openInAnotherTab')
  const { business: ofBusiness, ...others } = files
  const opening = Object.entries(others).map(async ([name, [version, types]]) => {
    const file = await openFile(name, version, types)
    return { file, managers: managers(file, types) }
  })
  const [businessFile, , ...opened] = await Promise.all([
    openFile('business', ...ofBusiness),
    platform.keyValueStore.open().catch((error: unknown) => console.error("the settings can't be read:", error)),
    ...opening,
  ])
  const BizDBStore = businessStore(businessFile)
  const { QRPaymentHashSigORderMgr, PushDeFiMessageMgr } = BizDBStore

  const all = [businessFile, ...opened.map(({ file }) => file)]
  const readHistories = async () => void (await Promise.all(all.map((file) => file.readHistories())))
  const flushed = async () => {
    try {
      await Promise.all([platform.keyValueStore, ...all].map((file) => file.flushed()))
    } catch (cause) {
      throw new Error(_t(isStorageFull(cause) ? 'common.notSaved' : 'common.saveFailed'), { cause })
    }
  }
  /** Browsers delete what a page keeps while it is open, too. */
  const regain = async () => {
    await Promise.allSettled([accessSettings(), ...all.map((file) => file.regain())])
    await flushed()
  }
  save = regain
  onForeground(() => {
    regain().catch((error: unknown) => console.error('records are not on disk yet:', error))
    accessSettings().catch(startAnewWithoutDatabases)
  })
  return Object.assign(
    {
      AppAsyncStore: platform.keyValueStore,
      BizDBStore,
      QRPaymentHashSigORderMgr,
      PushDeFiMessageMgr,
      readHistories,
      flushed,
      removeRecordsOf: async (id: string) =>
        void (await Promise.all(all.map((file) => file.removeAll('WalletID', id)))),
      losses: () => all.flatMap((file) => file.losses),
    },
    ...opened.map((one) => one.managers),
  )
}
