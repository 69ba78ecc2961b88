import { HttpRequestBase } from '@core/httpRequest'
import { LIMIT } from '@core/spans'
import { ask, type Source } from '../../model'
import { isArUrlStr, isHttpUrlStr, isIpfsUrlStr, textOfMaker as text, toHttpUrl } from './metadata'

const LONGEST_ATTRIBUTES = 100_000

const isAttributes = (value: unknown): boolean =>
  typeof value === 'object' && value !== null && JSON.stringify(value).length <= LONGEST_ATTRIBUTES

/** The metadata JSON of ERC-721 and ERC-1155 in the names of the models. What has another form is left out. */
function decode(json: unknown): Source {
  if (json === null) throw new Error('The metadata is empty')
  const body: Source = Object(json)
  return {
    Name: text(body.name) || 'NFT',
    Description: text(body.description) ?? '',
    ImageUrl: text(body.image),
    Attributes: [body.attributes, body.traits].find(isAttributes),
    ExternalUrl: text(body.external_link) || text(body.external_url),
    AnimationUrl: text(body.animation_url) || text(Object(body.media).uri),
    ImageMD5: text(body.image_md5),
    AnimationMD5: text(body.animation_md5),
    BackgroundColor: text(body.background_color),
  }
}

/** Fetches the metadata of one NFT, one request after the other. */
export class metaNetwork extends HttpRequestBase {
  protected override readonly largest = 5_000_000
  /** An NFT can be added, and sent, without what describes it: the page waits for half a minute in all. */
  protected override readonly longest = LIMIT.usual

  /** Gateways get none of the extra headers. */
  async getTokenMetadataSchema(url: string, extra: Readonly<Record<string, string>> = {}): Promise<Source> {
    if (![isHttpUrlStr, isIpfsUrlStr, isArUrlStr].some((isScheme) => isScheme(url)))
      throw new Error(`no available network for nft url ${url}`)
    const address = toHttpUrl(url)
    if (!address) throw new Error('invalid token url')
    const headers = isHttpUrlStr(url) ? extra : {}
    return decode(await ask((callback) => this.pushRequest({ model: 'GET', url: address, headers, callback })))
  }
}
