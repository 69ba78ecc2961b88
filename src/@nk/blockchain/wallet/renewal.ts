import { _t, Alert } from '@core/globals'
import { addressOfHDNode, publicKeyOfHDNode } from '../chain/keys'
import { createCoinWithInfo } from '../chain/supportedCoins'
import type { BlockChainCoin } from '../coin/BlockChainCoin'
import { isMultiSigBTC } from '../coin/kinds'
import { HDWallet } from './HDWallet'

/** What a coin keeps when it gets another address. */
const kept = [
  'Name',
  'Symbol',
  'Decimal',
  'WalletID',
  'AddressIndex',
  'Remark',
  'Contract',
  'ContractAddress',
  'PropertyID',
  'InscriptionId',
  'Version',
] as const

/** Not what the backup code says: if somebody had changed that, no other phone would know the wallet's addresses. */
async function correctPasswordType(
  wallet: HDWallet,
  password: string,
  unverified: readonly BlockChainCoin[],
): Promise<void> {
  const leadsTo = async (type: string | null) => {
    const seed = wallet._getSeed(password, type)
    for (const coin of seed ? unverified : [])
      if ((await wallet.addressOf(coin, wallet._HDNodeForCoin(coin, seed!))) === coin.Address) return true
    return false
  }
  const { PIN, Passphrase } = HDWallet.tPasswordType
  const PasswordType = wallet.PasswordType === PIN ? Passphrase : PIN
  if (unverified.length === 0 || (await leadsTo(wallet.PasswordType)) || !(await leadsTo(PasswordType))) return
  if (wallet.updatePureProperty({ PasswordType })) wallet.PasswordType = PasswordType
}

/** Resolves with whether coins at addresses of a backup code gave way to others. */
export async function renew(wallet: HDWallet, password: string): Promise<boolean> {
  const unverified = wallet.HoldingChainCoin.filter((coin) => wallet.caveatOf(coin))
  await correctPasswordType(wallet, password, unverified)
  const seed = wallet._getSeed(password)
  if (!seed) throw new Error(_t('common.walletAccountPwIncorrect'))
  const renewed = new Map<BlockChainCoin, BlockChainCoin>()
  const foreign: BlockChainCoin[] = []
  const wrong: BlockChainCoin[] = []
  for (const old of wallet.HoldingChainCoin.filter(
    (coin) => coin.addressCaveat === 'outdated' || unverified.includes(coin),
  )) {
    const node = wallet._HDNodeForCoin(old, seed)
    const Address = await wallet.addressOf(old, node)
    if (old.BelongToWallet !== wallet) return false // the password was given to delete the wallet
    if (isMultiSigBTC(old) ? old.isSharedWith(String(publicKeyOfHDNode(node))) : Address === old.Address) continue
    const info = Object.fromEntries(kept.map((field) => [field, old[field]]))
    const coin = createCoinWithInfo({ ...info, KeyType: node?.KeyType, Address })
    // A backup doesn't say that the wallet was on Bitcoin's test network
    const isSameKey = old.Address === (await addressOfHDNode(node, 'Testnet3'))
    if (unverified.includes(old) && !isSameKey) wrong.push(old)
    if (old.isMultiKeyGasToken) foreign.push(old)
    else if (coin?.saveToDataBase()) renewed.set(old, coin)
  }
  await wallet.replaceCoins(renewed)
  if (unverified.length === 0) return false
  for (const coin of foreign) wallet.removeCoinFromWallet(coin)
  // A page may still be open with a coin that has given way
  const right = unverified.filter((coin) => !isMultiSigBTC(coin) && !wrong.includes(coin))
  wallet.trustAddresses(right.flatMap(({ Address }) => Address ?? []))
  const symbols = wrong.flatMap(({ Contract, ShowSymbol }) => (Contract ? [] : ShowSymbol))
  if (symbols.length > 0)
    Alert(_t('common.wrongInBackup'), _t('common.wrongInBackupMsg').replace('{}', symbols.join(', ')))
  return unverified.some((coin) => renewed.has(coin) || foreign.includes(coin))
}
