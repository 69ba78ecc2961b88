import { StoreMgr } from '@core/globals'
import type { NewRecord } from '@store/storeMgr'
import type { BlockChainCoin } from '../coin/BlockChainCoin'
import { type Source, take } from '../model'
import { WatchedWallet } from './WatchedWallet'

/** What an offline device tells of itself when it is bound. */
export interface ColdWalletInfo {
  readonly walletName?: string
  readonly walletID: string | null
  readonly tokenList?: readonly Source[]
  readonly qrCodeVersion?: number
  readonly hardwareSN?: string
  readonly hardwareModel?: string
  readonly softwareFlavor?: string
  readonly softwareVersionCode?: number
  readonly softwareVersionName?: string
  readonly bleConnectToken?: string
}

type ColdRecord = NewRecord<'CSWalletMgr'>
const model = {
  HardwareSN: 'NColdStoreWalletV1',
  HardwareModel: 'NColdStoreWalletV1',
  SoftwareFlavor: 'Norvik',
  SoftwareVersionCode: 0,
  SoftwareVersionName: 'NorvikV1',
  /** When set, signed results may come back over Bluetooth. */
  BleConnectToken: null as string | null,
}

/** A wallet whose keys live in an offline device. */
export class CSWallet extends WatchedWallet<ColdRecord> {
  declare Model: typeof model
  /** Of the QR codes that the device reads. */
  declare QRCodeVersion: number

  override get WalletType() {
    return 'Cold' as const
  }
  protected override setDefaults(): void {
    super.setDefaults()
    this.Model = { ...model }
    this.QRCodeVersion = 1
  }
  override initWithSourceData(source: Source<ColdRecord>): void {
    super.initWithSourceData(source)
    this.takeDevice(source)
  }
  private takeDevice(source: Source): void {
    take(this.Model, source, 'HardwareSN', 'HardwareModel', 'SoftwareFlavor', 'SoftwareVersionName', 'BleConnectToken')
    if (source.SoftwareVersionCode) take(this.Model, source, 'SoftwareVersionCode')
    if (source.QRCodeVersion) take(this as { QRCodeVersion: number }, source, 'QRCodeVersion')
  }
  updateWalletInfo(info: Source): void {
    take(this as { Name: string }, info, 'Name')
    this.takeDevice(info)
  }

  protected override get store() {
    return StoreMgr.CSWalletMgr
  }
  protected override record(): ColdRecord {
    const { QRCodeVersion, Model, _HashSigOrderKeys: HashSigOrder } = this
    return { ...this.commonRecord(), ...Model, QRCodeVersion, HashSigOrder }
  }
  override migrationInfo(): object {
    const { WalletType, QRCodeVersion, Model } = this
    return { WalletType, QRCodeVersion, ...Model, ...this.migrationWalletBaseInfo() }
  }

  /** At the first bind and at each later one. */
  importCoinToColdStorageWallet(infos?: readonly Source[]): Promise<BlockChainCoin[]> {
    return this.importCoins(infos)
  }

  /** Binds a device. One that is known keeps its wallet. */
  static async bindDevice(info: ColdWalletInfo | null, known: CSWallet | null): Promise<CSWallet> {
    if (!info) throw new Error('wallet info is NULL !!')
    const { walletName: Name = 'My Wallet', walletID: UID, tokenList = [], qrCodeVersion: QRCodeVersion = -1 } = info
    if (!UID) throw new Error('wallet ID is NULL !!')
    const { hardwareSN: HardwareSN, hardwareModel: HardwareModel, bleConnectToken: BleConnectToken } = info
    const { softwareFlavor: SoftwareFlavor, softwareVersionCode: SoftwareVersionCode } = info
    const software = { SoftwareFlavor, SoftwareVersionCode, SoftwareVersionName: info.softwareVersionName }
    const record: Source = { Name, UID, QRCodeVersion, HardwareSN, HardwareModel, BleConnectToken, ...software }
    const wallet = known ?? new CSWallet(record as Source<ColdRecord>)
    if (known) known.updateWalletInfo(record)
    await wallet.importCoinToColdStorageWallet(tokenList)
    if (!(await wallet.saveWhole())) throw new Error('The wallet could not be saved')
    return wallet
  }
}
