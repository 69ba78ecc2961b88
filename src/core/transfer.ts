import { AppFileSys } from './files'
import { fetchForeign, limited, UNASKED } from './httpRequest'
import { isRecent, reasonOf, Tools } from './tools'

export interface DownloadTask {
  readonly fromUrl: string
  readonly headers?: Readonly<Record<string, string>>
  /** Download again although the file is there. */
  readonly force?: boolean
  readonly onDownloadDone: (path: string) => void
  readonly onDownloadFail: (reason: string) => void
}

export interface UploadTask {
  readonly toUrl: string
  readonly headers?: Readonly<Record<string, string>>
  readonly files: readonly { readonly filename: string; readonly filePath: string }[]
  readonly data?: readonly { readonly name: string; readonly data: string }[]
  /** Tells a task from another. */
  readonly filePath: string
  readonly uploadProgress?: (sent: number, total: number) => void
  readonly onUploadDone: (reply: unknown) => void
  readonly onUploadFail: (reason: unknown) => void
}

const suffixes: Readonly<Record<string, string>> = {
  'image/png': 'png',
  'image/jpeg': 'jpg',
  'image/gif': 'gif',
  'image/webp': 'webp',
  'image/avif': 'avif',
  'image/svg+xml': 'svg',
  'video/mp4': 'mp4',
  'video/webm': 'webm',
  'audio/mpeg': 'mp3',
  'application/json': 'json',
  'application/pdf': 'pdf',
  'application/zip': 'zip',
  'text/plain': 'txt',
  'text/html': 'html',
}
const PROGRESS_INTERVAL = 250

/** What follows the last "." of the last part of an address; empty when there is none. */
function suffixOf(path: string): string {
  const start = path.lastIndexOf('/')
  const dot = path.lastIndexOf('.')
  return start > 0 && dot > start + 1 ? path.slice(dot + 1) : ''
}

/** Waiting tasks, one under way at a time. A task that is waiting already isn't queued twice. */
abstract class TransferQueue<T> {
  private readonly waiting: T[] = []
  private running = false

  protected abstract isSame(a: T, b: T): boolean
  protected abstract run(task: T): Promise<void>

  pushRequest(task: T): void {
    if (this.waiting.some((other) => this.isSame(other, task))) return
    this.waiting.push(task)
    void this.start()
  }

  private async start(): Promise<void> {
    if (this.running) return
    this.running = true
    for (let task = this.waiting.shift(); task; task = this.waiting.shift())
      await this.run(task).catch((error: unknown) => console.error('transfer error: ', error))
    this.running = false
  }
}

/** Fetches pictures into a cache, under names made from their addresses. */
export class HttpDownloader extends TransferQueue<DownloadTask> {
  readonly downloadCacheDir = '/dl_cache/'

  initCacheDir(): Promise<void> {
    return AppFileSys.initDir(this.downloadCacheDir)
  }

  protected isSame(a: DownloadTask, b: DownloadTask): boolean {
    return a.fromUrl === b.fromUrl
  }

  protected async run({ fromUrl, headers, force, onDownloadDone, onDownloadFail }: DownloadTask): Promise<void> {
    let path: string
    try {
      path = this.downloadCacheDir + cacheName(fromUrl)
      if (force || !(await AppFileSys.exists(path))) {
        const signal = AbortSignal.timeout(UNASKED.longest)
        path = await download(fromUrl, path, { headers, signal, largest: UNASKED.largest })
        await AppFileSys.trim(this.downloadCacheDir, UNASKED.room)
      }
    } catch (error) {
      console.log(`download error: ${reasonOf(error)}`)
      return onDownloadFail(reasonOf(error))
    }
    onDownloadDone(path)
  }
}

function cacheName(url: string): string {
  if (!url) return 'download'
  // A slash in the query would make a folder of the name
  const suffix = suffixOf(url).replaceAll('/', '-')
  return Tools.toHash(url) + (suffix && `.${suffix}`)
}

export interface DownloadOptions extends Pick<RequestInit, 'headers' | 'signal' | 'cache'> {
  /** In bytes. */
  readonly largest?: number
  /** The server has begun to answer. */
  onBegin?(): void
  /** Only where the server announces the length. */
  onProgress?(written: number, announced: number): void
}

/** The file is written only when it has come whole: a part of it would later pass for the cached one. */
export async function download(url: string, path: string, options: DownloadOptions): Promise<string> {
  const { onBegin, onProgress, largest = Infinity, ...request } = options
  const response = await fetchForeign(url, request)
  if (response.status !== 200) throw new Error(`Status code: ${response.status}`)
  onBegin?.()
  const announced = Number(response.headers.get('Content-Length'))
  const onGrow = announced ? (written: number) => onProgress?.(written, announced) : undefined
  const content = await limited(response, largest, onGrow).blob()
  if (content.size < announced)
    throw new Error(`Error! Downloaded image size is less than size on server (${content.size} vs ${announced})`)
  const type = response.headers.get('Content-Type')?.split(';')[0]?.trim() ?? ''
  const suffix = suffixOf(path) ? undefined : suffixes[type]
  const target = suffix ? `${path}.${suffix}` : path
  await AppFileSys.write(target, content)
  return target
}

/** Posts files and fields as one form. */
export class HttpUploader extends TransferQueue<UploadTask> {
  protected isSame(a: UploadTask, b: UploadTask): boolean {
    return a.filePath === b.filePath && a.toUrl === b.toUrl
  }

  protected async run(task: UploadTask): Promise<void> {
    let reply: { status: number; data: unknown }
    try {
      reply = await upload(task)
    } catch (error) {
      console.log(`upload ${task.filePath} fail: ${reasonOf(error)}`)
      return task.onUploadFail(reasonOf(error))
    }
    if (reply.status === 200) task.onUploadDone(reply.data)
    else task.onUploadFail(reply.data)
  }
}

/** Only this older kind of request tells how much has been sent. */
async function upload({ toUrl, headers = {}, files, data = [], uploadProgress }: UploadTask) {
  const form = new FormData()
  for (const { filename, filePath } of files) form.append('file', await AppFileSys.read(filePath), filename)
  for (const field of data) form.append(field.name, field.data)
  return new Promise<{ status: number; data: unknown }>((resolve, reject) => {
    const request = new XMLHttpRequest()
    request.open('POST', toUrl)
    for (const [name, value] of Object.entries(headers)) request.setRequestHeader(name, value)
    let reportedAt = 0
    request.upload.addEventListener('progress', ({ loaded, total }) => {
      if (isRecent(reportedAt, PROGRESS_INTERVAL)) return
      reportedAt = Date.now()
      uploadProgress?.(loaded, total)
    })
    request.addEventListener('error', () => reject(new Error('Network request failed')))
    request.addEventListener('load', () => {
      try {
        resolve({ status: request.status, data: JSON.parse(request.responseText) })
      } catch (error) {
        reject(error as Error)
      }
    })
    request.send(form)
  })
}
