import { BigNumber } from '@core/bigNumber'
import { Tools } from '@core/tools'
import type { NewRecord } from '@store/storeMgr'
import type { OKUOutput, OKUSignedTransaction, OKUTarget } from '../../../../../platform/okuSignature'
import type { SignedAnswer } from '../../../coin/BlockchainTransaction'
import { type Source, take } from '../../../model'
import type { KeyNode } from '../../keys'
import { sumOf, TransactionBTC } from '../../utxo/TransactionBTC'
import { DOVUruvUtil } from '../DOVUruvUtil'
import { OKUSignatureLib } from '../okuSignature'
import { CrystalOKUUTXO, toLibraryInput } from './CrystalOKUUTXO'
import type { DOVUruvOKU } from './DOVUruvOKU'

/** The library doesn't say which output is the change. Codes may have an address in capitals. */
const isFor = (target: OKUTarget, { OwnerAddress, Satoshis }: OKUOutput) =>
  Tools.isSameAddress(target.address, OwnerAddress) && ('isPayAll' in target || target.amount === Satoshis)

type TransactionRecord = NewRecord<'TransactionOKUMgr'>

/** Offers all spendable outputs until it is signed: then the signature library chooses among them and settles the fee. */
export class TransactionOKU extends TransactionBTC {
  declare Coin: DOVUruvOKU | null
  declare KeyType: number
  declare Version: number

  protected override setDefaults(): void {
    super.setDefaults()
    this.KeyType = 0
    this.Version = 1
  }
  override initWithSourceData(source: Source<TransactionRecord>): void {
    super.initWithSourceData(source)
    take(this as TransactionOKU, source, 'KeyType', 'Version')
  }

  // The chain's record names the class of all crystals
  override get InputCrystals(): CrystalOKUUTXO[] {
    return super.InputCrystals as CrystalOKUUTXO[]
  }
  override set InputCrystals(list: CrystalOKUUTXO[]) {
    super.InputCrystals = list
  }
  override get OutputCrystals(): CrystalOKUUTXO[] {
    return super.OutputCrystals as CrystalOKUUTXO[]
  }
  override set OutputCrystals(list: CrystalOKUUTXO[]) {
    super.OutputCrystals = list
  }

  /** The height decides whether the key type may sign, and in which version. */
  async checkKeyTypeValidAndRenewTxVersion(): Promise<this> {
    const height = await this.askForHeight()
    if (!DOVUruvUtil.isBlockNumberSupportOKUKeyType(height, this.KeyType))
      throw new Error(DOVUruvUtil.keyTypeRefusal(height, this.KeyType))
    this.Version = DOVUruvUtil.txVersionOfBlockNumber(height)
    return this
  }

  override get claims(): readonly string[] {
    return this.Hash ? super.claims : []
  }
  /** Without the change that an earlier signature has added. */
  private get targets(): OKUTarget[] {
    return this.OutputCrystals.filter(({ Change }) => !Change).map(({ OwnerAddress, Satoshis, isPayAll }) => {
      const address = OwnerAddress ?? ''
      return isPayAll ? { address, isPayAll } : { address, amount: Satoshis }
    })
  }

  /** Follows once it is known what it spends. */
  override async checkBeforeSigning(): Promise<void> {}
  override async constructTransaction(node: KeyNode): Promise<this> {
    const { keys } = await DOVUruvUtil.okuKeysOfNode(node)
    const result = await new OKUSignatureLib().createTransaction(
      this.targets,
      this.InputCrystals.map(toLibraryInput),
      DOVUruvUtil.rnKeyToLibKey(keys),
      {
        pubKeyPos: this.Coin?.PublicKeyPos ?? null,
        feeRate: BigNumber(this.FeeRate).times(1000).toFixed(),
        version: this.Version,
      },
    )
    if (result.error) throw new Error(result.message)
    const settled = this.settledBy(result.data)
    // Only now it is known what it spends
    await this.Coin?.checkValues(settled.InputCrystals)
    return Object.assign(this, settled, { TxFee: String(result.data.TxFee) })
  }

  /** Which of the offered outputs a signed transaction spends, and which of its own are change. */
  private settledBy({ RawTxData, Hash, InputCrystals, OutputCrystals }: Omit<OKUSignedTransaction, 'TxFee'>) {
    const unpaid = this.targets
    const spent = new Set(InputCrystals.map((crystal) => new CrystalOKUUTXO(crystal).claim))
    return {
      RawTxData,
      Hash,
      InputCrystals: this.InputCrystals.filter(({ claim }) => spent.has(claim)),
      OutputCrystals: OutputCrystals.map((output) => {
        const target = unpaid.findIndex((wanted) => isFor(wanted, output))
        if (target >= 0) unpaid.splice(target, 1)
        return new CrystalOKUUTXO({ ...output, TransactionHash: Hash, Change: target < 0 })
      }),
    }
  }

  override async contextForSigner() {
    const { inputsForDevice } = await import('../signedOutside')
    this.InputCrystals = await inputsForDevice(this)
    return { keyType: this.KeyType, version: this.Version }
  }
  /** The device chooses the inputs and settles the fee, as the library does here. */
  protected override async readSigned({ txHex }: SignedAnswer): Promise<Source> {
    const result = await new OKUSignatureLib().decodeTransaction(txHex)
    if (result.error) throw new Error(result.message)
    const signed = this.settledBy(result.data)
    const { InputCrystals: inputs, OutputCrystals: outputs } = signed
    if (inputs.length !== result.data.InputCrystals.length) throw new Error('It spends other outputs.')
    const change = outputs.filter(({ Change }) => Change)
    const isPaid = outputs.length - change.length === this.targets.length
    if (!isPaid || change.some(({ OwnerAddress }) => OwnerAddress !== this.FromAddress))
      throw new Error('It pays other amounts or receivers.')
    const fee = sumOf(inputs).minus(sumOf(outputs))
    const { usualFee } = await import('../signedOutside')
    // Fees come from an estimate of the size, and change too small to keep joins them
    if (fee.lt(0) || fee.gt((await usualFee(this, inputs)).times(2))) throw new Error('It pays another fee.')
    await this.Coin?.checkValues(inputs)
    return { ...signed, TxFee: fee.toFixed() }
  }
}
