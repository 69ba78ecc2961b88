// The first screen does without these: `RedEvave.loadTools()` brings them
export { ADManager } from '@core/ads'
export { metaFileSystem } from '@core/metaFileSystem'
export { HttpDownloader, HttpUploader } from '@core/transfer'
export { QRScanManager } from '@coldwallet/qr/analysis'
export { DefiPushMessageMgr } from '@function_module/push/DefiPushMessageMgr'
export { deFiBusinessUtil } from './okuwallet/deFiBusinessUtil'
