import { AppFileSys } from '@core/files'
import { AppConfig, MetaFileSystem } from '@core/globals'
import { reasonOf, Tools } from '@core/tools'
import { type Source, take } from '../../model'
import type { metaNetwork } from './metaNetwork'

export const isHttpUrlStr = (url: string): boolean => /^https?:\/\//i.test(url)
export const isIpfsUrlStr = (url: string): boolean => /^ipfs:\/\//i.test(url)
export const isArUrlStr = (url: string): boolean => /^ar:\/\//i.test(url)

/** Where the content of an address can be fetched. Null for another scheme, or one without a gateway. */
export function toHttpUrl(url: string | null): string | null {
  if (!url || isHttpUrlStr(url)) return url || null
  const ipfs = AppConfig.NetworkConfig.IpfsServer
  const ar = AppConfig.Settings.nft.arGateway
  if (isIpfsUrlStr(url) && ipfs) return `${ipfs}/ipfs/${url.slice('ipfs://'.length)}`
  return isArUrlStr(url) && ar ? `${ar}/${url.slice('ar://'.length)}` : null
}

const LONGEST_TEXT = 10_000
/** Anybody can send an NFT, and its record keeps the maker's texts: they have a limit. */
export const textOfMaker = (value: unknown): string | undefined =>
  typeof value === 'string' || typeof value === 'number' ? String(value).slice(0, LONGEST_TEXT) : undefined

/** A newer record without one of these keeps what was held. */
const kept = [
  'ImageUrl',
  'ImageData',
  'ImageMD5',
  'AnimationUrl',
  'AnimationMD5',
  'Attributes',
  'ExternalUrl',
  'BackgroundColor',
  'YoutubeUrl',
] as const
type DownloadCallback = Parameters<typeof MetaFileSystem.downloadNftImage>[3]

/** What describes an NFT. Anybody may have written it: screens show it as text, and pictures only as images. */
export class metadataWork {
  Name: string | null = null
  Description: string | null = null
  ImageUrl: string | null = null
  ImageData: string | null = null
  ImageMD5: string | null = null
  AnimationUrl: string | null = null
  AnimationMD5: string | null = null
  /** Mostly a list of {trait_type, value}. */
  Attributes: unknown = null
  ExternalUrl: string | null = null
  /** Six hexadecimal digits. */
  BackgroundColor: string | null = null
  YoutubeUrl: string | null = null

  private NftNetwork?: metaNetwork
  /** The cached file, once a look-up has found it. Newer pictures may have taken its room since. */
  private _imageCachePath: string | null = null
  private isLookingUp = false

  updateTokenMetadata(values: Source): void {
    const { Name = this.Name, Description = this.Description, Image, ImageUrl, Attributes } = values
    const before = this.ImageUrl
    Object.assign(this, { Name, Description })
    const attributes = typeof Attributes === 'string' ? Tools.JSONParse(Attributes) : Attributes // a record has their text
    take(this as metadataWork, { ...values, ImageUrl: Image || ImageUrl, Attributes: attributes }, ...kept)
    if (this.ImageUrl !== before) this._imageCachePath = null
  }
  get MetaData() {
    const fields = ['Name', 'Description', ...kept] as const
    return Object.fromEntries(fields.map((field) => [field, this[field]])) as Pick<this, (typeof fields)[number]>
  }

  async getMetadata(url: string | null, headers: Readonly<Record<string, string>> = {}): Promise<this> {
    if (!url) throw new Error('token url null')
    this.NftNetwork ??= new (await import('./metaNetwork')).metaNetwork()
    try {
      this.updateTokenMetadata(await this.NftNetwork.getTokenMetadataSchema(url, headers))
      return this
    } catch (error) {
      console.log(`get token metadata fail: ${reasonOf(error)}`)
      throw error
    }
  }

  // The picture is cached under its HTTP address, whatever scheme the metadata gives

  /**
   * Each read before the picture is cached searches the cache, and fetches what isn't there: read it once for each
   * rendering, and only for what shows. Anybody may have sent the NFT.
   */
  get AccessibleImageUrl(): { readonly uri: string } | null {
    this._tryLoadShowImage()
    const uri = this.cachedUrl ?? this.HttpImageUrl
    return uri ? { uri } : null
  }
  private get cachedUrl(): string | undefined {
    return this._imageCachePath ? AppFileSys.knownUrl(this._imageCachePath) : undefined
  }
  private _tryLoadShowImage(): void {
    const url = this.HttpImageUrl
    // The first screen, which shows the NFTs of a shared account, may be drawn before the cache is there
    if (!url || !MetaFileSystem || this.cachedUrl || this.isLookingUp) return
    this.isLookingUp = true
    MetaFileSystem.isNftImageCacheExists(url)
      .then(async (path) => {
        await AppFileSys.url(path)
        this._imageCachePath = url === this.HttpImageUrl ? path : null
      })
      .catch(() => this.downloadShowImage())
      .finally(() => (this.isLookingUp = false))
  }
  downloadShowImage(force = false, callback: DownloadCallback = null): void {
    const url = this.HttpImageUrl
    if (url) return MetaFileSystem.downloadNftImage(url, this.ImageMD5, force, callback)
    console.log('ImageUrl is null')
    callback?.({ error: true, message: 'ImageUrl is null' })
  }
  async cleanCacheFile(): Promise<void> {
    const url = this.HttpImageUrl
    if (!url) return
    this._imageCachePath = null
    await MetaFileSystem.isNftImageCacheExists(url)
      .then(AppFileSys.deleteFile)
      .catch((error: unknown) => console.log(`check nft cache error: ${reasonOf(error)}`))
  }

  get HttpImageUrl(): string | null {
    return toHttpUrl(this.ImageUrl)
  }
  get HttpAnimationUrl(): string | null {
    return toHttpUrl(this.AnimationUrl)
  }
  get AccessibleAnimationUrl(): string | null {
    return this.HttpAnimationUrl && this.AnimationUrl
  }
  get AccessibleBackgroundColor(): string {
    return /^[0-9a-f]{6}$/i.test(this.BackgroundColor ?? '') ? `#${this.BackgroundColor}` : 'transparent'
  }
}
