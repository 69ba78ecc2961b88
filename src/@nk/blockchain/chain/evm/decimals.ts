import { _t } from '@core/globals'
import { pause } from '@core/tools'
import { ask } from '../../model'
import type { NetworkConfig } from '../../network/ChainNetworkDescriptor'
import { tokenOfBuild } from '../supportedCoins'
import { ERC20 } from './abi'
import type { EvmNetwork } from './network'
import type { NorvikDAduriRC20Token } from './rc20'
import type { EvmDataSource, EvmLine } from './source'
import { NorvikDAduriUtil } from './util'

// Decimals turn a typed amount into a signed one. Those of a token that no table lists only a server can tell

/** Milliseconds that further hosts have once one has answered. */
const PATIENCE = 4000

type Token = NorvikDAduriRC20Token<object>
interface Told {
  readonly host: string
  readonly Decimal: number
}

/** Each host that serves the network, with a client that asks nobody else. */
function clientsByHost(line: EvmLine): Map<string, EvmDataSource> {
  const Line = line.constructor as typeof EvmNetwork
  const explorer: NetworkConfig = { network: line.NetworkName, type: Line.DATA_TYPE.BrowserAPI ?? '' }
  const hosts = new Map<string, EvmDataSource>()
  const lines = [line.config, ...Line.networkConfigList(), explorer]
    .filter(({ network }) => network === line.NetworkName)
    // Under the name of a known network a node's line would ask the network's server
    .map((config) => new Line(config.rpcUrl ? { ...config, network: 'Custom', apiUrl: undefined } : config))
  for (const { Network, RpcUrl, ApiUrl } of lines.flatMap(({ eachServer }) => eachServer)) {
    const client = Network as EvmDataSource | null
    const url = String(RpcUrl ?? [ApiUrl].flat()[0] ?? (client && Reflect.get(client, 'API_URL')))
    const host = URL.canParse(url) && new URL(url).host
    if (client && host && !hosts.has(host)) hosts.set(host, client)
  }
  return hosts
}

/** Has the contract asked. An explorer offers only what it has listed itself. */
async function decimalsAt(client: EvmDataSource, token: Token): Promise<number> {
  const toContractAddress = token.chainAddressToHexAddress(token.ContractAddress!)
  const question = { toContractAddress, abiList: ERC20, methodName: 'decimals' }
  const told = await NorvikDAduriUtil.callAbiMethod(client, question, token.AbiLib).then(
    ([Decimal]) => ({ Decimal }),
    async () => {
      const search = client.searchTokenWithContractAddress?.bind(client, token.ContractAddress!)
      return search && (await ask<{ readonly Decimal?: unknown }[]>(search))[0]
    },
  )
  const Decimal = Number(told?.Decimal ?? -1)
  if (!Number.isInteger(Decimal) || Decimal < 0 || Decimal > 255) throw new TypeError('no decimals')
  return Decimal
}

/** All answers that have come by some seconds after the first one. */
async function hear(questions: readonly Promise<Told>[]): Promise<Told[]> {
  const answers: Told[] = []
  const all = questions.map(async (question) => answers.push(await question))
  await Promise.any(all).catch(() => {})
  await Promise.race([Promise.allSettled(all), pause(PATIENCE)])
  return answers
}

/** `toldBy` is the host on whose word alone they rest; null where the build knows them or two hosts agree. */
export async function askDecimals(
  token: Token,
  line: EvmLine | null = token.RunInNetwork,
): Promise<{ readonly Decimal: number; readonly toldBy: string | null }> {
  const known = tokenOfBuild(token)
  if (known) return { Decimal: known.Decimal, toldBy: null }
  if (!line) throw new Error('Network === null')
  const questions = Array.from(clientsByHost(line), async ([host, client]) => {
    return { host, Decimal: await decimalsAt(client, token) }
  })
  const answers = await hear(questions)
  const [told, another] = answers
  if (!told) throw new Error(_t('sendTxPage.noDecimals'))
  if (!another) return { Decimal: told.Decimal, toldBy: told.host }
  const agreed = answers.find(({ Decimal }, n) => answers.some((other, m) => m !== n && other.Decimal === Decimal))
  if (!agreed) throw new Error(_t('sendTxPage.decimalsDiffer').replace('{}', () => token.Symbol))
  return { Decimal: agreed.Decimal, toldBy: null }
}
