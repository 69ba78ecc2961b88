import { erc20Abi, parseUnits, toFunctionSelector } from 'viem'
import type { Address, Hex } from 'viem'
import { placeTronAccount } from '../contracts/multisig.ts'
import { stableTokenFaucet } from '../contracts/stableToken.ts'
import { Ledger, type MinedTransaction } from '../evmServer/ledger.ts'
import { sendAndMine } from '../evmServer/node.ts'
import { hashOf, openNode, toEvm, toTron, USDT } from './node.ts'
import { BASE_GAS, FREE_BYTES, Rules } from './rules.ts'
import { stableToken } from './stableToken.ts'

/** The part of a history's line that requests go by. */
interface Row {
  type: string
  hash: string
  from: string
  to: string
  status: string
  /** In sun. */
  fee: number
  contractAddress?: string
}

/** TRON over an EVM node: its rules for what is sent, its histories and its money. */
export async function startChain(blockTime: number) {
  const open = await openNode(blockTime)
  const { node, client, bank, send, write } = open
  const rules = new Rules(open)
  const ledger = new Ledger(client)
  const tokens = new Map<Address, Promise<{ tokenName: string; symbol: string; decimals: number }>>()
  const { ContractAddress, Name: name, Symbol: symbol, Decimal: decimals } = stableToken
  const stable = stableTokenFaucet({ address: toEvm(ContractAddress), name, symbol, decimals }, 0n)
  let charged = 0

  /** Charges the fees of what has been mined since the last time. */
  async function settle() {
    await ledger.update()
    for (; charged < ledger.transactions.length; charged++) {
      const transaction = ledger.transactions[charged]!
      const { fee } = rules.feeOf(transaction)
      const known = rules.sent.get(transaction.hash)
      if (known) known.owed = 0n
      const left = (await client.getBalance({ address: transaction.from })) - fee
      if (fee > 0n) await client.setBalance({ address: transaction.from, value: left > 0n ? left : 0n })
    }
  }

  function describe(address: Address) {
    const read = (functionName: 'name' | 'symbol' | 'decimals') =>
      client.readContract({ abi: erc20Abi, address, functionName })
    const known = tokens.get(address)
    if (known) return known
    const description = Promise.all([read('name'), read('symbol'), read('decimals')]).then((texts) => ({
      tokenName: String(texts[0]),
      symbol: String(texts[1]),
      decimals: Number(texts[2]),
    }))
    tokens.set(address, description)
    return description
  }

  /** The lines of the histories that a transaction belongs to, as the data server words them. */
  async function rowsOf(transaction: MinedTransaction): Promise<Row[]> {
    const { hash, from, to, value, blockNumber, time, succeeded } = transaction
    const { id = hash.slice(2), type, transfer } = rules.sent.get(hash) ?? {}
    const { netfee, energy, fee } = rules.feeOf(transaction)
    const transfers = transaction.transfers.length === 0 && transfer ? [transfer] : transaction.transfers
    const row = {
      type: type === 'TriggerSmartContract' ? 'call' : '0',
      hash: id,
      time: String(time),
      from: toTron(from),
      to: toTron(to!),
      value: String(value),
      blockNumber: String(blockNumber),
      blockHash: hashOf({ number: blockNumber, hash: transaction.blockHash }),
      confirmed: String(ledger.height - blockNumber + 1n),
      status: succeeded ? '1' : '0',
      netfee: Number(netfee),
      energyusagetotal: Number(energy),
      fee: Number(fee),
      logs: transaction.logs,
    }
    if (transfers.length === 0) return [row]
    return Promise.all(
      transfers.map(async (each) => ({
        ...row,
        type: '2',
        from: toTron(each.from),
        to: toTron(each.to),
        value: String(each.value),
        contractAddress: toTron(each.contractAddress),
        txIndex: each.index,
        ...(await describe(each.contractAddress)),
      })),
    )
  }

  return {
    node,
    permissionsOf: (address: string) => rules.permissionsOf(address),
    broadcast: (hex: string) => rules.broadcast(hex),
    settle,
    /** Newest first. */
    rows: async () => (await Promise.all(ledger.transactions.map(rowsOf))).flat().toReversed(),
    isOpen: (address: string) => rules.isOpen(address),
    account: async (address: string) => ({
      balance: String(await client.getBalance({ address: toEvm(address) })),
      freeNetLimit: FREE_BYTES,
      freeNetUsed: rules.usedToday(address),
    }),
    tokenBalance: (address: string, token: string) =>
      client.readContract({ abi: erc20Abi, address: toEvm(token), functionName: 'balanceOf', args: [toEvm(address)] }),
    energyOf: async (from: string, contractAddress: string, method: string, args: string) =>
      Number(
        (await client.estimateGas({
          account: toEvm(from),
          to: toEvm(contractAddress),
          data: `${toFunctionSelector(method)}${args}`,
          gasPrice: 0n,
        })) - BASE_GAS,
      ),
    async rpc(method: string, params: unknown[]) {
      if (method === 'eth_getTransactionByHash') {
        const [hash] = [...rules.sent].find(([, { id }]) => `0x${id}` === params[0]) ?? []
        return hash ? node.call(method, hash) : null
      }
      if (method === 'eth_gasPrice') return `0x${rules.sunPerEnergy.toString(16)}`
      if (method === 'eth_estimateGas') await placeTronAccount(client, params[0] as { to: Address; data: Hex })
      return node.call(method, ...params)
    },
    async latestBlock() {
      const block = await client.getBlock()
      return { timestamp: Number(block.timestamp) * 1000, blockNum: Number(block.number), hash: hashOf(block) }
    },
    /** Pays by real transactions and mines them: whole TRX and USDT. */
    async pay(address: string, { coin = '1000', token = '1000' }: { coin?: string; token?: string } = {}) {
      const [sun, units] = [parseUnits(coin, 6), parseUnits(token, 6)]
      const sends: (() => Promise<Hex>)[] = []
      if (sun > 0n) sends.push(() => send(bank, toEvm(address), sun))
      if (units > 0n) sends.push(() => write(USDT, 'transfer', toEvm(address), units))
      await sendAndMine(client, sends)
    },
    giveStableToken: (address: string) => stable.give(client, toEvm(address)),
    mine: (blocks: number) => client.mine({ blocks }),
    /** The delegates have voted. */
    setEnergyPrice: (sun: bigint) => void (rules.sunPerEnergy = sun),
  }
}
