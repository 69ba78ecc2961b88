/** How a chain's data server is asked and answers, where the servers differ. */
export interface EvmWire {
  /** Names of fields: an address in questions for amounts, in questions for lists, and a token's contract. */
  readonly address: string
  readonly owner: string
  readonly token: string
  /** The path of the transaction lists, and the tags of the coin's and of a token's. */
  readonly list: readonly [path: string, coin: string, token: string]
  /** Fields that say where a list goes on. */
  readonly cursor: readonly [direction: string, height: string, hash: string]
  readonly detail: readonly [path: string, hash: string]
  readonly send: readonly [path: string, raw: string]
  readonly tokenBalance: string
  readonly tokenSearch: string
  /** The server's price times these are the four recommended ones. */
  readonly gasPrice: readonly [path: string, ...factors: readonly number[]]
  /** Gas prices are asked for by POST, not by GET. */
  readonly postsForGasPrice?: boolean
  readonly gasEstimate?: string
  /** What the messages of a refused search call the chain's tokens. */
  readonly tokenWord: string
  /** What stands between the explorer's address and a hash, or a token's contract. Null: it has no such page. */
  readonly links: readonly [transaction: string, token: string | null]
  /** Standards of the tokens by the `Version` that rows give. */
  readonly standards: readonly string[]
  /** Standards of single and of counted NFTs. */
  readonly nfts: readonly string[]
  /** An address's NFTs are asked for by GET, with the content type of JSON. */
  readonly getsNfts?: boolean
  /** The ids of NFTs and the times of their histories are taken as they come. */
  readonly rawNftRows?: boolean
  /** The server serves networks under every name, not only "Mainnet". */
  readonly anyNetwork?: boolean
  /** In rows: the list of token transfers, the index of each, and the index that a row of a token's history has. */
  readonly transfers: readonly [list: string, index: string, topIndex: string]
  /** In rows: the field that stands for `cumulativeGasUsed`. */
  readonly cumulativeGas?: string
  /** The addresses of rows are taken as they come, without "0x" put before them. */
  readonly keepsAddresses?: boolean
}
