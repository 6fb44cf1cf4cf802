import type { CallSpool } from '../../audio/recording.ts'

/** What a recording holds whose writer is gone. */
interface SpoolCount {
  pcmBytes: number
  segments: number
}

/** The recordings of calls that wait on this phone for their computer. */
export interface SpoolStore {
  create(callId: string): CallSpool
  readSegment(callId: string, index: number): Promise<Uint8Array<ArrayBuffer>>
  /** Nothing when the call has no recording. */
  count(callId: string): Promise<SpoolCount | undefined>
  /** Settles when the recording is surely gone. */
  delete(callId: string): Promise<void>
  /** The ids of all calls with a recording. */
  list(): Promise<string[]>
}
