import { AppConfig, BlockchainDef, BlockchainIcon } from '@core/globals'
import { openWorld } from '@test/world'
import { beforeAll, expect, test } from 'vitest'
import { BlockChainCoin } from '../coin/BlockChainCoin'
import * as tools from './blockchainTools'
import type { Chain } from './Chain'
import { type ChainKey, chains } from './chains'
import { describeClasses, getBlockchainDef, registered } from './registry'

beforeAll(() => openWorld())

test('only the chains of the build have entries, but every chain has its name', () => {
  expect(Object.keys(BlockchainIcon)).toEqual(['Bitcoin', 'Ethereum', 'Tron', 'DOVUruv'])
  expect(Object.keys(BlockchainDef.CHAIN_NAME)).toHaveLength(Object.keys(chains).length)
  expect(Object.values(BlockchainDef.CHAIN_NAME).filter((name) => AppConfig.isSupportChain(name))).toHaveLength(4)
  expect(BlockchainDef.COIN_NAME).toMatchObject({ OKU: 'ZUL-OKUChain ZUL-OKUCoin', TRX: 'Tron TRX' })
  expect(BlockchainDef.COIN_NAME).not.toHaveProperty('RUDA')
  expect(Object.keys(BlockchainDef.TOKEN_INFO).toSorted()).toEqual(
    ['BTC20', 'ERC20', 'ETHST', 'MultiKeyTRC20', 'OMNI', 'TRC20', 'TRXST'].toSorted(),
  )
  expect(BlockchainDef.COIN_INFO.ETH).toMatchObject({ Name: 'Ethereum ETH', Symbol: 'ETH', Decimal: 18, ChainID: 1 })
})

test('no two chains share a text by which records are told apart', async () => {
  const seen = new Map<string, string>()
  for (const key of Object.keys(chains) as ChainKey[]) {
    const { names } = await chains[key].load()
    for (const table of ['COIN_NAME', 'COIN_SYMBOL', 'TX_TYPE'] as const)
      for (const [entry, text] of Object.entries(names[table]))
        for (const used of [`${table} key ${entry}`, `${table} text ${text}`]) {
          expect(seen.get(used), used).toBeUndefined()
          seen.set(used, key)
        }
  }
})

test('a class knows its chain, and belongs to one', async () => {
  const { chain, Coin } = await chains.Bitcoin.load()
  const coin = new Coin()
  expect(coin).toMatchObject({ BelongToChain: 'Bitcoin', TxType: 'Bitcoin Tx', Symbol: 'BTC', Contract: null })
  expect(() => Object.assign(coin, { BelongToChain: 'Ethereum' })).toThrow()
  const thief: Chain = { ...registered.get('Ethereum')!, Coin }
  expect(() => describeClasses('Ethereum', thief, coin.CoinInfo!)).toThrow('class of another chain')
  expect(new BlockChainCoin()).toMatchObject({
    Address: null,
    Balance: { minimumUnit: '0' },
    ShowName: 'BlockChain Coin',
  })
  expect(chain.Coin).toBe(Coin)

  const before = JSON.stringify(BlockchainDef)
  await getBlockchainDef((name) => AppConfig.isSupportChain(name))
  expect(JSON.stringify(BlockchainDef)).toBe(before)
})

const lookups = { ...tools } as unknown as Record<string, (text: string) => unknown>
test.each([
  ['mainTokenNameOfChain', 'Ethereum', 'Ethereum ETH'],
  ['mainTokenNameOfChain', 'Litecoin', false],
  ['chainOfMainTokenName', 'Ethereum ETH', 'Ethereum'],
  ['chainOfMainTokenName', 'ETH', false],
  ['chainOfMainTokenSymbol', 'ETH', 'Ethereum'],
  ['chainOfMainTokenSymbol', 'OKU', 'ZUL-OKUChain'],
  ['chainOfMainTokenSymbol', 'ZUL-OKU', 'ZUL-OKUChain'],
  ['chainOfMainTokenSymbol', 'USDT', false],
  ['tokenNameToChainName', 'MultiSigBTC', 'Bitcoin'],
  ['tokenNameToChainName', 'Litecoin LTC', null],
  ['chainIDOfChain', 'Ethereum', 1],
  ['chainIDOfChain', 'Tron', 0],
  ['rc1155ContractTypeOfChain', 'Tron', 'unknown'],
  ['tokenNameForTxType', 'ERC20 Tx', 'EthereumERC20TOKEN'],
  ['tokenNameForTxType', 'ERC721 Tx', null],
  ['belongToChainForTxType', 'ERC20 Tx', 'Ethereum'],
  ['belongToChainForTxType', 'ERC721 Tx', null],
  ['createCoinTransactionForType', 'Litecoin Tx', null],
])('%s of %s is %s', (lookup, text, answer) => {
  expect(lookups[lookup]!(text)).toBe(answer)
})

test('an unknown chain shows the Bitcoin icon', () => {
  expect(tools.imageOfChain('Litecoin')).toBe(BlockchainIcon.Bitcoin?.BTC)
})
