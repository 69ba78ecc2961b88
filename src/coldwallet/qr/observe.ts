/*
 * Lets one phone show the addresses of its wallet as a code and another bind them as a watched
 * wallet. The writer collects the main coins of the wallet into a list of names and addresses
 * under a prefixed wallet id. The reader first checks the envelope in parseData;
 * localizationCSWalletQRCode then turns the parsed message into the coins to bind.
 */
import { fieldsOf, rowsOf, textOf } from '@core/fields'
import { _t, BlockchainDef } from '@core/globals'
import { chainOfMainTokenName } from '@nk/blockchain/chain/blockchainTools'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import { mainCoin, type WalletToBind } from './bind'
import type { Message, ParsedMessage } from './coder'
import { families, OBSERVED_WALLET, writeFrames } from './frame'
import { readEnvelope } from './payload'
import { COLD_FUNCTION, NorvikQRCodeAction } from './protocol'

/** A code names each by its key in lower case. */
const imported = ['BTC', 'ETH', 'RUDA', 'JXC', 'YCoin'] as const
/**
 * Wider than imported: a row named bch is written, but walletToObserve has no match for that name.
 */
const exported = [...imported, 'BCH', 'BCHA', 'LTC', 'BSV', 'XRP', 'NMC', 'TRX'] as const

/** Readers expect them, though no token is ever in them. */
const tokenLists = 'ERC20 ETHStable KRC20 RUDAStable JXRC20 JXStable YRC20 YChainStable BRC20 HRC20'.split(' ')

/**
 * Adds the prefix at most once: 12 becomes OBW-12, which stays as it is when passed again. An
 * empty id stays empty.
 */
const walletIDWithPrefix = (id: string) => (!id || id.startsWith(OBSERVED_WALLET) ? id : OBSERVED_WALLET + id)

/**
 * Being async, it reports a message of another function as a rejected promise, not as a direct
 * throw.
 */
async function walletToObserve({ function: name, data }: ParsedMessage): Promise<WalletToBind> {
  if (name !== COLD_FUNCTION.WALLET) throw new Error('Not wallet info data')
  const { walletID, customName, coinList } = fieldsOf(data)
  const tokenList = rowsOf(coinList).flatMap(({ token, address }) => {
    const key = imported.find((each) => each.toLowerCase() === token)
    const chain = chainOfMainTokenName((key && BlockchainDef.COIN_NAME[key]) ?? '')
    // A row for which mainCoin gives nothing becomes an empty list, which flatMap drops without
    // failing the other rows.
    return mainCoin(textOf(walletID), chain || null, address) ?? []
  })
  return { walletType: 'OB', walletName: textOf(customName) || _t('common.obWallet'), tokenList }
}

/** The addresses of a wallet and nothing secret, for a phone that only watches. */
export const obWalletQRCoder = {
  CODEC_VERSION: families.observe.version,

  encodeWalletAccountToObserver(version: number, wallet: WalletAccount | null | undefined): string[] {
    if (!wallet || version !== families.observe.version) return []
    const walletID = walletIDWithPrefix(wallet.UID)
    // Tokens are skipped, as are main coins whose name is not among the exported ones.
    const coinList = wallet.HoldingChainCoin.flatMap(({ isGasToken, Name, ShowAddress }) => {
      const key = isGasToken && exported.find((each) => BlockchainDef.COIN_NAME[each] === Name)
      return key ? { token: key.toLowerCase(), address: ShowAddress } : []
    })
    // Yields members such as ERC20TokenList, each with an empty list.
    const tokens = Object.fromEntries(tokenLists.map((list) => [`${list}TokenList`, []]))
    const data = { walletType: 'OB', walletID, customName: wallet.Name, coinList, ...tokens }
    return writeFrames(families.observe, JSON.stringify({ function: COLD_FUNCTION.WALLET, data }), { walletID })
  },

  parseData({ version, walletType, rawStr }: Message): ParsedMessage | null {
    // Accepts any version but 0; the result is then given the family's own version.
    const envelope = version && walletType === 'OB' ? readEnvelope(rawStr) : null
    const action = envelope?.function === COLD_FUNCTION.WALLET ? NorvikQRCodeAction.BindOBWallet : undefined
    return envelope && { ...envelope, action, version: families.observe.version, walletType: 'OB' }
  },

  // Decides by the wallet type inside the data, which the encoder writes there, and gives null for
  // other messages.
  localizationCSWalletQRCode: (message: ParsedMessage): Promise<WalletToBind> | null =>
    fieldsOf(message.data).walletType === 'OB' ? walletToObserve(message) : null,
}
