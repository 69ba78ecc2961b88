import { loadKeyCode } from '@nk/blockchain/chain/keyCode'

await loadKeyCode()
