import { filledText, finiteNumber, isRecord, readRows } from '#shared/records.ts'

/** Somebody who signed up through the user's link. */
export interface ReferralInvitee {
  /** Empty when that account is gone. */
  username: string
  at: number
  /** All their top-ups, in yuan. */
  rechargedRmb: number
}

/** What came in from a friend's top-up, or went out for credits. */
export interface ReferralLedgerRow {
  id: string
  kind: string
  note?: string
  fromUsername?: string
  /** The top-up's price, in yuan. */
  baseRmb: number
  ratePct: number
  /** In fen; below 0 for what went out. */
  amountCents: number
  createdAt: number
}

export interface ReferralSummary {
  enabled: boolean
  iosVisible: boolean
  link: string
  ratePct: number
  balanceCents: number
  earnedCents: number
  redeemedCents: number
  invitedCount: number
  ledgerCount: number
  /** How many credits a yuan of earnings buys. */
  creditsPerYuan: number
  /** What amounts are shown in outside of China. */
  currency?: string
  cnyPerUnit?: number
  /** The first page of each list. */
  invited: readonly ReferralInvitee[]
  ledger: readonly ReferralLedgerRow[]
}

const amount = (value: unknown) => finiteNumber(value) ?? 0

function readInvitee(row: unknown): ReferralInvitee | undefined {
  if (!isRecord(row)) return
  const { username, at, rechargedRmb } = row
  return { username: filledText(username) ?? '', at: amount(at), rechargedRmb: amount(rechargedRmb) }
}

function readLedgerRow(row: unknown): ReferralLedgerRow | undefined {
  if (!isRecord(row) || row.id === undefined) return
  const [note, fromUsername] = [row.note, row.fromUsername].map(filledText)
  return {
    id: String(row.id),
    kind: filledText(row.kind) ?? '',
    ...(note && { note }),
    ...(fromUsername && { fromUsername }),
    baseRmb: amount(row.baseRmb),
    ratePct: amount(row.ratePct),
    amountCents: amount(row.amountCents),
    createdAt: amount(row.createdAt),
  }
}

export const readInvitees = (rows: unknown) => readRows(rows, readInvitee)
export const readLedger = (rows: unknown) => readRows(rows, readLedgerRow)

export function readReferralSummary(value: unknown): ReferralSummary | undefined {
  if (!isRecord(value) || typeof value.enabled !== 'boolean') return
  const currency = filledText(value.currency)
  return {
    enabled: value.enabled,
    iosVisible: value.iosVisible === true,
    link: filledText(value.link) ?? '',
    ratePct: amount(value.ratePct),
    balanceCents: amount(value.balanceCents),
    earnedCents: amount(value.earnedCents),
    redeemedCents: amount(value.redeemedCents),
    invitedCount: amount(value.invitedCount),
    ledgerCount: amount(value.ledgerCount),
    creditsPerYuan: amount(value.creditsPerYuan),
    ...(currency && { currency }),
    cnyPerUnit: amount(value.cnyPerUnit),
    invited: readInvitees(value.invited),
    ledger: readLedger(value.ledger),
  }
}
