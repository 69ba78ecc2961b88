// The Ethereum provider (EIP-1193) inside a DApp. It is built as a file of its own, and holds nothing that the page may not know

interface Call {
  readonly id?: unknown
  readonly method: string
  readonly params?: readonly unknown[]
}
type RpcCallback = (error: unknown, response?: object) => void
interface RpcReply {
  readonly result?: unknown
  readonly error?: { readonly code: number; readonly message: string; readonly data?: unknown }
}

const CODE = { cancelled: 4001, unauthorized: 4100, unsupported: 4200, otherChain: 4901, rejected: -32003 }
/** These need a key or the wallet's consent: no node can answer them. */
const OF_WALLET = /^(wallet_|personal_|eth_sign|eth_decrypt|eth_getEncryptionPublicKey|eth_subscribe)/

const failure = (code: number, message: string, data?: unknown) => Object.assign(new Error(message), { code, data })

export class Trust {
  address: string
  readonly chainId: string
  private readonly rpcUrl: string
  private readonly open = new Map<unknown, { resolve(result: unknown): void; reject(error: Error): void }>()
  /** A late answer to the page before must not fit a request of this one. */
  private lastId = crypto.getRandomValues(new Uint32Array(1))[0]!

  constructor({ address, chainId, rpcUrl }: Record<'address' | 'chainId' | 'rpcUrl', string>) {
    this.address = address
    this.chainId = `0x${Number(chainId).toString(16)}`
    this.rpcUrl = rpcUrl
  }

  // The way to the wallet and back

  /** The code that makes a provider replaces it. */
  postMessage(_handler: string, id: number, _data: unknown): void {
    this.sendError(id, 'No wallet')
  }
  sendResponse(id: unknown, result: unknown): void {
    this.open.get(id)?.resolve(result)
    this.open.delete(id)
  }
  /** Never the code of an internal error: libraries repeat such a request by themselves. */
  sendError(id: unknown, message: string): void {
    this.open.get(id)?.reject(failure(message === 'User cancel' ? CODE.cancelled : CODE.rejected, message))
    this.open.delete(id)
  }
  private askWallet<T>(handler: string, data: unknown): Promise<T> {
    const id = ++this.lastId
    return new Promise<T>((resolve, reject) => {
      this.open.set(id, { resolve, reject })
      this.postMessage(handler, id, data)
    })
  }

  // What DApps call

  /** Some take it off the provider. */
  readonly request = async ({ method, params = [] }: Call): Promise<unknown> => {
    const first: Record<string, unknown> = Object(params[0])
    switch (method) {
      case 'eth_accounts':
      case 'eth_requestAccounts':
        return this.enable()
      case 'eth_coinbase':
        return (await this.enable())[0] ?? null
      case 'eth_chainId':
        return this.chainId
      case 'net_version':
        return this.networkVersion
      case 'eth_sendTransaction':
        return this.sendTransaction(first)
    }
    if (method === 'wallet_switchEthereumChain' && this.isOwnChain(first.chainId)) return null
    if (OF_WALLET.test(method)) throw failure(CODE.unsupported, `The wallet does not offer ${method}`)
    return this.askNode(method, params)
  }

  async enable(): Promise<string[]> {
    const accounts = await this.askWallet<string[]>('requestAccounts', {})
    this.address = accounts[0] ?? ''
    return accounts
  }

  private isOwnChain(chainId: unknown): boolean {
    return Number(chainId) === Number(this.chainId)
  }
  private sendTransaction(transaction: Record<string, unknown>): Promise<string> {
    const { from, chainId } = transaction
    if (from && this.address && String(from).toLowerCase() !== this.address.toLowerCase())
      throw failure(CODE.unauthorized, 'The wallet does not have this account')
    if (chainId && !this.isOwnChain(chainId)) throw failure(CODE.otherChain, 'The wallet is not on this chain')
    return this.askWallet('signTransaction', transaction)
  }

  private async askNode(method: string, params: unknown): Promise<unknown> {
    const body = JSON.stringify({ jsonrpc: '2.0', id: ++this.lastId, method, params })
    const response = await fetch(this.rpcUrl, { method: 'POST', headers: { 'Content-Type': 'application/json' }, body })
    const { result, error }: RpcReply = await response.json()
    if (error) throw failure(error.code, error.message, error.data)
    return result
  }

  /** Neither the account nor the chain changes while the page is open. */
  on(): this {
    return this
  }
  removeListener(): this {
    return this
  }
  isConnected(): boolean {
    return true
  }

  // The ways of older DApps

  get selectedAddress(): string | null {
    return this.address || null
  }
  get networkVersion(): string {
    return String(Number(this.chainId))
  }
  sendAsync(calls: Call | Call[], callback: RpcCallback): void {
    const answer = async (call: Call) => ({ id: call.id, jsonrpc: '2.0', result: await this.request(call) })
    const answered = Array.isArray(calls) ? Promise.all(calls.map(answer)) : answer(calls)
    answered.then((response) => callback(null, response), callback)
  }
  send(call: string | Call, second?: RpcCallback | readonly unknown[]): Promise<unknown> | void {
    if (typeof call === 'string') return this.request({ method: call, params: Array.isArray(second) ? second : [] })
    return typeof second === 'function' ? this.sendAsync(call, second) : this.request(call)
  }
}

/** Older DApps look for the provider here, and bring their own library. */
export class Web3 {
  readonly eth = { defaultAccount: '' }
  constructor(readonly currentProvider: Trust) {}
}

Object.assign(globalThis, { Trust, Web3 })
