/** `state` is one of `OtaBluetoothTransState`. `data` is the percentage of a progress, or why a file has failed. */
export interface TransferEvent {
  readonly state: number
  readonly error?: boolean
  readonly data?: unknown
}

/** Bluetooth Classic, by which firmware travels to an offline device. Only a native shell on Android has it. */
export interface Bluetooth20NativeModule {
  readonly isSupported: boolean
  /** Where the module reports how link and file fare. The last call counts. */
  reportTo(listener: (event: TransferEvent) => void): void
  startBlue(callback: (answer: { error: boolean }) => void): void
  /** `error` is false once the access point is found. The outcome is reported as an event. */
  connectToDevice(name: string, callback: (answer?: { error?: boolean } | null) => void): void
  sendMsg(text: string): void
  /** @param path of a file in the `fileStore` */
  sendRNFile(path: string, md5: string, blockSize: number): void
  close(): void
}

export const btClassic: Bluetooth20NativeModule = {
  isSupported: false,
  reportTo() {},
  startBlue: (callback) => callback({ error: true }),
  connectToDevice: (_name, callback) => callback({ error: true }),
  sendMsg() {},
  sendRNFile() {},
  close() {},
}
