import { _t } from '@core/globals'
import { ask } from '../../model'
import { agreeing } from '../../network/agree'
import { tokenOfBuild } from '../supportedCoins'
import { ERC20 } from './abi'
import { clientsByHost } from './hosts'
import type { NorvikDAduriRC20Token } from './rc20'
import type { EvmDataSource, EvmLine } from './source'
import { NorvikDAduriUtil } from './util'

// Decimals turn a typed amount into a signed one. Those of a token that no table lists only a server can tell

type Token = NorvikDAduriRC20Token<object>

/** Has the contract asked. An explorer offers only what it has listed itself. */
async function decimalsAt(client: EvmDataSource, token: Token): Promise<number> {
  const toContractAddress = token.chainAddressToHexAddress(token.ContractAddress!)
  const question = { toContractAddress, abiList: ERC20, methodName: 'decimals' }
  const answer = await NorvikDAduriUtil.callAbiMethod(client, question, token.AbiLib).then(
    ([Decimal]) => ({ Decimal }),
    async () => {
      const search = client.searchTokenWithContractAddress?.bind(client, token.ContractAddress!)
      return search && (await ask<{ readonly Decimal?: unknown }[]>(search))[0]
    },
  )
  const Decimal = Number(answer?.Decimal ?? -1)
  if (!Number.isInteger(Decimal) || Decimal < 0 || Decimal > 255) throw new TypeError('no decimals')
  return Decimal
}

/** `toldBy` is the host on whose word alone they rest; null where the build knows them or two hosts agree. */
export async function askDecimals(
  token: Token,
  line: EvmLine | null = token.RunInNetwork,
): Promise<{ readonly Decimal: number; readonly toldBy: string | null }> {
  const known = tokenOfBuild(token)
  if (known) return { Decimal: known.Decimal, toldBy: null }
  if (!line) throw new Error('Network === null')
  const agreed = await agreeing([...clientsByHost(line)], ([, client]) => decimalsAt(client, token)).catch(() => {
    throw new Error(_t('sendTxPage.noDecimals'))
  })
  if (!agreed) throw new Error(_t('sendTxPage.decimalsDiffer').replace('{}', () => token.Symbol))
  return { Decimal: agreed.answer, toldBy: agreed.server?.[0] ?? null }
}
