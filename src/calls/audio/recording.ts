/** Why and where a recording stopped early or lost time. */
export interface RecordingStop {
  reason: 'cap' | 'cap-web' | 'disk' | 'tail' | 'suspended' | 'gap' | 'drift'
  atBytes: number
  atSeconds: number
  detail?: string
  kind?: 'write-timeout' | 'write-backlog' | 'unsupported'
  /** Seconds, KB or milliseconds, after the reason. */
  value?: number
  contextRunning?: boolean
  estimated?: boolean
  gaps?: { count: number; totalMs: number; atSeconds: number; estimated: boolean }
  drift?: { count: number; totalMs: number; atSeconds: number }
}

/** What a finished recording holds. */
export interface RecordingResult {
  pcmBytes: number
  seconds: number
  sampleRate: number
  segments: number
  stopped?: RecordingStop
}

/** Where a call's recording goes while it lasts. */
export interface CallSpool {
  onStopped(callback: (stop: RecordingStop) => void): void
  append(bytes: Uint8Array): Promise<void>
  finish(): Promise<RecordingResult>
  discard(): Promise<void>
}
