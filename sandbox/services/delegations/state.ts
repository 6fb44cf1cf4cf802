import { randomUUID } from 'node:crypto'
import type { Account } from '../../core/account.ts'
import { stateOf } from '../../core/stateOf.ts'

/** A task that one conversation has handed to an AI colleague, as the relay keeps it. */
export interface Delegation {
  id: string
  fromHostId: string
  fromSessionId: string
  fromWorld: 'code' | 'workspace'
  fromLabel: string
  colleagueId: string
  colleagueName: string
  colleagueTitle: string
  toHostId: string
  toSessionId: string
  task: string
  status: 'queued' | 'running' | 'done' | 'failed'
  outcome?: 'done' | 'failed' | 'interrupted'
  note?: string
  receipts: number
  createdAt: number
  updatedAt: number
}

/** The newest first. The relay forgets those that ended long ago. */
export const delegationsOf = stateOf((_: Account): Delegation[] => [])

export type Handed = Omit<Delegation, 'createdAt' | 'id' | 'receipts' | 'status' | 'updatedAt'>

export function addDelegation(account: Account, handed: Handed): Delegation {
  const now = Date.now()
  const delegation: Delegation = {
    ...handed,
    id: `dlg-${randomUUID().slice(0, 8)}`,
    status: 'queued',
    receipts: 0,
    createdAt: now,
    updatedAt: now,
  }
  delegationsOf(account).unshift(delegation)
  return delegation
}

export const isUnderWay = ({ status }: Delegation) => status === 'queued' || status === 'running'

/** What computers tell of a delegation; nobody listens any longer once it has ended. */
export function report(delegation: Delegation, news: Partial<Delegation>) {
  if (isUnderWay(delegation)) Object.assign(delegation, news, { updatedAt: Date.now() })
}
