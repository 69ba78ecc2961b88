import type { TestClient } from 'viem'
import { multisigEntry } from '../multisigEntry.ts'
import { contract } from './index.ts'

export async function placeMultisigContracts(client: Pick<TestClient, 'setCode'>): Promise<void> {
  const { FactoryContractAddress, AccountMgrContractAddress } = multisigEntry
  await client.setCode({ address: FactoryContractAddress, bytecode: (await contract('MultisigFactory')).code })
  await client.setCode({ address: AccountMgrContractAddress, bytecode: (await contract('MultisigAccounts')).code })
}
