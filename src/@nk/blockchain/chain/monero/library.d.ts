declare module '@mymonero/mymonero-monero-client' {
  /** What the wallet uses of the Monero core. The members of `Module` take and give JSON text. */
  export interface Bridge {
    readonly Module: {
      prepareTx(request: string): string
      createAndSignTx(decoys: string): string
    }
    generateKeyImage(
      txKey: string,
      privateView: string,
      publicSpend: string,
      privateSpend: string,
      index: number,
    ): string
    addressAndKeysFromSeed(
      seed: string,
      network: 'MAINNET',
    ): Record<'address' | 'publicViewKey' | 'privateViewKey' | 'publicSpendKey' | 'privateSpendKey', string>
  }
  export default function start(): Promise<Bridge>
}
