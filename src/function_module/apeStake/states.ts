import type { BlockchainTransaction } from '@nk/blockchain/coin/BlockchainTransaction'

/** What each transaction reports on its way: before its pre-send step, its signing, its broadcast, and after that. */
export const steps = {
  register: ['SyncingBeforeSendRegisterAccountTx', 'SigningRegisterAccountTx', 'SendingRegisterTx', 'SendedRegisterTx'],
  approve: [
    'SyncingBeforeSendApprovalTx',
    'SigningStakeTokenApprovalTx',
    'SendingStakeTokenApprovalTx',
    'SendedStakeTokenApprovalTx',
  ],
  stake: ['SyncingBeforeSendStakeTokenTx', 'SigningStakeTokenTx', 'SendingStakeTokenTx', 'SendedStakeTokenTx'],
  claim: ['SyncingBeforeSendClaimTokenTx', 'SigningClaimTokenTx', 'SendingClaimTokenTx', 'SendedClaimTokenTx'],
  withdraw: ['SyncingBeforeSendWithdrawTx', 'SigningWithdrawTx', 'SendingWithdrawTx', 'SendedWithdrawTx'],
} as const

export type StakeAction = keyof typeof steps

/** An action's last report once its transaction is broadcast. It may not be mined yet. An approval is part of a stake. */
export const successes = {
  register: 'RegisterActionSuccess',
  stake: 'StakeTokenSuccess',
  claim: 'ClaimTokenSuccess',
  withdraw: 'WithdrawSuccess',
} as const satisfies Record<Exclude<StakeAction, 'approve'>, string>

const questions = [
  'WaitingForUserAuthorizeCreateAccount',
  'WaitingForUserAuthorizeApproved',
  /** The last call of this kind may have been carried out, though the user has read no success. */
  'WaitingForUserAuthorizeRepeat',
  /** Another transaction of the address waits under the same nonce. */
  'WaitingForUserAuthorizeReplace',
  /** Only now is it known what the transaction may cost, and the password is known already. */
  'WaitingForUserAuthorizeCost',
] as const

const notices = [
  'Idle',
  'SyncingBalance',
  'CheckStakeTokenApproved',
  'CheckedStakeTokenApproved',
  'UserCancel',
  ...Object.values(steps).flat(),
  ...Object.values(successes),
] as const

export type StakeQuestion = (typeof questions)[number]
export type StakeNotice = (typeof notices)[number]
type State = StakeQuestion | StakeNotice | 'Error'

export const UserStakeApeState = Object.fromEntries(
  [...notices, ...questions, 'Error'].map((state) => [state, state]),
) as { readonly [Name in State]: Name }

/** In wei: what an action wants to find for its fee. */
export const GAS_RESERVE = '10000000000000000'

/** The wallet's password, or what asks for it once the first transaction's fee is known. Null: the user says no. */
export type StakePassword = string | ((transaction: BlockchainTransaction) => Promise<string | null>)

/** The last call of its kind. What became of it may not be known yet. */
export interface UnansweredCall {
  readonly Hash: string
  readonly Nonce: number
  readonly RawTxData: string | null
  /** Of its broadcast. */
  readonly Time: number
  /** In the token's smallest unit; a claim has none. */
  readonly Amount: string | null
  /** The user has read that it was sent. */
  readonly isTold?: true
}

/** What a question is about. */
export interface StakeMatter {
  readonly earlier?: UnansweredCall
  readonly transaction?: BlockchainTransaction
  /** What comes after a yes: a stake may need two transactions. */
  readonly next?: StakeNotice
}

export type StakeReport =
  | [state: StakeNotice, detail?: undefined, extra?: undefined]
  | [state: StakeQuestion, answer: (isAgreed: boolean) => void, matter?: StakeMatter]
  /** An uncertain failure is no refusal: the transaction may be on its way. */
  | [state: 'Error', message: string, extra?: { readonly isUncertain: true }]

export type StakeListener = (...report: StakeReport) => void
