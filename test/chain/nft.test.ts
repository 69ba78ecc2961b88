import { type Address, erc721Abi, parseAbi } from 'viem'
import { beforeAll, describe, expect, onTestFinished, test, vi } from 'vitest'
import { AppConfig, MetaFileSystem, RedEvave, StoreMgr } from '@core/globals'
import { ERC1155Token, ERC721Token } from '@nk/blockchain/chain/ethereum/index'
import { metadataWork } from '@nk/blockchain/chain/evm/metadata'
import type { NorvikDAduriTransaction } from '@nk/blockchain/chain/evm/transaction'
import type { HDWallet } from '@nk/blockchain/wallet/HDWallet'
import { nftContracts } from '../../dev/evmServer/nfts.ts'
import { gallery } from '../../dev/gallery.ts'
import { restart } from '../restart'
import { send } from '../send'
import { openEthereum } from './ethereum'

const Password = 'correct horse'
const friend = `0x${'c0'.repeat(20)}` as Address

/** Files under "/files" and "/ipfs", and who asked for them with which key. */
const files: Record<string, unknown> = {}
const asked: { path: string; key: unknown }[] = []
const serve = (path: string, _: unknown, headers: Record<string, unknown>) => {
  asked.push({ path, key: headers['x-api-key'] })
  return path.endsWith('.png') ? new Response('picture') : files[path]
}
const evm = openEthereum({ faucet: true }, { '/gallery': gallery, '/files': serve, '/ipfs': serve })

let wallet: HDWallet
let owner: Address
let origin: string
beforeAll(async () => {
  const Mnemonic = { str: 'abandon '.repeat(11) + 'about', language: 'en' } as const
  wallet = await RedEvave.WalletMgr.createHDWallet({ Name: 'Art', Mnemonic, Password, PasswordType: 'PIN' })
  owner = wallet.HoldingChainCoinETH!.Address as Address
  origin = new URL(AppConfig.NetworkConfig.GeoIp!).origin
  AppConfig.NetworkConfig.IpfsServer = origin
  await wallet.HoldingChainCoinETH!.getBalance()
})

const held = () => wallet.NFTsOfChain('Ethereum')
const single = () => held().find((nft) => nft instanceof ERC721Token)!
const counted = () => held().find((nft) => nft instanceof ERC1155Token)!
const infoOf = (ContractAddress: string, TokenID: string) => ({
  WalletID: wallet.WalletID,
  Address: owner,
  ContractAddress,
  TokenID,
})

async function pay(transaction: NorvikDAduriTransaction<object> | null): Promise<void> {
  await transaction!.updatePreSendInfos()
  await wallet.signTransaction(transaction!, Password)
  await send(transaction!)
  await evm.mine()
}

test('a wallet lists its NFTs, and the contracts say what they are and whose', async () => {
  await wallet.NftUtil.getNftTokenList('Ethereum')
  expect(held().map(({ Name, ShowContract, TokenID }) => [Name, ShowContract, TokenID])).toEqual([
    ['Ticket #1', 'ERC-1155', '0x1'],
    ['Moon #1', 'ERC-721', '0x1'],
  ])
  expect(counted().Balance.defaultUnit).toBe('5')
  expect(await wallet.NftUtil.getMoreNftTokenList('Ethereum', { lastNft: held()[0]! })).toMatchObject([
    { Name: 'Moon #1' },
  ])

  expect((await single().checkOwner()).toLowerCase()).toBe(owner)
  expect([await single().ownedNumber(), await single().checkContractName()]).toEqual(['1', 'Local Gallery'])
  expect(await counted().checkTokenUrl()).toBe(`${origin}/gallery/ticket/0x1`)
  const probes = [nftContracts.single, nftContracts.counted, friend].map((contract) => infoOf(contract, '1'))
  expect(await Promise.all(probes.map((info) => new ERC721Token(info).checkIsRC721()))).toEqual([true, false, false])
  expect(await Promise.all(probes.map((info) => new ERC1155Token(info).checkIsRC1155()))).toEqual([false, true, false])
})

test('an operator is approved for either standard, and nothing of it is stored', async () => {
  for (const nft of held()) {
    expect(await nft.checkApproved(friend)).toBe(false)
    const approval = nft.createApprovalTransaction(friend)!
    expect(approval.getRawTxInfo()).toMatchObject({ gasLimit: '0x61a80', value: '0x0', to: nft.ContractAddress })
    await pay(approval)
    expect(await nft.checkApproved(friend)).toBe(true)
  }
  expect(single().createApprovalTransaction('0x12')).toBeNull()
  expect([StoreMgr.TransactionERC721Mgr.list(), StoreMgr.TransactionERC1155Mgr.list()]).toEqual([[], []])
})

test('both kinds are sent, stay in their histories over a restart, and a new list has the new count', async () => {
  await single().updateNonce()
  expect(single().createNewTransaction(friend, 1, 21000, 0)).toMatchObject({ Nonce: 2, GasPrice: '1000000000' })
  expect([single().createNewTransaction('nobody', 1, 1), counted().createNewTransaction(friend, 1, -1, 1)]).toEqual([
    null,
    null,
  ])
  // The list is read while their pages are opened
  const shown = held()
  await wallet.NftUtil.getNftTokenList('Ethereum')
  await pay(shown.find((nft) => nft instanceof ERC721Token)!.createNewTransaction(friend, 1, 21000))
  await pay(shown.find((nft) => nft instanceof ERC1155Token)!.createNewTransaction(friend, '3', 1, 21000))
  expect(held().map(({ recentTransactions }) => recentTransactions.length)).toEqual([1, 1])

  const node = await evm.client()
  const ownerOf = { abi: erc721Abi, address: nftContracts.single, functionName: 'ownerOf', args: [1n] } as const
  expect((await node.readContract(ownerOf)).toLowerCase()).toBe(friend)
  const abi = parseAbi(['function balanceOf(address, uint256) view returns (uint256)'])
  expect(
    await node.readContract({ abi, address: nftContracts.counted, functionName: 'balanceOf', args: [friend, 1n] }),
  ).toBe(3n)

  await restart()
  await StoreMgr.readHistories()
  wallet = RedEvave.walletWithID(wallet.WalletID) as HDWallet
  expect(single().Transactions).toMatchObject([{ TxType: 'ERC721 Tx', Contract: 'ERC721', ToAddress: friend }])
  expect(counted().Transactions[0]!.AmountString().defaultUnit).toBe('3')
  expect(await single().checkIsOwned()).toBe(false)

  await wallet.NftUtil.getNftTokenList('Ethereum')
  expect(held().map(({ Name, Balance }) => [Name, Balance.defaultUnit])).toEqual([['Ticket #1', '2']])
})

test('a history comes page by page, and a row leads to its transaction', async () => {
  const [newest] = await counted().getNftTokenHistorysList(1)
  expect(counted().NftHistorys).toMatchObject([{ From: owner, To: friend, Value: '3' }])
  expect((await counted().getMoreNftTokenHistorysList()).map(({ Value }) => Value)).toEqual(['3', '5'])
  expect(await counted().getMoreNftTokenHistorysList()).toHaveLength(2)
  const detail = await counted().getNFTTransactionDetail(newest!.Hash)
  expect(detail).toMatchObject({ Contract: 'ERC1155', Nonce: 3, ReceiptStatus: 1, FromAddress: owner })
})

describe('metadata', () => {
  let minted = 254
  async function mint(url: string): Promise<ERC721Token> {
    await evm.mintNft('single', owner, ++minted, url)
    await evm.mine()
    const nft = new ERC721Token(infoOf(nftContracts.single, String(minted)))
    await nft.checkTokenUrl()
    return nft
  }

  test('only the marketplace gets the key, and the id in its address', async () => {
    const nft = await mint(`${origin}/files/market/0x{id}`)
    const { nft: settings } = AppConfig.Settings
    // No marketplace at all, another host whose address begins alike, the marketplace itself
    for (const base of ['', origin.slice(0, -1), `${origin}/files/market/`]) {
      settings.marketplaceApi = base
      await nft.getMetadata()
    }
    const plain = { path: '/market/0x%7Bid%7D', key: undefined }
    expect(asked.splice(0)).toEqual([plain, plain, { path: '/market/0xff', key: settings.marketplaceKey }])
  })

  test('of a counted one stands where its id has 64 digits', async () => {
    files[`/${'12c'.padStart(64, '0')}.json`] = { name: 'Sword' }
    await evm.mintNft('counted', owner, 300, `${origin}/files/{id}.json`)
    await evm.mine()
    const nft = new ERC1155Token(infoOf(nftContracts.counted, '300'))
    await nft.checkTokenUrl()
    expect((await nft.getMetadata()).Name).toBe('Sword')
    asked.length = 0
  })

  test('comes through the IPFS gateway, and its picture is fetched once, also after a restart', async () => {
    files['/QmDescription'] = {
      name: '',
      image: 'IPFS://QmPicture/a.png',
      traits: [{ value: 1 }],
      media: { uri: 'ipfs://QmFilm' },
    }
    const nft = await (await mint('ipfs://QmDescription')).getMetadata()
    expect(nft).toMatchObject({ Name: 'NFT', Description: '', HttpAnimationUrl: `${origin}/ipfs/QmFilm` })
    expect(nft.AccessibleImageUrl).toEqual({ uri: `${origin}/ipfs/QmPicture/a.png` })
    await vi.waitFor(() => expect(nft.AccessibleImageUrl?.uri).toMatch(/^blob:/), 20_000)

    const again = new ERC721Token()
    again.loadFromDataBase(nft.DBKey!)
    expect(again.Attributes).toEqual([{ value: 1 }])
    await vi.waitFor(() => expect(again.AccessibleImageUrl?.uri).toMatch(/^blob:/), 20_000)
    expect(await (await fetch(again.AccessibleImageUrl!.uri)).text()).toBe('picture')
    expect(asked.filter(({ path }) => path === '/QmPicture/a.png')).toHaveLength(1)
  })

  test('a picture that fails its checksum is not kept', async () => {
    const record = new metadataWork()
    Object.assign(record, { ImageUrl: `${origin}/files/b.png`, ImageMD5: '0'.repeat(32) })
    const reply = await new Promise((done) => record.downloadShowImage(true, done))
    expect(reply).toEqual({ error: true, message: 'download file check md5 fail.' })
    await expect(MetaFileSystem.isNftImageCacheExists(record.ImageUrl!)).rejects.toThrow('no cache file')
  })

  test('what is no text is left out', async () => {
    files['/odd'] = { name: { a: 1 }, description: ['x'], image: 7, attributes: 'many', background_color: '#ffaa00' }
    const nft = await (await mint(`${origin}/files/odd`)).getMetadata()
    expect(nft).toMatchObject({ Name: 'NFT', Description: '', Attributes: null, AccessibleImageUrl: null })
    expect(nft.AccessibleBackgroundColor).toBe('transparent')
    expect(StoreMgr.CoinERC721Mgr.get(nft.DBKey)?.Name).toBe('NFT')
  })

  test.each(['data:application/json,{}', 'ar://abc', 'http://127.0.0.1:1/gone'])(
    'an NFT whose metadata at %s cannot be had is named after its contract',
    async (url) => {
      const nft = await (await mint(url)).getMetadata()
      expect(StoreMgr.CoinERC721Mgr.get(nft.DBKey)?.Name).toBe(`Local Gallery #${minted}`)
    },
  )

  test('an NFT whose metadata never comes is there before the page gives up', async () => {
    files['/silent'] = new Promise(() => {})
    const nft = await mint(`${origin}/files/silent`)
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true })
    onTestFinished(() => void vi.useRealTimers())
    const read = nft.getMetadata()
    await vi.waitFor(() => expect(asked.at(-1)?.path).toBe('/silent'))
    vi.advanceTimersByTime(20_000)
    expect((await read).Name).toBe(`Local Gallery #${minted}`)
  })

  test('a failed refresh keeps what the NFT knows', async () => {
    expect((await counted().getMetadata(`${origin}/files/gone`)).Name).toBe('Ticket #1')
  })
})
