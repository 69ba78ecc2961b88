import { CreateHDWalletHomePage as Base } from '../base/pages/wallet/CreateHDWalletHomePage'

export class CreateHDWalletHomePage extends Base {
  protected override renderIcon() {
    return null
  }
}
