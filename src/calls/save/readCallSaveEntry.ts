import { isNumberBetween, isRecord } from '#shared/records.ts'
import type { CallSaveEntry, CallSavePhase } from './CallSaveEntry.ts'
import { newCallSaveEntry } from './callSaveState.ts'

const latestDate = 8.64e15

const phases: readonly string[] = [
  'recording',
  'finalize',
  'record',
  'dir',
  'upload',
  'attach',
  'cleanup',
  'done',
  'failed',
  'paused',
] satisfies CallSavePhase[]

/** A call as it lies on the phone. What a broken one lacks is as in a new one. */
export function readCallSaveEntry(value: unknown, account: string): CallSaveEntry | undefined {
  if (!isRecord(value) || typeof value.callId !== 'string' || typeof value.phase !== 'string')
    return undefined
  const blank = newCallSaveEntry({
    callId: value.callId,
    account,
    host: '',
    sessionId: '',
    peerName: '',
    startedAt: isNumberBetween(value.startedAt, 0, latestDate) ? value.startedAt : 0,
    upsertSupported: false,
  })
  const mended = Object.entries(blank).filter(([name, usual]) => typeof value[name] !== typeof usual)
  const { startedAt } = blank
  return {
    ...(value as unknown as CallSaveEntry),
    ...Object.fromEntries(mended),
    account,
    startedAt,
    // One that a later version of the app knows is found again from what has been done.
    phase: phases.includes(value.phase) ? (value.phase as CallSavePhase) : 'paused',
  }
}
