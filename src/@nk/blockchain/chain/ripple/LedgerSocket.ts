import { _t } from '@core/globals'
import { LIMIT, MINUTE } from '@core/spans'
import { Tools } from '@core/tools'
import { RefusedError, UncertainError } from '../../model'

/** The server has understood a command and says no. `code` is its short name, such as "actNotFound". */
export class LedgerError extends RefusedError {
  constructor(
    readonly code: string,
    message = code,
  ) {
    super(message)
  }
}

interface Response {
  readonly id?: number
  readonly result?: unknown
  readonly error?: string
  readonly error_message?: string
}

/** Public servers drop quiet connections anyway, and a line that was replaced must not keep one. */
const IDLE = MINUTE

/** One connection. Once it has ended it is never used again. */
class Connection {
  hasEnded = false
  private readonly socket: WebSocket
  private readonly opened: Promise<void>
  /** By id of the command. Null tells that no answer will come. */
  private readonly waiting = new Map<number, (response: Response | null) => void>()
  private count = 0
  private idle?: ReturnType<typeof setTimeout>
  private giveUp = () => {}

  constructor(url: string) {
    this.socket = new WebSocket(url)
    this.opened = new Promise((resolve, reject) => {
      this.socket.addEventListener('open', () => resolve())
      // Nothing has gone out, so this failure is a clear one
      this.giveUp = () => reject(new RefusedError(_t('common.noAnswer')))
    })
    this.socket.addEventListener('close', () => this.end())
    this.socket.addEventListener('error', () => this.end())
    this.socket.addEventListener('message', ({ data }) => {
      const response = Tools.JSONParse<Response>(String(data))
      if (response?.id !== undefined) this.waiting.get(response.id)?.(response)
    })
  }

  async ask(command: object): Promise<Response | null> {
    const id = ++this.count
    clearTimeout(this.idle)
    this.idle = setTimeout(() => this.end(), IDLE)
    // After such a silence the connection is dead, whatever it says
    const limit = setTimeout(() => this.end(), LIMIT.patient)
    try {
      await this.opened
      if (this.hasEnded) return null
      return await new Promise((resolve) => {
        this.waiting.set(id, resolve)
        this.socket.send(JSON.stringify({ id, ...command }))
      })
    } finally {
      clearTimeout(limit)
      this.waiting.delete(id)
    }
  }

  private end(): void {
    if (this.hasEnded) return
    this.hasEnded = true
    clearTimeout(this.idle)
    this.giveUp()
    for (const settle of this.waiting.values()) settle(null)
    this.socket.close()
  }
}

/** Commands to a ledger server. It connects at the first one, and again after a connection has ended. */
export class LedgerSocket {
  private connection: Connection | null = null

  constructor(private readonly url: string) {}

  /** A command that went out and got no answer rejects with an `UncertainError`. */
  async request<Result>(command: string, fields: object = {}): Promise<Result> {
    if (!this.connection || this.connection.hasEnded) this.connection = new Connection(this.url)
    const response = await this.connection.ask({ command, ...fields })
    if (!response) throw new UncertainError(_t('common.noAnswer'))
    if (response.error) throw new LedgerError(response.error, response.error_message)
    return response.result as Result
  }
}
