import { mnemonicToSeedSync } from '@scure/bip39'
import { AppConfig } from '@core/globals'
import { BitcoinBTC } from '@nk/blockchain/chain/bitcoin/coin/BitcoinBTC'
import { HDNodeForToken } from '@nk/blockchain/chain/keys'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'
import { onTestFinished } from 'vitest'
import { listen, type Server } from '../../dev/servers'
import { utxoServer } from '../../dev/utxoServer/index'
import { startNode } from '../../dev/utxoServer/node'
import { openWorld } from '../world'

export const words = 'abandon abandon abandon abandon abandon abandon abandon abandon abandon abandon abandon about'
export const home = '1LqBGSKuX5yYUonjxT5qGfpUsXKYYWeabA'
export const friend = '1BvBMSEYstWetqTFn5Au4m4GFg7xJaNVN2'
const API = '/api/btc/v2'

/** A wallet with a BTC coin, and its data server in front of a real node. */
export async function openBitcoin() {
  const node = await startNode()
  onTestFinished(node.close)
  const server = utxoServer({ node })
  let untilLoss = 0
  const lossy: Server = async (path, ...request) => {
    const answer = await server.servers[API]!(path, ...request)
    return path === '/sendRawTransactione' && --untilLoss === 0 ? new Response(null, { status: 502 }) : answer
  }
  /** The nth broadcast from now reaches the node, but its answer gets lost. */
  const loseAnswer = (nth = 1) => void (untilLoss = nth)
  const { url, close } = await listen({ ...server.servers, [API]: lossy })
  onTestFinished(close)
  const { wallet } = await openWorld({ url })
  AppConfig.NetworkUpdateInterval = 0
  const btc = new BitcoinBTC({ Address: home, WalletID: wallet.WalletID })
  wallet.HoldingChainCoin.push(btc)
  return { node, server, wallet, btc, loseAnswer }
}

export const keyOf = (coin: BlockChainCoin) => HDNodeForToken(mnemonicToSeedSync(words), coin)!
