import { AppFileSys } from '@core/files'
import { fetchForeign, limited, UNASKED } from '@core/httpRequest'

const LARGEST = 1_000_000
const ROOM = 20_000_000
const MOST_PIXELS = 4_000_000

/** All that there are, for the many questions of one list. */
let pictures: Promise<ReadonlySet<string>> | null = null
function allPictures(): Promise<ReadonlySet<string>> {
  if (!pictures) setTimeout(() => (pictures = null), 200)
  pictures ??= AppFileSys.list(tokenIcon.iconDownloadDir).then((paths) => new Set(paths))
  return pictures
}

/** Pictures of tokens that servers told of, one file for each chain, symbol and contract. */
export const tokenIcon = {
  iconDownloadDir: '/tokenIcon/',

  /** Symbols and contracts come from servers: they must not lead out of the folder. */
  blockChainIconNameCreater: (chain: string, symbol: string, contractAddress: string, extension = 'png'): string =>
    `${chain}_${symbol}_${contractAddress}.${extension}`.replaceAll(/[/\\]/g, '-'),

  tokenIconFullPath: (fileName: string): string => tokenIcon.iconDownloadDir + fileName,
  isTokenIconExists: async (fileName: string): Promise<boolean> =>
    (await allPictures()).has(tokenIcon.tokenIconFullPath(fileName)),

  async downloadTokenIcon(fromUrl: string, fileName: string): Promise<void> {
    try {
      if (!/^https?:\/\//i.test(fromUrl) || (await tokenIcon.isTokenIconExists(fileName))) return
      await AppFileSys.write(tokenIcon.tokenIconFullPath(fileName), await fetchPicture(fromUrl))
      await AppFileSys.trim(tokenIcon.iconDownloadDir, ROOM)
    } catch (error) {
      console.log('download icon err: ', error)
    }
  },

  /**
   * An address that shows the picture, or null while there is none. No drawing: one of two kilobytes can keep the browser busy
   * for ever, and the wallet's first page would show it at each start.
   */
  async urlOfTokenIcon(fileName: string): Promise<string | null> {
    if (!(await tokenIcon.isTokenIconExists(fileName))) return null
    const path = tokenIcon.tokenIconFullPath(fileName)
    const { type } = await AppFileSys.read(path)
    if (!/^image\/(?!svg)/.test(type)) return null
    const url = await AppFileSys.url(path)
    return (await pixelsOf(url)) > MOST_PIXELS ? null : url
  },
}

/** Without drawing it: a file of a few kilobytes can take more memory for that than the phone has. */
async function pixelsOf(url: string): Promise<number> {
  const image = new Image()
  await new Promise((done) => {
    image.addEventListener('load', done)
    image.addEventListener('error', done)
    image.src = url
  })
  return image.naturalWidth * image.naturalHeight
}

/** To be kept: at the address itself there may be another one tomorrow. */
async function fetchPicture(url: string): Promise<Blob> {
  const response = await fetchForeign(url, { signal: AbortSignal.timeout(UNASKED.longest) })
  const picture = await limited(response, LARGEST).blob()
  if (response.ok && picture.type.startsWith('image/')) return picture
  throw new Error(`status ${response.status}, ${picture.type}`)
}
