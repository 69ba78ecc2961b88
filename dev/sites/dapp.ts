import { BrowserProvider, parseEther } from 'ethers'
import { createWalletClient, custom, type EIP1193Provider } from 'viem'
import { mainnet } from 'viem/chains'
import { button, report } from './controls.ts'
import { SHOP } from './receivers.ts'

// A DApp that knows the wallet only through two common libraries

declare const ethereum: EIP1193Provider

const signer = () => new BrowserProvider(ethereum).getSigner()
const client = () => createWalletClient({ chain: mainnet, transport: custom(ethereum) })

async function payWithViem(ether: string) {
  const [account] = await client().requestAddresses()
  return client().sendTransaction({ account: account!, to: SHOP, value: parseEther(ether) })
}

button('Connect with ethers', async () => (await signer()).address)
button('Connect with viem', async () => (await client().requestAddresses()).join() || 'no account')
button('Pay with ethers', async () => {
  const { hash } = await (await signer()).sendTransaction({ to: SHOP, value: parseEther('0.25'), data: '0xc0ffee' })
  return hash
})
button('Pay with viem', () => payWithViem('0.5'))
button('Two at once', async () => {
  await Promise.all([report('First', payWithViem('0.1')), report('Second', payWithViem('0.2'))])
})
