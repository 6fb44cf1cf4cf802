/** What the speech service, or the computer, says during a call. */
export type CallEvent =
  | { kind: 'state'; state: 'listening' | 'speaking' | 'ended' }
  | { kind: 'heard'; text: string; final: boolean; turnId?: string }
  | { kind: 'heardRevision'; turnId: string; text: string }
  | { kind: 'said'; text: string; turnId?: string; snapshot?: string }
  | { kind: 'play'; data: string; fmt: 's16' | 'f32' }
  | { kind: 'tool'; callId: string; question: string; task?: number }
  | { kind: 'withdraw'; callId: string; message: string; task?: number }
  | { kind: 'barge'; playbackOnly?: true }
  | { kind: 'userSpeaking'; on: boolean }
  | { kind: 'ack'; callId: string; task?: number }
  | { kind: 'unspoken'; text: string }
  | { kind: 'resultSpeaking'; task: number }
  | {
      kind: 'announce'
      key: string
      text: string
      outcome: 'done' | 'failed'
      sessionId?: string
      callIds?: readonly string[]
      requeued?: readonly string[]
    }
  | { kind: 'read'; callIds: readonly string[]; own?: true; requeued?: readonly string[]; sessionId?: string }
  | { kind: 'error'; message: string }
  | { kind: 'none' }
