import {
  type Address,
  decodeFunctionData,
  type Hex,
  type PublicActions,
  type TestClient,
  toFunctionSelector,
} from 'viem'
import { contracts } from '../multisigEntries.ts'
import { contract } from './index.ts'

export async function placeMultisigContracts(
  client: Pick<TestClient, 'setCode'>,
  factory = 'MultisigFactory',
): Promise<void> {
  const { FactoryContractAddress, AccountMgrContractAddress } = contracts
  await client.setCode({ address: FactoryContractAddress, bytecode: (await contract(factory)).code })
  await client.setCode({ address: AccountMgrContractAddress, bytecode: (await contract('MultisigAccounts')).code })
}

/** Does what CREATE2 does on TRON, once a wallet has the creation of an account estimated (see `TronMultisigFactory`). */
export async function placeTronAccount(
  client: Pick<TestClient, 'setCode'> & Pick<PublicActions, 'readContract'>,
  { to, data }: { to: Address; data: Hex },
): Promise<void> {
  const { abi } = await contract('TronMultisigFactory')
  const creation = toFunctionSelector('createProxyWithNonce(address,bytes,uint256)')
  if (to !== contracts.FactoryContractAddress || !data.startsWith(creation)) return
  const { args } = decodeFunctionData({ abi, data })
  const address = await client.readContract({ abi, address: to, functionName: 'calculateProxyWithNonce', args })
  await client.setCode({ address: address as Address, bytecode: (await contract('MultisigAccount')).code })
}
