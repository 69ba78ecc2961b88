import { reasonOf, Tools } from '@core/tools'
import { BlockchainTools } from '@nk/blockchain/chain/abiTools'
import { method } from '@nk/blockchain/chain/evm/abi'
import { NorvikDAduriContractCall, type NorvikDAduriContractTransaction } from '@nk/blockchain/chain/evm/contractTx'
import { NorvikDAduriRC20Token } from '@nk/blockchain/chain/evm/rc20'
import type { BlockChainCoin } from '@nk/blockchain/coin/BlockChainCoin'

export const ZERO_ADDRESS = `0x${'0'.repeat(40)}`

/** What the contract of wrapped OKU has beside ERC-20. Deadlines are in seconds, signatures r, s and v. */
export const ETokenOkuAbi = [
  method('burn', 'uint256 amount', ''),
  method('permitMint', 'address to, uint256 amount, uint256 nonce, uint256 deadline, bytes signature', ''),
  method(
    'batchPermitMint',
    'address[] to, uint256[] amounts, uint256[] nonces, uint256[] deadlines, bytes[] signatures',
    '',
  ),
]

/** A call of the token's contract from the token's own address. Null, after a log line, when it can't be made. */
export function callOfToken(
  token: BlockChainCoin | null,
  name: 'permitMint' | 'batchPermitMint',
  values: readonly unknown[],
): NorvikDAduriContractCall | null {
  try {
    if (!token?.isNorvikDAduriToken || !token.ContractAddress) throw new Error('no token of an EVM chain')
    if (values.flat().some((value) => value === null)) throw new Error('input data null')
    const receivers = [values[0]].flat()
    if (!receivers.every((to) => Tools.isSameAddress(String(to), token.Address)))
      throw new Error('a mint for a stranger')
    const { WalletID, ContractAddress, Address, Symbol, Decimal } = token
    return new NorvikDAduriContractCall({
      Coin: token,
      WalletID: WalletID ?? undefined,
      Time: Date.now(),
      FromAddress: Address ?? undefined,
      ToAddress: ContractAddress,
      isLocalSendTx: true,
      ContractAddress,
      TokenSymbol: Symbol,
      TokenDecimal: Decimal,
      ContractData: BlockchainTools.encodeAbiMethodData(ETokenOkuAbi, name, values),
    })
  } catch (error) {
    console.log(`create ${name} tx error: ${reasonOf(error)}`)
    return null
  }
}

/**
 * Burns an amount in the smallest unit. Like any payment it is in the history before it goes out: as the transfer to nobody
 * that the chain lists. Null when the token can't pay it.
 */
export function burnBy(token: BlockChainCoin, amount: string): NorvikDAduriContractTransaction | null {
  if (!(token instanceof NorvikDAduriRC20Token)) return null
  const data = BlockchainTools.encodeAbiMethodData(ETokenOkuAbi, 'burn', [amount])
  return token.createNewTransaction(ZERO_ADDRESS, amount, 0, 0, data)
}

/** What a call of `burn` burns, in the smallest unit; null for any other data. */
export function burntAmount(data: string | null | undefined): string | null {
  try {
    return String(BlockchainTools.decodeAbiMethodData(ETokenOkuAbi, 'burn', data ?? '')![0])
  } catch {
    return null
  }
}
