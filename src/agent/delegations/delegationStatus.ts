import { formatElapsed } from '#shared/text/elapsed.ts'
import type { Translate } from '#shared/text/translate.ts'
import { type Delegation, isDelegationActive } from './delegation.ts'

type DelegationPhase =
  'handed' | 'queued' | 'running' | 'done' | 'failed' | 'interrupted' | 'archived' | 'unknown' | 'unsure'

type DelegationTone = 'idle' | 'live' | 'ok' | 'bad' | 'unknown'
/** How the line from the assistant to the colleague is drawn. */
type DelegationWire = 'idle' | 'flying' | 'settled' | 'broken'

/** What is known of a delegation that a card names. */
export type DelegationLookup =
  | { state: 'loading' | 'missing' | 'error' }
  | {
      state: 'found'
      record: Delegation
      /** The relay can't be asked; this is what it said last. */
      stale?: boolean
    }

/** What a card says of a delegation; the texts are to be translated. */
export interface DelegationStatusView {
  phase: DelegationPhase
  label: string
  tone: DelegationTone
  wire: DelegationWire
  /** Why it stands like that; empty where there is nothing to explain. */
  reason: string
  live: boolean
  stale: boolean
  elapsedMs?: number
  note?: string
  noteLabel?: string
  receipts: number
}

const phases: Record<DelegationPhase, readonly [label: string, tone: DelegationTone]> = {
  handed: ['已派出', 'idle'],
  queued: ['排队中', 'idle'],
  running: ['进行中', 'live'],
  done: ['已完成', 'ok'],
  failed: ['失败', 'bad'],
  interrupted: ['被中断', 'bad'],
  archived: ['已归档', 'idle'],
  unknown: ['暂时读不到状态', 'unknown'],
  unsure: ['不确定送到没有', 'unknown'],
}

function delegationWire(phase: DelegationPhase, live: boolean): DelegationWire {
  if (phase === 'failed' || phase === 'interrupted') return 'broken'
  if (live || phase === 'handed') return 'flying'
  return phase === 'done' ? 'settled' : 'idle'
}

function viewOf(phase: DelegationPhase, more: Partial<DelegationStatusView> = {}): DelegationStatusView {
  const [label, tone] = phases[phase]
  const { live = false } = more
  return {
    phase,
    label,
    tone,
    wire: delegationWire(phase, live),
    reason: '',
    live,
    stale: false,
    receipts: 0,
    ...more,
  }
}

function delegationPhase({ status, outcome }: Delegation): DelegationPhase {
  if (status !== 'failed') return status
  return outcome === 'interrupted' ? 'interrupted' : 'failed'
}

export function delegationRecordView(record: Delegation, now: number, stale = false) {
  const { createdAt, note, receipts, status, updatedAt } = record
  const isActive = isDelegationActive(record)
  const end = isActive ? now : updatedAt || createdAt
  return viewOf(delegationPhase(record), {
    live: status === 'running' && !stale,
    stale,
    elapsedMs: Math.max(0, end - createdAt),
    receipts,
    ...(note && { note, noteLabel: isActive ? '最新进展' : '同事交回的结果' }),
  })
}

/** Nothing as long as nothing is known. */
export function delegationViewFromLookup(lookup: DelegationLookup, now: number) {
  switch (lookup.state) {
    case 'found':
      return delegationRecordView(lookup.record, now, lookup.stale)
    case 'missing':
      return viewOf('archived', {
        reason: '记录已经清理掉了——只有结束了的委派才会被清理，所以这件活已经结束',
      })
    case 'error':
      return viewOf('unknown', { reason: '连不上账号服务，这一刻查不到它的进度（不代表出了事）' })
    case 'loading':
      return undefined
  }
}

const deliveryReasons: Readonly<Record<string, string>> = {
  'queued-busy': '派发时对方正忙，这件活排在他手上那件事后面',
  'queued-app-closed': '派发时那台电脑的 App 没开着，开了就会自动开跑',
  queued: '派发时对方没说明原因（多半是那台电脑还是旧版本）',
  unconfirmed: '命令发过去没等到回答——很可能已经收下了，这边确认不了',
  failed: '这台电脑没能把任务送过去',
}

const deliveryPhases: Readonly<Record<string, DelegationPhase>> = {
  failed: 'failed',
  unconfirmed: 'unsure',
  started: 'handed',
}

/** How it stands for the card of the call that handed it over, which knows how the hand-over itself went. */
export function delegationView(delivery: string, lookup: DelegationLookup, now: number) {
  const known = delegationViewFromLookup(lookup, now)
  if (known && known.phase !== 'queued') return known
  const reason = ownValue(deliveryReasons, delivery) ?? ''
  return known ? { ...known, reason } : viewOf(ownValue(deliveryPhases, delivery) ?? 'queued', { reason })
}

/** Computers may write anything there, "constructor" included. */
const ownValue = <Value>(table: Readonly<Record<string, Value>>, key: string) =>
  Object.hasOwn(table, key) ? table[key] : undefined

export const delegationStateText = ({ label, stale }: DelegationStatusView, tr: Translate) =>
  stale ? `${tr(label)} · ${tr('状态暂时读不到')}` : tr(label)

/** Too short a time says nothing. */
export const elapsedText = ({ elapsedMs = 0 }: DelegationStatusView) =>
  elapsedMs >= 1000 ? formatElapsed(elapsedMs) : undefined
