/*
 * Passes the events of a call on to the handlers that act on them, and keeps no state of its own.
 * Kinds without a case here, such as 'heardRevision', have no effect. Optional handlers are
 * skipped when absent, except that a withdrawal then goes to runTool.
 */
import type { CallEvent } from './callEvent.ts'

interface CallPlaybackSink {
  push(data: string, fmt: 's16' | 'f32'): void
  /** Drops what hasn't been played yet. */
  flush(): void
}

/** What a call does with the events that it is told. */
export interface CallEventHandlers {
  setState(state: 'listening' | 'speaking' | 'thinking' | 'ended'): void
  /**
   * Asked again for each event that needs it; while it gives undefined, audio to play is dropped
   * and a flush does nothing.
   */
  sink(): CallPlaybackSink | undefined
  setError(message: string): void
  runTool(callId: string, question: string, task?: number): void
  /** Without it, taking a task back is one more question. */
  runWithdraw?(callId: string, task: number | undefined, message: string): void
  onAck?(callId: string, task?: number): void
  onUnspoken?(text: string): void
  onResultSpeaking?(task: number): void
  onAnnounce?(
    key: string,
    text: string,
    outcome: 'done' | 'failed',
    callIds?: readonly string[],
    requeued?: readonly string[],
  ): void
  onRead?(callIds: readonly string[], options?: { own?: true; requeued?: readonly string[] }): void
  setHeard?(text: string): void
  appendSaid?(text: string): void
}

export function dispatchCallEvent(event: CallEvent, handlers: CallEventHandlers) {
  switch (event.kind) {
    case 'state':
      return handlers.setState(event.state)
    case 'heard':
      return handlers.setHeard?.(event.text)
    case 'said':
      return handlers.appendSaid?.(event.text)
    case 'play':
      return handlers.sink()?.push(event.data, event.fmt)
    case 'barge':
      return handlers.sink()?.flush()
    case 'tool':
      // Checked before the state changes, so a request without an id doesn't leave the call shown
      // as thinking.
      if (!event.callId) return
      // Set before the tool runs, so that a state set by runTool itself isn't overwritten.
      handlers.setState('thinking')
      return handlers.runTool(event.callId, event.question, event.task)
    case 'withdraw':
      if (!event.callId) return
      handlers.setState('thinking')
      if (handlers.runWithdraw) return handlers.runWithdraw(event.callId, event.task, event.message)
      return handlers.runTool(event.callId, event.message, event.task)
    case 'ack':
      return event.callId ? handlers.onAck?.(event.callId, event.task) : undefined
    case 'unspoken':
      return event.text ? handlers.onUnspoken?.(event.text) : undefined
    case 'resultSpeaking':
      return handlers.onResultSpeaking?.(event.task)
    case 'announce': {
      const { key, text, outcome, callIds, requeued } = event
      // Both are needed: an announcement with an empty key or text is dropped whole.
      return key && text ? handlers.onAnnounce?.(key, text, outcome, callIds, requeued) : undefined
    }
    case 'read': {
      const { callIds, own, requeued } = event
      // The options are passed even when empty, with own and requeued present only if they have a
      // value.
      return handlers.onRead?.(callIds, { ...(own && { own }), ...(requeued && { requeued }) })
    }
    case 'error':
      return handlers.setError(event.message)
  }
}
