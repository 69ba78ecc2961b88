import { type Address, erc20Abi } from 'viem'
import { expect, onTestFinished, test, vi } from 'vitest'
import { type HashRequest, RequestCSSignAdminActionTXPage } from '@app/base/pages/csWallet/SignHashQRPage'
import { SendAdminActionPage } from '@app/base/pages/stableToken/v2/actionPages'
import { nextStep } from '@app/base/pages/stableToken/v2/actions'
import { PrintTokenPage } from '@app/base/pages/stableToken/v2/forms'
import type { Page } from '@app/base/ui/BasePage'
import { UIMgr } from '@app/base/ui/navigation/navigation'
import { AppConfig, type AlertButton, BlockchainDef, install, RedEvave } from '@core/globals'
import { NSTV2AdminActionStage as stages } from '@nk/blockchain/chain/evm/stableTokenV2/action'
import type { NorvikStableTokenV2 } from '@nk/blockchain/chain/evm/stableTokenV2/token'
import { SETTLED } from '@nk/blockchain/chain/evm/transaction'
import { createCoinWithInfo } from '@nk/blockchain/chain/supportedCoins'
import type { WalletAccount } from '@nk/blockchain/wallet/WalletAccount'
import { furtherEvmServers } from '../../dev/evmServer/further.ts'
import type { Server } from '../../dev/servers.ts'
import { bindCard, type CardPhone, openCards } from '../cards'
import { coldDevice } from '../peers/coldDevice'
import { issuedCard } from '../peers/keyCard'
import { scan } from '../scan'
import { BuildWithTokens, paths } from './furtherEvm'

vi.mock('antd-mobile', () => ({})) // its styles need a bundler
vi.stubGlobal('window', globalThis)

const receiver = `0x${'c0'.repeat(20)}` as Address
const device = coldDevice(3)

/** A page as if it were on top. */
function open<P extends Page & { state: object }>(page: P): P {
  const setState = (state: object) => Object.assign(page, { state: { ...page.state, ...state } })
  return Object.assign(page, {
    didMount: true,
    setState,
    refreshPage() {},
    runInCurrentScene: (run: () => void) => run(),
  })
}

/** The parameters of the page that opens next. */
async function nextPage(route: string, run: () => unknown) {
  const push = vi.spyOn(UIMgr, 'push').mockClear().mockReturnValue()
  run()
  await vi.waitFor(() => expect(push).toHaveBeenCalledWith(route, expect.anything()), 30_000)
  return push.mock.lastCall![1] as never
}

interface Signer {
  bind(phone: CardPhone): Promise<WalletAccount>
  /** Gives the parameters of the page that sends. */
  sign(confirm: () => void): Promise<never>
}
const signers: Record<string, Signer> = {
  'an offline device': {
    bind() {
      const coin = { Name: BlockchainDef.COIN_NAME.ETH_Test, Address: device.addresses.ETH }
      return RedEvave.WalletMgr.importColdStorageWallet({ ...device, qrCodeVersion: 3, tokenList: [coin] })
    },
    async sign(confirm) {
      const request: HashRequest = await nextPage('RequestCSSignAdminActionTXPage', confirm)
      // Devices have no number for the test chain, the only one with such tokens. Ethereum's has the same key
      const coin = Object.create(request.coin, { BelongToChain: { value: 'Ethereum' } })
      const page = new RequestCSSignAdminActionTXPage({ ...request, coin })
      const answer = scan(device.answer([...page.qrCodeList]))!
      return nextPage('NKSTV2SendAdminActionPage', () => page['_dealTheQRCodeReturn'](answer))
    },
  },
  'a card': {
    bind: (phone) => bindCard(phone, issuedCard(phone.server, { coins: ['ETHTest'] })),
    sign: (confirm) => nextPage('NKSTV2SendAdminActionPage', confirm),
  },
}

test.each(Object.entries(signers))('%s signs a print, which is lost and handed in again', async (_, signer) => {
  const servers = furtherEvmServers({ faucet: true })
  onTestFinished(servers.close)
  const evm = servers.chains[paths.Ethereum_Test]
  const line = vi.fn<Server>(evm.handle)
  const wallet = await signer.bind(
    await openCards(new BuildWithTokens(['Ethereum_Test', 'Ethereum']), { [paths.Ethereum_Test]: line }),
  )
  const [gasCoin] = wallet.HoldingChainCoin
  Object.assign(gasCoin!.RunInNetwork!.Network!, { RequestInterval: 0 })
  const info = AppConfig.supportETHStableTokenTestInfoList.find((one) => 'Version' in one && one.Version === 2)
  const { WalletID, Address } = gasCoin!
  const token = createCoinWithInfo({ ...info, WalletID, Address }) as NorvikStableTokenV2
  wallet.insertCoinToWallet(token)
  await token.getBalance()
  await token.SupplyAdmin.checkAdminRoleData()

  const alerts: string[] = []
  const Alert = (title: string, _message?: string, buttons: AlertButton[] = []) => {
    alerts.push(title)
    buttons.at(-1)?.onPress?.()
  }
  install({ Alert })
  const popTo = vi.spyOn(UIMgr, 'popTo').mockReturnValue()
  async function sendFrom(params: { Transaction: never }) {
    const page = open(new SendAdminActionPage(params as never))
    page.setState({ WillSendTransaction: params.Transaction })
    popTo.mockClear()
    page._onSendTransactionButtonClicked()
    await vi.waitFor(() => expect(popTo.mock.lastCall?.[0]).toBe('NKSTV2SupplyAdminHomePage'), 30_000)
  }

  const form = open(new PrintTokenPage({ token } as never))
  await form.autoInitTxParams()
  form.setState({ inputAmount: '2.5', inputAddress: receiver })
  const signed = await signer.sign(() => form._createAndSignTransaction())
  line.mockImplementation((path, ...request) =>
    /send/i.test(path) ? new Response(null, { status: 502 }) : evm.handle(path, ...request),
  )
  await sendFrom(signed)
  line.mockImplementation(evm.handle)

  const action = token.SupplyAdmin.Actions[0]!
  action.ActionTx!.Time -= 600_000
  expect((await action.updateActionState()).Stage).toBe(stages.SendActionTx)
  await sendFrom(await nextPage('NKSTV2SendAdminActionPage', nextStep(form, action)!.run))
  await evm.mine(SETTLED)
  expect((await action.updateActionState()).Stage).toBe(stages.ActionTxConfirmed)
  expect([token.SupplyAdmin.Actions, nextStep(form, action)]).toEqual([[action], null])
  expect(alerts).toEqual(['No clear answer', 'Please check'])
  const balanceOf = { abi: erc20Abi, address: token.ContractAddress as Address, functionName: 'balanceOf' } as const
  expect(await (await evm.client()).readContract({ ...balanceOf, args: [receiver] })).toBe(2_500_000n)
})
