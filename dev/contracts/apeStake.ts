import { type Address, parseEther } from 'viem'
import { type Node, place } from './place.ts'

export interface StakePool {
  factory: Address
  token: Address
}

/** A pool in which others have staked a million tokens. It pays 100 an hour, of which the service keeps 5 %. */
export async function placeStakePool(node: Node, { factory, token }: StakePool): Promise<void> {
  const call = await place(node, 'StakeFactory', factory)
  await call('setUp', token, 500, parseEther('1000000'), parseEther('100'))
}
