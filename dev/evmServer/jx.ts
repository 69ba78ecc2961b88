import { BaseError, fromRlp, keccak256, pad, recoverAddress, toHex, toRlp, type Address, type Hex } from 'viem'
import { failure, found } from '../replies.ts'
import type { Server } from '../servers.ts'
import { evmServer, type Options } from './index.ts'

// A JX address is "0x4a5843" and 20 bytes, also as a recipient and in the words of a call. The node knows only the 20

const forNode = (text: string): string =>
  text.replaceAll(/0x4a5843([\da-f]{40})\b/gi, '0x$1').replaceAll(/0{18}4a5843(?=[\da-f]{40})/gi, '0'.repeat(24))
const hasShortAddress = (text: string): boolean => /"0x[\da-f]{40}"/i.test(text)
const forApp = (json: string): string => json.replaceAll(/"0x([\da-f]{40})"/gi, '"0x4a5843$1"')

const number = (bytes: Hex): bigint => (bytes === '0x' ? 0n : BigInt(bytes))

/** The data server of the JX chain. No node takes its transactions, so it checks them and has the node repeat them. */
export function jxServer(options: Options): ReturnType<typeof evmServer> {
  const evm = evmServer(options)
  /** The hash of the bytes that came → the hash under which the node ran them. */
  const nodeHashes = new Map<string, string>()

  async function send(raw: Hex): Promise<unknown> {
    const items = fromRlp(raw) as [Hex, Hex, Hex, Hex, Hex, Hex, Hex, Hex, Hex]
    const [nonce, gasPrice, gas, to, value, data, v, r, s] = items
    const chainId = options.wire!.chainId
    const yParity = Number(number(v)) - 35 - 2 * chainId
    if (yParity !== 0 && yParity !== 1) return failure('invalid chain id for signer')
    if (!/^0x4a5843[\da-f]{40}$/.test(to)) return failure('invalid recipient')

    const signed = keccak256(toRlp([...items.slice(0, 6), toHex(chainId), '0x', '0x']))
    const account = await recoverAddress({ hash: signed, signature: { r: pad(r), s: pad(s), yParity } })
    const client = await evm.client()
    await client.impersonateAccount({ address: account })
    const ran = await client.sendTransaction({
      account,
      chain: null,
      to: forNode(to) as Address,
      data: forNode(data) as Hex,
      nonce: Number(number(nonce)),
      gasPrice: number(gasPrice),
      gas: number(gas),
      value: number(value),
    })
    nodeHashes.set(keccak256(raw), ran)
    return found(keccak256(raw))
  }

  const handle: Server = async (path, fields, headers) => {
    if (path === '/sendRawTransactione' && headers.token)
      return send(fields.hex as Hex).catch((error: Error) =>
        failure((error instanceof BaseError && error.details) || error.message),
      )
    let asked = JSON.stringify(fields)
    if (hasShortAddress(asked)) return failure('invalid address')
    for (const [own, ofNode] of nodeHashes) asked = asked.replaceAll(own, ofNode)
    const answer = await evm.handle(path, JSON.parse(forNode(asked)), headers)
    if (answer === undefined || answer instanceof Response) return answer
    let reply = forApp(JSON.stringify(answer))
    for (const [own, ofNode] of nodeHashes) reply = reply.replaceAll(ofNode, own)
    return JSON.parse(reply)
  }

  return { ...evm, handle, pay: (to, ...rest) => evm.pay(forNode(to), ...rest) }
}
