import { tour } from '../../tour'

const phone = () => ({ servers: { '/node': () => ({ result: '56' }) } })

tour('menus, tools and network lines', phone, async function* ({ page, top, open, back, each, makeWallet }) {
  yield* each(['WalletSettingPage'], ['CommonSettingPage'], ['ToolsPage'], ['SettingQRSizePage'])
  yield* each(['SettingSmallFilterPage'], ['AboutUsPage'], ['AboutUsPage', { showDebugMsg: true }])
  yield* each(['OnlineServerPage'], ['HelpPage'], ['ShoppingPage'], ['BSVAddressConverterPage'])
  for (const tool of ['qrCodeGeneratePage', 'BCHAddressConverterPage'] as const) {
    await open(tool)
    await top.getByRole('textbox').fill('1BpEi6DfDAUFd7GtittLSdBeYJvcoaVggu')
    yield tool
    await back()
  }
  yield* each(['SettingAppBlockchainNetworkPage'])

  await makeWallet()
  await open('SettingNetworkPage')
  await top.locator('.add').click()
  await top.getByRole('textbox').fill(new URL('/node/v3/0123456789abcdef0123456789abcdef', page.url()).href)
  yield 'own node'
  await top.locator('.add-rpc > button').click()
  await page.locator('.adm-dialog-button').last().waitFor()
  yield 'unknown chain'
  await page.locator('.adm-dialog-button').last().click()
  await top.locator('.popup').waitFor({ state: 'detached' })
  await top.locator('.adm-swipe-action-actions button').focus()
  yield 'lines of a wallet'
})
