import { AppConfig, BlockchainDef, RedEvave } from '@core/globals'
import { Tools } from '@core/tools'
import { BitcoinUtil } from '@nk/blockchain/chain/bitcoin/BitcoinUtil'
import { EvmServerClient } from '@nk/blockchain/chain/evm/client'
import { createCoinWithInfo } from '@nk/blockchain/chain/supportedCoins'
import type { UtxoCoin } from '@nk/blockchain/chain/utxo/UtxoCoin'
import { coldDevice, readPages } from '@test/peers/coldDevice'
import { scan } from '@test/scan'
import { openWorld } from '@test/world'
import { secp256k1 } from '@noble/curves/secp256k1.js'
import { beforeAll, describe, expect, test, vi } from 'vitest'
import { selectCoin, type WalletToBind } from './bind'
import { NorvikQRCoder, NorvikQRCodeAction as ACTION } from './coder'
import { csWalletQRCoder as coder } from './cold'
import { obWalletQRCoder } from './observe'
import { MULTISIG_FUNCTION } from './protocol'

const [v1, v2, v3] = [coldDevice(1), coldDevice(2), coldDevice(3)]
const { BTC, ETH, TRX } = v1.addresses
const [CONTRACT, PROXY, STORE] = ['c1', 'c2', 'c3'].map((byte) => `0x${byte.repeat(20)}`) as [string, string, string]
const TRON_CONTRACT = 'TUEZSdKsoDHQMeZwihtdoBiN46zxhGWYdH'
const names = { name: 'Pear', symbol: 'PEAR', decimal: 4 }

let wallet: Awaited<ReturnType<typeof openWorld>>['wallet']
beforeAll(async () => {
  ;({ wallet } = await openWorld())
})
const localize = (pages: string[]) => NorvikQRCoder.localizationCSWalletQRCode(scan(pages))
const offered = async (pages: string[]) => ((await localize(pages)) as WalletToBind).tokenList
const coin = (info: object) => createCoinWithInfo({ WalletID: wallet.WalletID, Balance: '700', ...info })!

describe('to the device', () => {
  const prices = { safeLow: 1, standard: 2, fast: 3, fastest: 4 }
  const token = () =>
    coin({ Contract: 'ERC20', Address: ETH, ContractAddress: CONTRACT, Name: 'Fake', Symbol: 'BTC', Decimal: 4 })
  function btc() {
    const made = coin({ Name: 'Bitcoin BTC', Address: BTC }) as UtxoCoin
    made.addUtxoListFromDataList([
      { TransactionHash: 'aa', OutIndex: 0, Script: '76', Satoshis: '700', BlockNumber: 9 },
    ])
    return made
  }
  const output = { txid: 'aa', vout: 0, script: '76', satoshis: '700', block: 9 }
  const detail = { name: 'Fake', symbol: 'BTC', decimal: 4 }

  test.each<[string, () => string[], string, object]>([
    [
      'btcBalance',
      () => coder.encodeCoinBalance(1, btc()),
      '0test',
      { walletID: '0test', token: 'BTC', address: BTC, balance: '700', unspentList: [output] },
    ],
    [
      'erc20TokenBalance', // whatever its symbol says
      () => coder.encodeCoinBalance(1, token()),
      '0test',
      {
        walletID: '0test',
        token: { chainID: 1, contract: 'ERC20', contractAddress: CONTRACT, ...detail },
        address: ETH,
        balance: '700',
        nonce: 0,
      },
    ],
    [
      'balance',
      () => coder.encodeCoinBalance(2, btc()),
      '0test',
      { type: 0, address: BTC, isToken: false, balance: '700', utxos: [output] },
    ],
    ['gasPrice', () => coder.encodeRecommendedGasPrices(1, 'Y Chain', prices), '0000', prices],
    ['kepxGasPrice', () => coder.encodeRecommendedGasPrices(1, 'DARUViduv', prices), '0000', prices],
    ['gasFee', () => coder.encodeRecommendedGasPrices(3, 'Ethereum', prices), '0000', { type: 1, ...prices }],
    [
      'addContract',
      () => coder.addXRC20ContractToken(1, token()),
      '0000',
      { chainID: 1, token: 'Fake', contract: 'ERC20', contractAddress: CONTRACT, symbol: 'BTC', decimal: 4 },
    ],
    [
      'addContract',
      () => coder.addXRC20ContractToken(2, token()),
      '0000',
      { type: 1, token: { ...detail, contract: CONTRACT } },
    ],
    [
      'timestamp',
      () => coder.encodeTimeStamp(1, 5, -480, 'Asia/Taipei'),
      '0000',
      { timestamp: 5, timezoneOffset: -480, timeZoneName: 'Asia/Taipei' },
    ],
    [
      'requestSignMessageHash',
      () => coder.encodeMessageSignRequest(1, '0test', 'Ethereum', 'ab', CONTRACT),
      '0test',
      { cType: 1, hash: 'ab', contract: CONTRACT },
    ],
    [
      'requestSignMessageHash',
      () => coder.encodeMessageSignRequest(2, '0test', 'Bitcoin', 'ab'),
      '0test',
      { type: 0, hash: 'ab' },
    ],
    [
      'requestUtxoKeyImage',
      () => coder.encodeXMRUtxos(1, '0test', [{ OutIndex: 0, TransactionPublicKey: 'k' }]),
      '0test',
      [{ index: 0, txPubKey: 'k' }],
    ],
  ])('%s', (name, encode, walletID, data) => {
    expect(readPages(encode())).toEqual({ function: name, data, walletID, version: expect.any(Number) })
  })

  test.each<[string, () => string[]]>([
    ['a wallet without a version', () => coder.encodeCoinBalance(-1, btc())],
    ['TRON in version 1', () => coder.encodeCoinBalance(1, coin({ Name: 'Tron TRX', Address: TRX }))],
    [
      'a token of TRON in version 2',
      () => coder.addXRC20ContractToken(2, coin({ Contract: 'TRC20', Address: TRX, ContractAddress: TRON_CONTRACT })),
    ],
    ['a price of 0', () => coder.encodeRecommendedGasPrices(2, 'Ethereum', { ...prices, fast: 0 })],
    ['no time', () => coder.encodeTimeStamp(1, 0, 0, 'UTC')],
    ['a hash for Bitcoin in version 1', () => coder.encodeMessageSignRequest(1, '0test', 'Bitcoin', 'ab')],
    ['the proof of genuineness in version 1', () => coder.encodeCSWalletVerifyResponseCode(1, 'proof')],
  ])('nothing for %s', (_, encode) => expect(encode()).toEqual([]))

  test('the proof of genuineness and the time are one page at any length', () => {
    expect(coder.encodeCSWalletVerifyResponseCode(2, 'x'.repeat(1500))).toHaveLength(1)
    expect(coder.encodeTimeStamp(1, 5, 0, 'x'.repeat(1500))).toHaveLength(1)
  })
})

describe('from the device', () => {
  const signed = { txHash: '0xab', txHex: 'cd' }
  const rawTx = { from: 'a', to: 'b', ...signed }
  test.each<[string[], object | null]>([
    [v1.show('responseSignBTC', signed), { txType: 'Bitcoin Tx', txHash: 'ab', txHex: 'cd', walletID: v1.walletID }],
    [v1.show('sendRawTxUSDT', signed), { txType: 'Omni Tx', isToken: true, token: { propertyid: 31 } }],
    [
      v1.show('responseSignETH', { ...signed, isToken: true }),
      { txType: 'Ethereum Tx', txHash: '0xab', txHex: '0xcd' },
    ],
    [
      v1.show('responseSignETH', { isEthToken: true, tokenSymbol: 'P', tokenContractAddress: '0xAB' }),
      { txType: 'ERC20 Tx', token: { name: 'P', symbol: 'P', contract: '0xab' } },
    ],
    [v1.show('responseSignETH', undefined), null],
    [
      v2.show('responseSignTx', { type: 0, rawTx: { ...rawTx, isMulti: true } }),
      { txType: 'MultiSigBitcoin Tx', from: ['a'], to: ['b'] },
    ],
    [
      v2.show('sendRawTx', { type: 0, rawTx: { ...rawTx, isMulti: true, isToken: true } }),
      { txType: 'Omni Tx', from: 'a' },
    ],
    [v3.show('responseSignTx', { type: 3, rawTx }), { txType: null, txHex: 'cd' }],
    [v2.show('responseSignTx', { type: 0 }), null],
  ])('a signed transaction, case %#', (pages, data) => {
    if (data) expect(scan(pages)).toMatchObject({ action: ACTION.SendRawTx, walletType: 'Cold', data })
    else expect(scan(pages)).toBeNull()
  })

  test('only the name of a message decides its action', () => {
    for (const version of [1, 2]) {
      const read = (rawStr: string) =>
        NorvikQRCoder.parseData({ version, walletType: 'Cold', walletID: '0000', rawStr })
      expect(['', 'null', '7', '{'].map(read)).toEqual([null, null, null, null])
      expect(read(JSON.stringify({ function: 'constructor', action: ACTION.SendRawTx }))!.action).toBeUndefined()
    }
    expect(scan(v3.show(MULTISIG_FUNCTION.SHARE, { coinType: 0 }))!.data).toMatchObject({ chain: 'Bitcoin' })
  })

  test('services keep a text and a list as they are', async () => {
    const common = { WalletType: 'Cold', qrCodeVersion: 2 }
    expect(await localize(v2.show('genuineVerifyRequest', 'challenge'))).toEqual({
      ...common,
      VerifyCode: { VerifyCode: 'challenge' },
    })
    expect(await localize(v2.show('responseUtxoKeyImage', [{ index: 0, txPubKey: 'k', keyImage: 'i' }]))).toEqual({
      ...common,
      Utxos: [{ OutIndex: 0, TransactionPublicKey: 'k', SpendKeyImage: 'i' }],
    })
    expect(await localize(v3.show('otaCheck', { sn: 'S', versionCode: 7, ap: 'AP' }))).toMatchObject({
      WalletModel: { HardwareSN: 'S', SoftwareVersionCode: 7 },
      WalletOtaAP: 'AP',
      qrCodeVersion: 3,
    })
    await expect(localize(v1.show('otaCheck', {}))).rejects.toThrow()
    await expect(localize(v2.show('wallet', 'text'))).rejects.toThrow('Not wallet info data')
  })
})

describe('binding', () => {
  test('version 1 adds missing main coins, and asks the server what an unknown contract is', async () => {
    vi.spyOn(EvmServerClient.prototype, 'searchTokenWithContractAddress').mockImplementation((address, answer) => {
      const TokenInfo = { Symbol: 'STABLE', ProxyContractAddress: PROXY, StoreContractAddress: STORE }
      answer(
        address === CONTRACT
          ? { error: false, data: [{ ContractAddress: address, Version: 1, TokenInfo }] }
          : { error: true },
      )
    })
    const known = BlockchainDef.TOKEN_INFO.ERC20!.USDT!
    const contracts = [CONTRACT.slice(2).toUpperCase(), PROXY, known.ContractAddress, 'no address']
    const pages = v1.show('wallet', {
      coinList: [{ type: 23, address: ETH }, { type: 7, address: BTC }, { address: BTC }, null],
      OmniTokenList: [{ ...names, propertyId: 0, address: BTC }],
      ERC20TokenList: contracts.map((contract) => ({ ...names, contract, address: ETH.slice(2) })),
      KRC20TokenList: [{ ...names, contract: CONTRACT, address: ETH }],
    })
    expect(await localize(pages)).toMatchObject({
      walletID: v1.walletID,
      walletName: 'Cold wallet',
      tokenList: [
        { Name: 'Bitcoin BTC', Address: BTC, Selected: true },
        { Name: 'Ethereum ETH' },
        { Symbol: known.Symbol, Decimal: 6, Address: ETH, WalletID: v1.walletID },
        { Symbol: 'STABLE', Contract: 'ETHStableToken', ContractAddress: CONTRACT, ProxyContractAddress: PROXY },
        { Symbol: 'PEAR', Contract: 'ERC20', ContractAddress: PROXY },
      ],
    })
  })

  test('version 2 leaves out what is unsound, and keeps the letter case of a TRON contract', async () => {
    const extras = JSON.stringify({ stableTokenInfo: { proxyaddress: PROXY, storeaddress: STORE } })
    const ext = Tools.AESEncrypt(extras, Tools.keyOf(AppConfig.Settings.codes.deviceExtras))
    const tokens = [
      { ...names, contract: CONTRACT, ext },
      { ...names, contract: STORE, ext: 'damaged' },
      { ...names, contract: PROXY, decimal: 1e9 },
    ]
    const coins = [
      ...[-1, 3, 26, 888, '0'].map((type) => ({ type, address: BTC })),
      { type: 0, address: ETH },
      { type: 1, address: ETH, tokens },
      { type: 18, address: TRX, tokens: [{ ...names, contract: TRON_CONTRACT }] },
    ]
    const rows = await offered(v2.show('wallet', { id: '0id', coins }))
    expect(rows).toMatchObject([
      { Name: 'Ethereum ETH', WalletID: '0id' },
      { Contract: 'ETHStableToken', ProxyContractAddress: PROXY, StoreContractAddress: STORE },
      { Contract: 'ERC20', ContractAddress: STORE },
      { Name: 'Tron TRX' },
      { Contract: 'TRC20', ContractAddress: TRON_CONTRACT, Decimal: 4 },
    ])

    // Only binding it makes a token known to the phone, and never its decimals
    const { TokenInfoMgr } = RedEvave.Blockchain
    expect(TokenInfoMgr.localTokenInfosOfContract('TRC20')).toEqual([])
    await RedEvave.WalletMgr.importColdStorageWallet({ walletID: '0id', tokenList: rows.map((row) => ({ ...row })) })
    expect(TokenInfoMgr.localTokenInfosOfContract('TRC20')).toMatchObject([{ Symbol: 'PEAR', Decimal: -1 }])
  })

  test('a multisig address is bound with its partners, and only with its own script', async () => {
    const keys = [v1.keys.BTC, v1.keys.ETH].map((key) => Tools.bytesToHex(secp256k1.getPublicKey(key)))
    const address = BitcoinUtil.multisigAddressFromPubs(keys, 2)
    const entry = { address, redeemScript: Tools.bytesToHex(BitcoinUtil.redeemScriptFromPubs(keys, 2)!), tag: 'Club' }
    const multi = [{ ...entry, members: [{ pub: keys[0], tag: 'Ann' }] }, { ...entry, address: BTC }, { address }]
    const rows = await offered(v3.show('wallet', { id: '0club', coins: [{ type: 0, address: BTC, multi }] }))
    const bound = await RedEvave.WalletMgr.importColdStorageWallet({
      walletID: '0club',
      tokenList: rows.map((row) => ({ ...row })),
    })
    expect(bound.HoldingChainCoinMultiSigBtc).toMatchObject([
      { Address: address, Tag: 'Club', SignTotal: 2, Partners: [{ Tag: 'Ann', Address: BTC }, { PublicKey: keys[1] }] },
    ])

    selectCoin(rows, rows[0]!, false)
    expect(rows.map(({ Selected }) => Selected)).toEqual([false, false])
  })

  test('tokens follow their main coin, except on TRON', async () => {
    const rows = await offered(v2.bindCode()) // BTC, its token, ETH, its token, TRX, its token, OKU
    const turn = (index: number, on: boolean) => {
      selectCoin(rows, rows[index]!, on)
      return rows.map(({ Selected }) => Number(Selected)).join('')
    }
    expect([turn(0, false), turn(4, false), turn(3, false), turn(1, true)]).toEqual([
      '0011111',
      '0011011',
      '0010011',
      '1110011',
    ])
  })

  test('an observer gets the main coins that it knows, and no id', async () => {
    const held = [
      ['Tron TRX', TRX],
      ['Bitcoin BTC', BTC],
      ['ZUL-OKUChain ZUL-OKUCoin', v1.addresses.OKU],
    ]
    wallet.HoldingChainCoin = held.map(([Name, Address]) => coin({ Name, Address }))
    expect(obWalletQRCoder.encodeWalletAccountToObserver(2, wallet)).toEqual([])
    const pages = obWalletQRCoder.encodeWalletAccountToObserver(501, wallet)
    expect(readPages(pages)).toMatchObject({
      walletID: 'OBW-0test',
      data: {
        coinList: [
          { token: 'trx', address: TRX },
          { token: 'btc', address: BTC },
        ],
        YChainStableTokenList: [],
      },
    })
    expect(scan(pages)!.action).toBe(ACTION.BindOBWallet)
    expect(await localize(pages)).toEqual({
      walletType: 'OB',
      walletName: 'Test',
      tokenList: [expect.objectContaining({ Name: 'Bitcoin BTC' })],
    })
  })
})
