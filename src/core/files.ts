import { platform } from '@platform'
import { Tools } from './tools'

/** Null for a name directly under the root, too. */
function split(path: string): { folder: string; name: string } | null {
  const end = path.lastIndexOf('/') + 1
  return end > 1 ? { folder: path.slice(0, end), name: path.slice(end) } : null
}

const urls = new Map<string, string>()

function forgetUrl(path: string): void {
  const url = urls.get(path)
  if (url) URL.revokeObjectURL(url)
  urls.delete(path)
}

/** The app's own files: caches and pictures. Paths are texts with "/". */
export const AppFileSys = {
  /** Nothing to make: a folder is there with its first file. */
  async initDir(_path: string): Promise<void> {},

  async exists(path: string): Promise<boolean> {
    return (await platform.fileStore.list(path)).includes(path)
  },

  /** The first file of the path's folder whose name contains the given one. */
  async existsWithoutSuffix(path: string): Promise<string> {
    const parts = split(path)
    if (!parts?.name) throw new Error('empty dir to check')
    const files = await AppFileSys.list(parts.folder)
    const found = files.find((file) => file.slice(parts.folder.length).includes(parts.name))
    if (!found) throw new Error('no cache file')
    return found
  },

  /** The files directly in a folder. */
  async list(folder: string): Promise<string[]> {
    const start = folder.endsWith('/') ? folder : folder + '/'
    return (await platform.fileStore.list(start)).filter((path) => !path.slice(start.length).includes('/'))
  },

  async moveFile(source: string, target: string, overwrite = true): Promise<string> {
    const content = await platform.fileStore.read(source)
    if (!content) throw new Error('src file not exist')
    if (source === target || (!overwrite && (await AppFileSys.exists(target)))) return target
    await AppFileSys.write(target, content)
    await AppFileSys.deleteFile(source)
    return target
  },

  async deleteFile(path: string): Promise<void> {
    forgetUrl(path)
    await platform.fileStore.remove(path)
  },
  /** Removes a folder's oldest files until the rest takes no more than the given bytes. */
  async trim(folder: string, bytes: number): Promise<void> {
    for (const path of await platform.fileStore.trim(folder, bytes)) forgetUrl(path)
  },
  removeFile: (path: string): Promise<void> => AppFileSys.deleteFile(path),

  fileNameFromPath: (path: string): string | null => split(path)?.name ?? null,
  dirPathFromPath: (path: string): string | null => split(path)?.folder ?? null,

  async fileMD5(path: string): Promise<string> {
    return Tools.MD5(new Uint8Array(await (await AppFileSys.read(path)).arrayBuffer()))
  },

  async read(path: string): Promise<Blob> {
    const content = await platform.fileStore.read(path)
    if (!content) throw new Error(`There is no file ${path}`)
    return content
  },

  async write(path: string, content: Blob): Promise<void> {
    forgetUrl(path)
    await platform.fileStore.write(path, content)
  },

  /** That of an earlier `url`, while it still shows the file. */
  knownUrl: (path: string): string | undefined => urls.get(path),

  /** An address under which a page can show the file, for as long as the file stays. */
  async url(path: string): Promise<string> {
    const content = await AppFileSys.read(path)
    const url = urls.get(path) ?? URL.createObjectURL(content)
    urls.set(path, url)
    return url
  },
}
