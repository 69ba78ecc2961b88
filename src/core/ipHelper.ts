import { AppConfig } from './globals'
import { HttpRequestBase } from './httpRequest'
import type { IpInfo } from './settings'

interface Location {
  readonly ip: string
  readonly country_name: string
  readonly country_code?: string
  readonly city: string
  readonly message?: string
}

/** Where the device is, going by its address on the Internet. */
class ipHelper extends HttpRequestBase {
  getIpInfo(): Promise<IpInfo> {
    return new Promise((resolve, reject) =>
      this.pushRequest<Location>({
        model: 'GET',
        url: `${AppConfig.NetworkConfig.GeoIp ?? ''}/geoip/location`,
        callback({ error, msg, data }) {
          if (error) return reject(new Error(msg))
          const { ip: IP, country_name: Country, city: City, country_code, message } = data
          if (!country_code) return reject(new Error(message || 'no country_code'))
          resolve({ IP, Country, City, ID: { Country: country_code } })
        },
      }),
    )
  }
}

export const getIpInfo = () => new ipHelper().getIpInfo()
