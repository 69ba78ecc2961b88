/*
 * Runs five account chains through the whole exchange with a simulated offline device: binding a
 * wallet from its code, asking for signatures in protocol versions 1 to 3, and taking the signed
 * answer. Each chain is tested with its own coin and one token, which share the wallet and the
 * derived addresses.
 */
import { mnemonicToSeedSync } from '@scure/bip39'
import { expect, test } from 'vitest'
import { AppConfig } from '@app/okuwallet/appConfig'
import { RedEvave } from '@core/globals'
import { type ChainKey, chains } from '@nk/blockchain/chain/chains'
import type { NorvikDAduriToken } from '@nk/blockchain/chain/evm/token'
import { addressOfHDNode, HDNodeForToken } from '@nk/blockchain/chain/keys'
import { coldDevice, readPages } from '@test/peers/coldDevice'
import { scan } from '@test/scan'
import { openWorld } from '@test/world'
import type { WalletToBind } from './bind'
import { NorvikQRCoder } from './coder'
import { csWalletQRCoder, isPayable } from './cold'

class EveryChain extends AppConfig {
  /**
   * Lets each row use its chain whatever the base configuration supports.
   */
  override isSupportChain(): boolean {
    return true
  }
}
await openWorld({ config: new EveryChain() })
/**
 * The well-known BIP39 test phrase, so the derived addresses are the same in each run.
 */
const seed = mnemonicToSeedSync('abandon '.repeat(11) + 'about')

// The last column is the first version that can ask this chain for a signature; requestsV1 names
// the version 1 functions for coin and token, in that order.
test.each<[ChainKey, type: number, chainId: number, requestsV1: string[], since: number]>([
  ['DARUViduv', 2, 101, ['requestSignRUDA', 'requestSignKRC20'], 1],
  ['VEZavov', 4, 66, ['requestSignJXC', 'requestSignJXRC20'], 1],
  ['YChain', 12, expect.any(Number), [], 2],
  ['BinanceBSC', 20, 56, [], 3],
  ['HecoChain', 21, 128, [], 3],
])(
  '%s: a coin and a token are bound, asked for, and their answers checked',
  async (key, type, nid, requestsV1, since) => {
    const keyAt = (AddressIndex: number) => HDNodeForToken(seed, { BelongToChain: chains[key].name, AddressIndex })!
    // Index 0 is the wallet's own address, 1 the receiver, and 2 stands in as the token's
    // contract.
    const [address, to, contract] = await Promise.all([0, 1, 2].map((index) => addressOfHDNode(keyAt(index))))
    const coins = [{ type, address, tokens: [{ name: 'Pear', symbol: 'PEAR', decimal: 4, contract }] }]
    const code = scan(coldDevice(3).show('wallet', { id: `0${key}`, coins }))
    const { tokenList } = (await NorvikQRCoder.localizationCSWalletQRCode(code)) as WalletToBind
    const wallet = await RedEvave.WalletMgr.importColdStorageWallet({
      walletID: `0${key}`,
      tokenList: tokenList.map((row) => ({ ...row })),
    })
    expect(wallet.HoldingChainCoin).toHaveLength(2)

    for (const [i, coin] of (wallet.HoldingChainCoin as NorvikDAduriToken[]).entries()) {
      const create = () => coin.createNewTransaction(to!, 7, 5, 60_000, null, 3, true)!
      const transaction = create()
      const requests = [1, 2, 3].map((version) => csWalletQRCoder.encodeTransactionSignedRequest(version, transaction))
      // Object.assign changes the wallet itself and returns it, so the version is set before
      // isPayable looks at the coin.
      const payable = [1, 2, 3].map((version) => isPayable(Object.assign(wallet, { QRCodeVersion: version }) && coin))
      // Messages and payability must agree: since = 2 expects false, true, true from both.
      expect([requests.map((pages) => pages.length > 0), payable]).toEqual(
        Array(2).fill([1, 2, 3].map((version) => version >= since)),
      )
      // The gas price of 5 passed to create comes back as 5 × 10^9.
      const fields = { from: coin.ShowAddress, amount: '7', nonce: 3, gasPrice: '5000000000', nid }
      expect(readPages(requests[2]!).data).toMatchObject({ type, tx: { ...fields, isToken: i === 1 } })
      if (since === 1) expect(readPages(requests[0]!)).toMatchObject({ function: requestsV1[i], data: fields })

      // Signs a fresh transaction, so the one under test gets its signature only through
      // takeSigned.
      const signedBy = async (index: number) => ({
        txHex: (await create().constructTransaction(keyAt(index))).RawTxData!,
      })
      // The order matters: the answer signed with the receiver's key is refused first, and the
      // right one must still be accepted afterwards.
      expect([
        await transaction.takeSigned(await signedBy(1)),
        await transaction.takeSigned(await signedBy(0)),
      ]).toEqual([false, true])
    }
  },
)
