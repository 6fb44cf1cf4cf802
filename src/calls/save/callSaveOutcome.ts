import type { CallSaveEntry } from './CallSaveEntry.ts'

/** A call as the screens see it. */
export type CallSaveView = Readonly<CallSaveEntry> & { readonly abandoning?: true }

export type CallSaveOutcome = { kind: 'saved'; audio: boolean } | { kind: 'abandoned'; recordNote?: string }

/** Stays until the user has read it. */
export interface CallSaveNote {
  callId: string
  /** Empty for an "orphan". */
  peerName: string
  reason: string
  /** What couldn't be done: save the words, mark the record, or delete a recording that belongs to no call. */
  kind: 'transcript' | 'record' | 'orphan'
}
