import { type Address, parseAbi, parseEventLogs, type Log, type PublicActions } from 'viem'
import { type Node, place } from '../contracts/place.ts'
import type { Ledger } from './ledger.ts'
import type { Fields } from './wires.ts'

/** The same on every local chain. The server lists no NFT of `unlisted`: it is there to be added by hand. */
export const nftContracts = {
  single: '0x7210000000000000000000000000000000000721',
  counted: '0x1155000000000000000000000000000000001155',
  unlisted: '0xadd0000000000000000000000000000000000add',
} as const satisfies Record<string, Address>
type Collection = keyof typeof nftContracts

const abi = parseAbi([
  'event Transfer(address indexed from, address indexed to, uint256 indexed id)',
  'event TransferSingle(address indexed operator, address indexed from, address indexed to, uint256 id, uint256 value)',
  'function tokenURI(uint256 id) view returns (string)',
  'function uri(uint256 id) view returns (string)',
])

/** Every change of hands of an NFT, oldest first, as rows of a history. */
const movesOf = ({ transactions }: Ledger) =>
  transactions.flatMap(({ hash, time, blockNumber, logs }) =>
    parseEventLogs({ abi, logs: logs as Log[] }).map(({ address, args }, txIndex) => ({
      contract: address.toLowerCase() as Address,
      tokenId: String(args.id),
      type: 'value' in args ? 'erc1155' : 'erc721',
      from: args.from.toLowerCase(),
      to: args.to.toLowerCase(),
      value: 'value' in args ? String(args.value) : '1',
      hash,
      txIndex,
      time: Number(time),
      blockNumber: Number(blockNumber),
    })),
  )

/** What the server has read at a metadata address, where it can. */
async function metaDataAt(url: string) {
  if (!url.startsWith('http:')) return undefined
  const body = (await (await fetch(url)).json()) as Fields
  return { name: body.name, description: body.description, imageUrl: body.image, animationUrl: body.animation_url }
}

const pageAfter = <Row>(rows: Row[], isLast: (row: Row) => boolean, size = '20') =>
  rows.slice(rows.findLastIndex(isLast) + 1).slice(0, Number(size))

/** What an EVM chain's data server knows of NFTs. */
export function nftIndex(started: () => Promise<{ client: Node & PublicActions; ledger: Ledger }>) {
  const welcomes = new Map<string, Promise<void>>()

  /** The mint waits for the next block. */
  async function mint(collection: Collection, to: string, id: bigint | number, url: string, count = 1): Promise<void> {
    const name = collection === 'counted' ? 'CountedNft' : 'SingleNft'
    const call = await place((await started()).client, name, nftContracts[collection])
    await call('mint', to, id, count, url)
  }

  /** The first address gets the tokens with the id 1, the next those with 2. */
  async function give(to: string, host: string, id: number): Promise<void> {
    await mint('single', to, id, `http://${host}/gallery/moon/${id}`)
    await mint('counted', to, id, `http://${host}/gallery/ticket/0x{id}`, 5)
    await mint('unlisted', to, id, `http://${host}/gallery/comet/${id}`)
    const { client, ledger } = await started()
    await client.mine({ blocks: 1 })
    await ledger.update()
  }

  return {
    mint,
    welcome(address: string, host: string): Promise<void> {
      const owner = address.toLowerCase()
      if (!welcomes.has(owner)) welcomes.set(owner, give(owner, host, welcomes.size + 1))
      return welcomes.get(owner)!
    },

    /** What an address holds, the last received first. */
    async held({ address = '', size, contract, id }: Fields) {
      const { client, ledger } = await started()
      const owner = address.toLowerCase()
      const holdings = new Map<string, ReturnType<typeof movesOf>[number] & { count: bigint }>()
      for (const move of movesOf(ledger)) {
        const key = `${move.contract} ${move.tokenId}`
        const before = holdings.get(key)
        if (before && move.from === owner) before.count -= BigInt(move.value)
        if (move.to !== owner || move.contract === nftContracts.unlisted) continue
        holdings.delete(key)
        holdings.set(key, { ...move, count: (before?.count ?? 0n) + BigInt(move.value) })
      }
      const rows = [...holdings.values()].filter(({ count }) => count > 0n).toReversed()
      const page = pageAfter(rows, (row) => row.contract === contract && row.tokenId === id, size)
      return Promise.all(
        page.map(async ({ contract: at, tokenId, type, time, count }) => {
          const functionName = type === 'erc721' ? 'tokenURI' : 'uri'
          const template = await client.readContract({ abi, address: at, functionName, args: [BigInt(tokenId)] })
          const tokenUrl = template.replace('{id}', BigInt(tokenId).toString(16))
          const metaData = await metaDataAt(tokenUrl).catch(() => undefined)
          return { contract: at, tokenId, type, time, tokenUrl, metaData, owner, balance: String(count) }
        }),
      )
    },

    async history({ contract, id, size, last }: Fields) {
      const moves = movesOf((await started()).ledger)
      const rows = moves.filter((move) => move.contract === contract?.toLowerCase() && move.tokenId === id)
      return pageAfter(rows.toReversed(), ({ hash }) => hash === last, size)
    },
  }
}
