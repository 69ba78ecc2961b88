import { AppFileSys } from './files'
import { AppConfig, StoreMgr } from './globals'
import { fetchForeign, HttpRequestBase } from './httpRequest'
import { Tools } from './tools'

/** The source enciphers its advertisements under a pass word and signs them between affixes of the build. */
interface Seal {
  readonly password: string
  readonly prefix: string
  readonly suffix: string
}
interface SourceReply {
  /** "clean" takes the current advertisement away. */
  readonly id?: string
  readonly endDate?: number
  readonly ad?: string
  readonly sign?: string
}
interface SplashSource {
  readonly id: string
  readonly type: string
  readonly endDate?: number
  readonly data?: unknown
  readonly img: string
  readonly imgMD5: string
}
interface WheelSource {
  readonly id: string
  readonly endDate?: number
  /** An archive of the pictures. */
  readonly imgZip: string
  readonly zipMD5?: string
}
interface AdData {
  readonly ID?: string | null
  readonly Type?: string
  readonly EndDate?: number
  readonly ADData?: unknown
}

const ROOT = '/adDir'
const SPLASH_DIR = `${ROOT}/splash`

/** Ids come from the source: they must not lead out of the folder. */
const fileName = (id: string) => id.replaceAll(/[/\\]/g, '-')

const signAdStr = (text: string, { prefix, suffix }: Seal) => Tools.toHash(prefix + text + suffix)

/** Null unless the advertisement is the source's own. */
function decodeAdSource<Source extends { id: string }>({ ad, sign }: SourceReply, seal: Seal): Source | null {
  if (!ad || sign !== signAdStr(ad, seal)) return null
  const source = Tools.JSONParse<Source>(Tools.AESDecrypt(ad, Tools.keyOf(seal.password)))
  return source?.id ? source : null
}

class StoredAd {
  readonly ID: string | null
  readonly EndDate: number

  constructor({ ID = null, EndDate = 0 }: AdData) {
    this.ID = ID
    this.EndDate = EndDate
  }
  get isTimeout(): boolean {
    return this.EndDate !== 0 && this.EndDate < Date.now()
  }
}

/** A picture for the start of the app. */
export class Advertisement extends StoredAd {
  readonly Type: string
  /** What the screen that it leads to needs. */
  readonly ADData: unknown
  /** An address that shows the picture, once it is found. */
  ShowImage: string | null = null

  constructor(data: AdData) {
    super(data)
    this.Type = data.Type ?? 'ADType_DeFi'
    this.ADData = data.ADData ?? null
  }
  get path(): string {
    return `${SPLASH_DIR}/ADImage_${fileName(this.ID ?? '')}.png`
  }
  exportAdData(): AdData {
    const { ID, Type, ADData, EndDate } = this
    return { ID, Type, ADData, EndDate }
  }
  async checkAndInitResource(): Promise<void> {
    if (!this.ID) throw new Error('Invalid splash ad')
    if (!(await AppFileSys.exists(this.path))) throw new Error('Lose resource splash ad')
    this.ShowImage = await AppFileSys.url(this.path)
  }
}

/** Pictures that a page shows in turn. */
export class WheelAdvertisement extends StoredAd {
  Images: string[] | null = null

  /** Null unless the advertisement is the source's own and names its pictures. */
  static decodeAdSource(reply: SourceReply) {
    const source = decodeAdSource<WheelSource>(reply, AppConfig.Settings.ads.wheel)
    if (!source?.imgZip) return null
    return { ID: source.id, EndDate: source.endDate, ZipUrl: source.imgZip, ZipMD5: source.zipMD5 }
  }

  private files(folder: string): Promise<string[]> {
    return AppFileSys.list(`${folder}/WheelAd_${fileName(this.ID ?? '')}`)
  }
  async cleanAdResource(folder: string): Promise<void> {
    this.Images = null
    for (const file of await this.files(folder)) await AppFileSys.deleteFile(file)
  }
  async checkAndInitResource(folder: string): Promise<void> {
    if (!this.ID) throw new Error('Invalid WheelAdvertisement instance')
    const pictures = (await this.files(folder)).filter((file) => file.endsWith('.png')).toReversed()
    if (pictures.length === 0) throw new Error('no wheel Ad file.')
    this.Images = await Promise.all(pictures.map((file) => AppFileSys.url(file)))
  }
}

async function stored(key: string): Promise<AdData> {
  return JSON.parse(await StoreMgr.AppAsyncStore.load({ key })) as AdData
}

/** The pictures of one page. No source sends any yet. */
export class WheelADManager {
  WheelAd: WheelAdvertisement | null = null

  constructor(readonly AdTag = 'common') {}

  private get key(): string {
    return `${this.AdTag}WheelADData`
  }

  async syncRemoteWheelAdData(): Promise<never> {
    throw new Error('no wheel AD source')
  }
  async loadWheelAdDataFromStore(): Promise<WheelAdvertisement> {
    const ad = new WheelAdvertisement(await stored(this.key))
    const folder = `${ROOT}/${this.AdTag}Wheel`
    this.WheelAd = null
    if (ad.isTimeout) {
      await ad.cleanAdResource(folder)
      await StoreMgr.AppAsyncStore.remove({ key: this.key })
      throw new Error('wheel AD time out')
    }
    await ad.checkAndInitResource(folder)
    this.WheelAd = ad
    return ad
  }
  async saveWheelAdDataToLocalStore({ ID, EndDate }: WheelAdvertisement): Promise<void> {
    if (ID) await StoreMgr.AppAsyncStore.save({ key: this.key, data: JSON.stringify({ ID, EndDate }) })
  }
}

export class ADManager extends HttpRequestBase {
  private static readonly KEY = 'SplashADData'
  SplashScreenAd: Advertisement | null = null
  private isSyncSplashScreenAdProssRunning = false
  readonly DeFiWheelAdMgr = AppConfig.DeFiWheelAdUrl ? new WheelADManager('defi') : null
  readonly PowerWheelAdMgr = AppConfig.PowerWheelAdUrl ? new WheelADManager('power') : null

  private readonly wheels = [this.DeFiWheelAdMgr, this.PowerWheelAdMgr].filter((wheel) => wheel !== null)

  constructor() {
    super()
    for (const wheel of this.wheels)
      setTimeout(() => wheel.syncRemoteWheelAdData().catch((error: unknown) => console.log('wheel AD: ', error)), 7000)
  }

  /** Never rejects: without pictures a page shows no banner. */
  async loadDeFiWheelAdDataFromStore(): Promise<void> {
    await Promise.allSettled(this.wheels.map((wheel) => wheel.loadWheelAdDataFromStore()))
  }
  async syncRemoteDeFiWheelAdData(): Promise<void> {
    if (!this.DeFiWheelAdMgr) throw new Error('no DeFi wheel AD')
    await this.DeFiWheelAdMgr.syncRemoteWheelAdData()
  }
  async syncRemotePowerWheelAdData(): Promise<void> {
    if (!this.PowerWheelAdMgr) throw new Error('no power wheel AD')
    await this.PowerWheelAdMgr.syncRemoteWheelAdData()
  }

  /** Takes over what the source says. Whatever fails leaves the current advertisement as it is. */
  async syncRemoteSplashAdData(): Promise<void> {
    if (!AppConfig.SplashAdUrl) return
    if (this.isSyncSplashScreenAdProssRunning) return console.log('syncRemoteSplashAdData running. return')
    this.isSyncSplashScreenAdProssRunning = true
    try {
      await this.sync(await this.getRemoteAdData(AppConfig.SplashAdUrl))
    } catch (error) {
      console.log('syncRemoteSplashAdData: ', error)
    } finally {
      this.isSyncSplashScreenAdProssRunning = false
    }
  }

  private async sync(reply: SourceReply): Promise<void> {
    const current = this.SplashScreenAd
    if (reply.id === 'clean') return current ? this.forget(current) : undefined
    if (!reply.endDate || reply.endDate <= Date.now()) throw new Error('Remote AD date time out.')
    if (current?.ID === reply.id) throw new Error('no new splash AD.')
    const source = decodeAdSource<SplashSource>(reply, AppConfig.Settings.ads.splash)
    if (!source?.type) throw new Error('decode remote AD data fail.')

    const ad = new Advertisement({ ID: source.id, Type: source.type, EndDate: source.endDate, ADData: source.data })
    const picture = await (await fetchForeign(source.img)).blob()
    const digest = Tools.MD5(new Uint8Array(await picture.arrayBuffer()))
    if (digest !== source.imgMD5) throw new Error(`download image md5 check fail: ${digest} vs ${source.imgMD5}`)
    await AppFileSys.write(ad.path, picture)
    await ad.checkAndInitResource()
    if (current) await AppFileSys.deleteFile(current.path)
    this.SplashScreenAd = ad
    await StoreMgr.AppAsyncStore.save({ key: ADManager.KEY, data: JSON.stringify(ad.exportAdData()) })
  }

  private getRemoteAdData(url: string): Promise<SourceReply> {
    if (!url) return Promise.reject(new Error('empty ad url!'))
    return new Promise((resolve, reject) =>
      this.pushRequest<SourceReply>({
        model: 'GET',
        url,
        callback: ({ error, data }) => (error ? reject(new Error('Request AD data fail!')) : resolve(data)),
      }),
    )
  }

  private async forget(ad: Advertisement): Promise<void> {
    this.SplashScreenAd = null
    await StoreMgr.AppAsyncStore.remove({ key: ADManager.KEY })
    await AppFileSys.deleteFile(ad.path)
  }

  async loadSplashAdDataFromStore(): Promise<Advertisement> {
    const ad = new Advertisement(await stored(ADManager.KEY))
    if (ad.isTimeout) {
      await this.forget(ad)
      throw new Error('splash AD time out')
    }
    this.SplashScreenAd = null
    await ad.checkAndInitResource()
    this.SplashScreenAd = ad
    return ad
  }
}
