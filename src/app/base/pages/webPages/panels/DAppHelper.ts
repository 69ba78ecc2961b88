import { AppConfig } from '@core/globals'
import { Tools } from '@core/tools'
import { headTail } from '../../../ui/figures'

const FOMO3D = { address: '0xA62142888ABa8370742bE823c1782D17A0389Da1', name: 'Fomo3D' }

export const DAppHelper = {
  /** The name of a known contract, else the address in short. */
  DAppNameOfContractAddress(address: string): string {
    const known = [FOMO3D, AppConfig.Settings.knownContract].find((one) => Tools.isSameAddress(one.address, address))
    return known?.name ?? headTail(address, 8, 6)
  },
}
