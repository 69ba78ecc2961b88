import { randomUUID } from 'node:crypto'
import { codeRow, escape, page } from './page.ts'
import type { Server } from './servers.ts'

export const PAYEE = '0x4e5b2e1dc63f6b91cb6cd759936495434c7e972f'

/** The parts of a request to sign these bytes, as an external wallet shows them. */
export async function signRequestParts(
  from: string,
  signData: string,
  { dataType = 4, chainId = 1, id = randomUUID() as string, partSize = 400, index = 0 } = {},
): Promise<string[]> {
  const { EthSignRequest } = await import('@keystonehq/bc-ur-registry-eth')
  const [bytes, path] = [Buffer.from(signData.slice(2), 'hex'), `M/44'/60'/0'/0/${index}`]
  const request = EthSignRequest.constructETHRequest(bytes, dataType, path, '00000000', id, chainId, from)
  return request.toUREncoder(partSize).encodeWhole()
}

const form = (address: string) => `<form><label>The address that is to sign
<input name="address" size="42" pattern="0x[0-9a-fA-F]{40}" required value="${escape(address)}"></label>
<button>Show a request</button></form>`

/** An external wallet that asks for the signature of a payment of 0.25 ETH. It sends nothing. */
export const urWallet: Server = async (path, { address = '' }, { host = '' }) => {
  if (path.length > 1) return undefined
  // Under the wallet's own host a page may have no form
  if (!address && /^localhost\b/.test(host)) return Response.redirect(`http://outside.${host}/ur`)
  if (!/^0x[\da-f]{40}$/i.test(address)) return page('An external wallet', form(address))
  const { parseEther, parseGwei, serializeTransaction } = await import('viem')
  const fees = { gas: 21_000n, maxFeePerGas: parseGwei('30'), maxPriorityFeePerGas: parseGwei('1') }
  const unsigned = serializeTransaction({ chainId: 1, nonce: 0, to: PAYEE, value: parseEther('0.25'), ...fees })
  const [code] = await signRequestParts(address, unsigned)
  const row = codeRow('Pay 0.25 ETH', code!.toUpperCase(), 'Scan it with the camera.')
  return page('An external wallet', `${form(address)}<br><ul>${row}</ul>`)
}
