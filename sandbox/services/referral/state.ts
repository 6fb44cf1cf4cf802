/*
 * Keeps an invented referral record for each account and turns its balance into credits. The
 * amounts live in the ledger alone: earningsOf sums it anew on each call, and redeemAll adds a
 * negative row that brings the balance to zero. Rows stay newest first, at the start by sorting
 * and later by adding at the front.
 */
import type { Account } from '../../core/account.ts'
import { stateOf } from '../../core/stateOf.ts'

interface Invitee {
  /** Empty when the account is gone. */
  username: string
  at: number
  rechargedRmb: number
}

interface LedgerRow {
  id: string
  kind: 'earn' | 'redeem'
  note?: string
  fromUsername?: string
  baseRmb: number
  ratePct: number
  amountCents: number
  createdAt: number
}

interface Referral {
  enabled: boolean
  iosVisible: boolean
  ratePct: number
  creditsPerYuan: number
  invited: Invitee[]
  ledger: LedgerRow[]
}

const dayMs = 86_400_000
/**
 * Invitees beyond these eight are numbered by position, from friend9 on.
 */
const names = ['shenqiao', 'xuzhao_studio', 'yunduo', '', 'muzi', 'linlan', 'hexu', 'qinghe']
/**
 * Repeated over the 42 invitees. Those with 0 get no ledger row, which leaves 35 earnings.
 */
const topUps = [300, 1000, 0, 50, 964, 100]

/** Two pages of friends, of whom most have paid something; part of it was redeemed long ago. */
export const referralOf = stateOf((_: Account): Referral => {
  const now = Date.now()
  const ratePct = 10
  const invited = Array.from({ length: 42 }, (_, i) => ({
    username: i < names.length ? names[i]! : `friend${i + 1}`,
    at: now - (i * 5 + 3) * dayMs,
    rechargedRmb: topUps[i % topUps.length]!,
  }))
  // Percent and fen cancel out: 10 percent of 300 yuan is 30 yuan, which is 300 * 10 = 3000 fen.
  const earnings = invited
    .filter(({ rechargedRmb }) => rechargedRmb > 0)
    .map(
      ({ username, at, rechargedRmb }, i): LedgerRow => ({
        id: `earn-${i}`,
        kind: 'earn',
        ...(username && { fromUsername: username }),
        baseRmb: rechargedRmb,
        ratePct,
        amountCents: rechargedRmb * ratePct,
        createdAt: at + dayMs,
      }),
    )
  const redeemed: LedgerRow = {
    id: 'redeem-0',
    kind: 'redeem',
    baseRmb: 0,
    ratePct: 0,
    amountCents: -150_00,
    createdAt: now - 9 * dayMs,
  }
  // The redemption of nine days ago lands third, behind earnings that are two and seven days old.
  const ledger = [redeemed, ...earnings].sort((a, b) => b.createdAt - a.createdAt)
  return { enabled: true, iosVisible: true, ratePct, creditsPerYuan: 100, invited, ledger }
})

const sum = (rows: readonly LedgerRow[]) => rows.reduce((total, { amountCents }) => total + amountCents, 0)

/** All in fen; what was redeemed stands in the ledger as a negative amount. */
export function earningsOf(account: Account) {
  const { ledger } = referralOf(account)
  const earned = sum(ledger.filter(({ kind }) => kind === 'earn'))
  const redeemed = -sum(ledger.filter(({ kind }) => kind === 'redeem'))
  return { earnedCents: earned, redeemedCents: redeemed, balanceCents: earned - redeemed }
}

/** Turns all earnings into credits, and says how many that were. */
export function redeemAll(account: Account) {
  const { balanceCents } = earningsOf(account)
  const { creditsPerYuan, ledger } = referralOf(account)
  // At 100 credits per yuan, one fen is one credit. The initial record earned 168,980 fen and
  // redeemed 15,000, so it yields 153,980 credits.
  const credits = Math.floor((balanceCents * creditsPerYuan) / 100)
  // Returns before anything is written, so an empty balance leaves no row in the ledger.
  if (credits <= 0) return 0
  account.credits += credits
  // This is the array that earningsOf sums. Its length is read before the row goes in, and it only
  // grows, so the ids don't repeat; the first is redeem-36.
  ledger.unshift({
    id: `redeem-${ledger.length}`,
    kind: 'redeem',
    baseRmb: 0,
    ratePct: 0,
    amountCents: -balanceCents,
    createdAt: Date.now(),
  })
  return credits
}
