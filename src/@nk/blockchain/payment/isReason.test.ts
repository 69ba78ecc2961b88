import { expect, test } from 'vitest'
import { openWorld } from '@test/world'
import { isReason, isTooCheap } from './isReason'

await openWorld()
const linesOf = (text: string) => text.trim().split(/\n\s*/)

// As nodes and their servers say it
test.each(
  linesOf(`
    insufficient funds for gas * price + value: balance 1, tx cost 2, overshot 1
    max fee per gas less than block base fee
    replacement transaction underpriced
    intrinsic gas too low
    in-flight transaction limit reached for delegated accounts
    min relay fee not met, 100 < 226
    insufficient fee, rejecting replacement
    txn-mempool-conflict
    too-large-cluster
    66: insufficient priority
    failed to verify ZIP-317 transaction rules, transaction was not inserted to mempool: Unpaid actions is higher than the limit
    bad-txns-inputs-missingorspent
    mandatory-script-verify-flag-failed (Script evaluated without error but finished with a false stack element)
    dust
    SIGERROR
    TRANSACTION_EXPIRATION_ERROR
    CONTRACT_VALIDATE_ERROR
    Contract validate error : Validate TransferContract error, balance is not sufficient.
    Contract execute error : Out of energy
    Account resource insufficient error.
    Tapos check error.
    Transaction expired
    double spend
    invalid input
    signature verification failed
    1010: Invalid Transaction: Inability to pay some fees (e.g. account balance too low)
    tecUNFUNDED_PAYMENT: Insufficient XRP balance to send.
    Transaction simulation failed: SignatureFailure
    transaction gas limit too high (cap: 16777216, tx: 20000000)
    daily request count exceeded, request rate limited
    50/second request limit reached - reduce calls per second or upgrade your account
    Your app has exceeded its compute units per second capacity.
    too many requests
    No node is set for this network.`),
)('“%s” says why a payment wasn’t taken', (words) => {
  expect(isReason(words)).toBe(true)
})

test.each(
  linesOf(`
    already known
    nonce too low: next nonce 8, tx nonce 7
    Transaction nonce is too low. Try incrementing the nonce.
    txn-already-in-mempool
    Transaction outputs already in utxo set
    DUP_TRANSACTION_ERROR
    Dup transaction.
    Transaction already exists.
    P2P broadcast failed.
    Server busy.
    Transaction simulation failed: AlreadyProcessed
    tefPAST_SEQ: This sequence number has already passed.
    Invalid transaction: Type: Validation Code: SEQUENCE_NUMBER_TOO_OLD
    1010: Invalid Transaction: Transaction is outdated
    read timed out
    Connection refused
    NOT_ENOUGH_EFFECTIVE_CONNECTION
    SERVER_BUSY
    Internal error
    database is down
    error 500`),
)('after “%s” the network may have it', (words) => {
  expect(isReason(words)).toBe(false)
})

test.each([
  ['max fee per gas less than block base fee: address 0x1, maxFeePerGas: 1, baseFee: 7', true],
  ['transaction underpriced: gas tip cap 1, minimum needed 2', true],
  ['FeeTooLow, MaxFeePerGas too low', true],
  ['mempool min fee not met, 100 < 226', true],
  ['66: insufficient priority', true],
  ['replacement transaction underpriced', false],
  ['insufficient fee, rejecting replacement 7d: new feerate 0.1 <= old feerate 0.2', false],
  ['insufficient funds for gas * price + value', false],
  ['intrinsic gas too low', false],
  ['fee too low', false], // Monero, where a new payment may spend other outputs
])('after “%s” a higher fee helps: %s', (words, isCheap) => {
  expect(isTooCheap(words)).toBe(isCheap)
})
