import { _t, AppConfig, BlockchainDef } from '@core/globals'
import { isSameToken, tokenKind } from '@nk/blockchain/chain/supportedCoins'
import { isNamed } from '@nk/blockchain/coin/blockchainCoinTools'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'

export interface Link {
  readonly label: string
  readonly text: string
  readonly url?: string | null
}

/** The site of a coin's makers. A token's record doesn't keep it, the build's table does. */
export function officeLink(coin: BlockChainCoin & { readonly OfficeUrl?: string | null }): Link | null {
  const { websites } = AppConfig.Settings
  const listed = Object.values(tokenKind(coin.Contract)?.infos ?? {}).find((info) => isSameToken(info, coin))
  const ofCoin = (name: 'BTC' | 'MATIC' | 'ETH', site: string) => coin.isGasToken && isNamed(coin, name) && site
  const url =
    ofCoin('BTC', websites.Bitcoin) ||
    ofCoin('MATIC', websites.PolygonMATIC) ||
    coin.OfficeUrl ||
    listed?.OfficeUrl ||
    ofCoin('ETH', websites.Ethereum)
  return url ? { label: _t('coinInformationPage.officeAddress'), text: url, url } : null
}

const at = (host: string, path: string, id: string | number) => host && `${host}/${path}/${encodeURIComponent(id)}`

/** What tells a token from the others of its chain, and its page in an explorer. */
export function contractLink(coin: BlockChainCoin): Link | null {
  const { Contract, PropertyID, InscriptionId, ContractAddress } = coin
  const { OMNI, BTC20 } = BlockchainDef.COIN_CONTRACT_VERSION
  const { explorers, websites } = AppConfig.Settings
  if (Contract === OMNI && PropertyID)
    return { label: 'PropertyID', text: `#${PropertyID}`, url: at(explorers.OMNI, 'asset', PropertyID) }
  if (Contract === BTC20 && InscriptionId)
    return {
      label: 'InscriptionId: ',
      text: InscriptionId,
      url: at(websites.inscriptions, 'inscription', InscriptionId),
    }
  if (!Contract || !ContractAddress) return null
  const url = coin.RunInNetwork?.Network?.urlToBrowserToken?.(ContractAddress)
  return { label: _t('coinInformationPage.contractAddress'), text: coin.toHumanAddress(ContractAddress), url }
}
