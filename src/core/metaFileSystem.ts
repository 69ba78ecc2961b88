import { AppFileSys } from './files'
import { HDownloader } from './globals'
import { UNASKED } from './httpRequest'
import { MINUTE, SECOND } from './spans'
import { isRecent, Tools } from './tools'

interface FileReply {
  readonly error: boolean
  readonly message: string
  /** The path of the file. */
  readonly data?: string
}

/** After this time a download that never ended no longer stands in the way. */
const DUPLICATE_WINDOW = 20 * SECOND
/** Screens ask for a picture each time they are drawn: one that can't be had would be fetched again and again. */
const REST = 10 * MINUTE

/** The pictures of NFTs. */
export class metaFileSystem {
  readonly NftImageDir = '/metaImages/'
  readonly DraftCacheDir = '/draftCache/'
  /** Address → when its download was asked for. */
  private readonly underWay = new Map<string, number>()
  /** Address → when its download failed. */
  private readonly failed = new Map<string, number>()

  async initFileDir(): Promise<void> {
    await Promise.all([this.initNftImageCacheDir(), this.initDraftImageCacheDir()])
  }
  initNftImageCacheDir(): Promise<void> {
    return AppFileSys.initDir(this.NftImageDir)
  }
  initDraftImageCacheDir(): Promise<void> {
    return AppFileSys.initDir(this.DraftCacheDir)
  }

  nftImageCacheNameCreator(url: string): string | null {
    return url ? Tools.toHash(url) : null
  }
  /** Resolves with the file's path; rejects with "no cache file". */
  isNftImageCacheExists(url: string): Promise<string> {
    return AppFileSys.existsWithoutSuffix(this.NftImageDir + (this.nftImageCacheNameCreator(url) ?? ''))
  }

  /** Does nothing, and never calls back, while the same address is being loaded or has just failed. */
  downloadNftImage(
    fromUrl: string,
    md5: string | null = null,
    force = false,
    callback?: ((reply: FileReply) => void) | null,
  ): void {
    if (isRecent(this.underWay.get(fromUrl) ?? 0, DUPLICATE_WINDOW)) return
    if (!force && isRecent(this.failed.get(fromUrl) ?? 0, REST)) return
    this.underWay.set(fromUrl, Date.now())
    const fail = (message: string) => {
      this.failed.set(fromUrl, Date.now())
      console.log(`download from ${fromUrl} error: ${message}`)
      callback?.({ error: true, message })
    }
    HDownloader.pushRequest({
      fromUrl,
      force,
      onDownloadFail: (reason) => {
        this.underWay.delete(fromUrl)
        fail(reason)
      },
      onDownloadDone: (path) => {
        this.underWay.delete(fromUrl)
        this.keep(path, md5).then(
          (data) => callback?.({ error: false, message: 'download success', data }),
          (error: Error) => fail(error.message),
        )
      },
    })
  }

  private async keep(path: string, md5: string | null): Promise<string> {
    if (md5 && !Tools.compareIgnoreCase(await AppFileSys.fileMD5(path), md5)) {
      await AppFileSys.deleteFile(path)
      throw new Error('download file check md5 fail.')
    }
    const kept = await AppFileSys.moveFile(path, this.NftImageDir + Tools.fileNameOfUrl(path))
    await AppFileSys.trim(this.NftImageDir, UNASKED.room)
    return kept
  }
}
