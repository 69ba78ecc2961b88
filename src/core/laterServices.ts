// The first screen does without these: `RedEvave.loadTools()` brings them
export { deFiBusinessUtil } from '@app/okuwallet/deFiBusinessUtil'
export { QRScanManager } from '@coldwallet/qr/analysis'
export { DefiPushMessageMgr } from '@function_module/push/DefiPushMessageMgr'
export { ADManager } from './ads'
export { metaFileSystem } from './metaFileSystem'
export { HttpDownloader, HttpUploader } from './transfer'
