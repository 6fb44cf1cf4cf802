import type { CallTaskHeader } from '#shared/calls/taskPrompts.ts'
import type { CallTaskMessage, CallToolResultStatus } from './callMessages.ts'
import type { CallTaskOutcome } from './callTask.ts'

export interface CallTaskRunRequest {
  runId: string
  prompt: string
  /** The run carries a message of the call into the session, under this id. */
  callDelivery?: true
  clientMessageId?: string
}

/** Small values for one line of the call's log; those without a value are left out. */
export type CallTraceValues = Readonly<Record<string, string | number | undefined>>

/** All that the coordinator of a call's tasks needs of the world. */
export interface CallCoordinatorIo {
  /** Whether the call goes on. */
  live(): boolean
  /** Tells the speech service something, if its socket is open. */
  signal(message: CallTaskMessage): void
  toolResult(callId: string, text: string, status: CallToolResultStatus): void
  /** Whether the computer has confirmed that it takes the messages of a call. */
  hostTakesDelivery(): boolean
  prompt(question: string, header?: CallTaskHeader): string
  /** Settles when the run ends, with its final result where there is one. */
  run(request: CallTaskRunRequest, onEvent: (event: unknown) => void): Promise<unknown>
  abort(runId: string): void
  withdrawDelivery(deliveryId: string): Promise<unknown>
  /** Puts a text into the session's running turn; whether that worked. Not every session offers it. */
  legacyInsert?(text: string, id: string): Promise<boolean>
  newId(): string
  trace(event: string, values: CallTraceValues): void
  /** Lets the user know that a result waits for a pause. */
  resultCue(task: number, outcome: CallTaskOutcome): void
}
