import { Button } from 'antd-mobile'
import { CircleX } from 'lucide-react'
import { useEffect, useId, useRef, useState } from 'react'
import { _t } from '@core/globals'
import { SECOND } from '@core/spans'
import type { Verified } from '@nk/blockchain/chain/evm/network'
import type { NetworkConfig } from '@nk/blockchain/network/ChainNetworkDescriptor'
import { useDelay, usePage } from '../../ui/BasePage'
import { IconButton, TextInputA } from '../../ui/controls'
import { Sheet } from '../../ui/sheets'
import { networkName } from './lines'
import { type Choice, choices, ethLines, outcomeOf } from './rpcOutcome'

const TEST_LIMIT = 8 * SECOND

const nameOf = (choice: Choice): string =>
  choice === 'Auto' ? _t('settingNetworkPage.autoSelectNetwork') : networkName(choice)

/** Asks for the address of an Ethereum node, tests it and hands the line over. The page closes it. */
export function AddRpcView({ addedRpcCallback }: { addedRpcCallback(config: NetworkConfig): void }) {
  const page = usePage()
  const delay = useDelay()
  const id = useId()
  const [rpcUrl, setRpcUrl] = useState('')
  const [choice, setChoice] = useState<Choice>('Auto')
  /** Whichever comes first, the answer or the end of the time, clears it. A late answer never counts for a later test. */
  const runningTest = useRef<object | null>(null)
  useEffect(
    () => () => {
      runningTest.current = null
      page.hideActivityToast()
    },
    [page],
  )

  const ETHNetwork = ethLines()
  const hide = () => page.hideActivityToast()
  const ok = { text: _t('settingNetworkPage.ok'), style: 'cancel', onPress: hide } as const
  const line = (network: string) => ({ network, type: ETHNetwork.DATA_TYPE.Rpc!, rpcUrl })

  function onConfirmAddRpcButtonClicked() {
    if (!rpcUrl.startsWith('http'))
      return page.showAlert(_t('settingNetworkPage.invalidRpcUrl'), _t('settingNetworkPage.invalidRpcUrlMsg'), ok)
    const test = (runningTest.current = {})
    page.showActivityToast(_t('settingNetworkPage.testingRpcUrl'))
    const cancelLimit = delay(() => {
      runningTest.current = null
      page.changeActivityToastText(_t('settingNetworkPage.testingRpcTimeout'))
      delay(hide, 1300)
    }, TEST_LIMIT)
    new ETHNetwork(line(choice === 'Auto' ? 'Mainnet' : choice)).verifyNetwork((verified) => {
      if (runningTest.current !== test) return
      runningTest.current = null
      cancelLimit()
      onVerified(verified)
    })
  }

  function onVerified(verified: Verified) {
    if (!verified.isRpcValid)
      return page.showAlert(_t('settingNetworkPage.rpcUrlTestFail'), _t('settingNetworkPage.rpcUrlTestFailMsg'), ok)
    const { network, question } = outcomeOf(choice, verified)
    const handOver = () => {
      hide()
      addedRpcCallback({ ...line(network), chainId: verified.rpcChainID })
    }
    if (!question) return handOver()
    page.showAlert(
      _t(`settingNetworkPage.${question[0]}`),
      `${_t(`settingNetworkPage.${question[1]}`)} (Chain ID ${verified.rpcChainID})`,
      { ...ok, text: _t('settingNetworkPage.cancelAddRpc') },
      { text: _t('settingNetworkPage.addRpcAnyWay'), onPress: handOver },
    )
  }

  return (
    <Sheet title={_t('settingNetworkPage.inputRpcInfo')}>
      <div className="add-rpc">
        <TextInputA
          autoFocus
          inputMode="url"
          autoCapitalize="none"
          autoComplete="off"
          autoCorrect="off"
          label={_t('settingNetworkPage.rpc')}
          placeholder={_t('settingNetworkPage.inputRpcHolder')}
          value={rpcUrl}
          onChangeText={(text) => setRpcUrl(text.trim())}
          end={
            rpcUrl && <IconButton icon={CircleX} label={_t('settingNetworkPage.clear')} onPress={() => setRpcUrl('')} />
          }
        />
        <div className="card field">
          <small>
            <label htmlFor={id}>{_t('settingNetworkPage.networkName')}</label>
          </small>
          <select id={id} value={choice} onChange={({ target }) => setChoice(target.value as Choice)}>
            {choices.map((one) => (
              <option key={one} value={one}>
                {nameOf(one)}
              </option>
            ))}
          </select>
        </div>
        <Button block color="primary" onClick={onConfirmAddRpcButtonClicked}>
          {_t('settingNetworkPage.confirmAddRpc')}
        </Button>
      </div>
    </Sheet>
  )
}
