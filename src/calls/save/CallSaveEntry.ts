import type { CloudIdentity } from '#shared/hosts/cloudIdentity.ts'
import type { RecordingResult, RecordingStop } from '../audio/recording.ts'

export type CallSavePhase =
  'recording' | 'finalize' | 'record' | 'dir' | 'upload' | 'attach' | 'cleanup' | 'done' | 'failed' | 'paused'

/** How far the record of one call has come on its way to the computer; kept on the phone as it stands. */
export interface CallSaveEntry {
  callId: string
  account: string
  host: string
  sessionId: string
  peerName: string
  world?: 'workspace'
  cloud?: CloudIdentity
  /** The recording waits in the phone's files, not in the page. */
  keptOn?: 'phone'
  transcript: string
  startedAt: number
  wallMs: number
  phase: CallSavePhase
  pcmBytes: number
  seconds: number
  segments: number
  stopped?: RecordingStop
  recordingFailure?: string
  /** The call has ended, and the last that was said isn't in the recording yet. */
  endIsPending?: true
  /** The app was closed or reloaded during the call. */
  interrupted?: true
  /** The recording's name on the computer. */
  wavName: string
  transferId: string
  /** What the computer has taken of the file. */
  ackedBytes: number
  maxAckedBytes?: number
  /** Failed tries of this phase, one after the other. */
  attempts: number
  /** How often the upload began anew. */
  restarts?: number
  /** The computer keeps one record for each call and takes later changes to it. */
  upsertSupported: boolean
  upsertUndecided?: true
  finalized?: boolean
  nothingToSave?: true
  recordWritten?: true
  /** An older computer may have been given the record, though no answer came. */
  recordSent?: true
  hostDir?: string
  landedPath?: string
  /** The record names the recording. */
  attached?: true
  mediaRejected?: true
  finalChunkSent?: true
  finalChunkError?: string
  untrustedPartSize?: number
  missingPartSeen?: true
  spoolLost?: true
  failure?: string
  lastError?: string
  /** Why saving failed, as long as the computer hasn't been told. */
  failedNoteOwed?: string
  abandonRequested?: true
  abandonNoteWritten?: true
  updatedAt: number
}

/** What saving one call needs from outside. */
export interface CallSaveEffects {
  now(): number
  persist(): void
  command(method: string, params: Record<string, unknown>, timeoutMs: number): Promise<unknown>
  writeChunk(header: Record<string, unknown>, bytes: Uint8Array): Promise<unknown>
  readSegment(index: number): Promise<Uint8Array>
  finalizeSpool(): Promise<RecordingResult | undefined>
  deleteSpool(): Promise<void>
  notify(title: string, body: string, tag: string): void
  sleep(ms: number): Promise<void>
  log(text: string): void
}
