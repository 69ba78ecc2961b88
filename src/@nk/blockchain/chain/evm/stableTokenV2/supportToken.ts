import type { NewRecord } from '@store/storeMgr'
import { SupportNorvikDAduriRC20Token } from '../supportToken'

type Catalogued = NewRecord<'EthTestSupportStableTokenV2Mgr'>

/** A contract of version 2 that the user has added. Import it as `SupportNorvikStableTokenV2` beside that of version 1. */
export abstract class SupportNorvikStableToken extends SupportNorvikDAduriRC20Token<Catalogued> {
  get Version(): number {
    return 2
  }
  get isStableToken(): boolean {
    return true
  }

  protected override setDefaults(): void {
    super.setDefaults()
    Object.assign(this, { Name: 'StableTokenV2', Symbol: 'NKSTV2' })
  }
  override get ShowName(): string {
    return this.Name || 'NK Stable Token V2'
  }
  override get TokenInfo() {
    return { ...super.TokenInfo, Version: this.Version }
  }
  protected override record(): Catalogued | null {
    const common = super.record()
    return common && { ...common, Version: this.Version }
  }
}
