import { coldDevice, readPages } from './coldDevice'
import { onBeaconChain, onEvm, onJx, onPolkadot, onSolana, onXrp } from './further/accounts'
import { openMonero, TooFewDecoys } from './further/monero'
import { signBsv, signCash, signLegacy, signZcash, withOutputs } from './further/outputs'
import { type Account, type Decoy, type FurtherRequest, type Open, type OwnOutput, sha256 } from './further/request'

// An offline device for the chains that the shipped build leaves off. Each signs with the chain's own library

const chains = {
  BCH: [5, withOutputs('00', signCash)],
  BCHA: [888, withOutputs('00', signCash)],
  BSV: [6, withOutputs('00', signBsv)],
  LTC: [7, withOutputs('30', signLegacy)],
  NMC: [10, withOutputs('34', signLegacy)],
  DOGE: [14, withOutputs('1e', signLegacy)],
  ZEC: [19, withOutputs('1cb8', signZcash)],
  RUDA: [2, onEvm()],
  JXC: [4, onJx],
  YCoin: [12, onEvm('0xych')],
  BSC: [20, onEvm()],
  HT: [21, onEvm()],
  XRP: [9, onXrp],
  BNB: [15, onBeaconChain],
  DOT: [17, onPolkadot],
  SOL: [22, onSolana],
  XMR: [8, openMonero],
} satisfies Record<string, [type: number, Open]>
export type FurtherCoin = keyof typeof chains
const allCoins = Object.keys(chains) as FurtherCoin[]

/** Devices of one name have the same keys. */
export async function furtherDevice(version: 1 | 2 | 3, name = `v${version}`, walletID = `0further-${name}`) {
  const { show } = coldDevice(version, { walletID })
  const monero = await openMonero(sha256(`${name} XMR`))
  const opened = allCoins.map(async (coin) => [
    coin,
    coin === 'XMR' ? monero : await chains[coin][1](sha256(`${name} ${coin}`)),
  ])
  const accounts: Record<FurtherCoin, Account> = Object.fromEntries(await Promise.all(opened))

  function bindCode(coins = allCoins): string[] {
    const list = coins.map((coin) => ({
      type: chains[coin][0],
      address: accounts[coin].address,
      ext: accounts[coin].ext,
    }))
    return show(
      'wallet',
      version === 1 ? { customName: 'Vault', coinList: list } : { id: walletID, name: 'Vault', coins: list },
    )
  }

  /**
   * Answers a request to sign, or asks for the decoys that it lacks.
   * @param changed what a dishonest device signs in place of the request's members, while it still reports those
   */
  async function answer(pages: readonly string[], changed: Partial<FurtherRequest> = {}): Promise<string[]> {
    const { function: asked, data } = readPages<FurtherRequest & { type: number; tx: FurtherRequest }>(pages)
    const coin = allCoins.find((each) =>
      version === 1 ? asked === `requestSign${each}` : chains[each][0] === data.type,
    )!
    const request = version === 1 ? data : data.tx
    try {
      const rawTx = { from: request.from, to: request.to, ...(await accounts[coin].sign({ ...request, ...changed })) }
      return version === 1 ? show(`responseSign${coin}`, rawTx) : show('responseSignTx', { type: data.type, rawTx })
    } catch (error) {
      if (error instanceof TooFewDecoys) return show('requestXmrMixinUtxo', { mixinNum: error.missing })
      throw error
    }
  }

  /** In the reverse order. */
  function keyImages(pages: readonly string[]): string[] {
    const outputs = readPages<OwnOutput[]>(pages).data.toReversed()
    return show(
      'responseUtxoKeyImage',
      outputs.map((own) => ({ ...own, keyImage: monero.keyImageOf(own) })),
    )
  }
  const takeDecoys = (pages: readonly string[]) => void monero.decoys.push(...readPages<Decoy[]>(pages).data)

  return {
    walletID,
    addressOf: (coin: FurtherCoin) => accounts[coin].address,
    show,
    bindCode,
    answer,
    keyImages,
    takeDecoys,
  }
}
export type FurtherDevice = Awaited<ReturnType<typeof furtherDevice>>
