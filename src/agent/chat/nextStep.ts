import type { RunPhase } from './run/RunStore.ts'

export interface ConversationState {
  /** The conversation is on the screen, or behind another one. */
  isOpen: boolean
  /** The computer can be reached, as far as this phone can tell. */
  isInReach: boolean
  run: RunPhase
  /** The computer works on the session, but nobody follows it. */
  hasRunToFollow: boolean
  /** The history may have changed. */
  isHistoryDue: boolean
  /** The history is as the computer has it, and nobody is asking for it. */
  isHistoryKnown: boolean
  /** Messages wait that the computer never confirmed, and nothing else is on its way there. */
  areDeliveriesDue: boolean
  /** The next message that waits on this phone may have its turn. */
  isQueueDue: boolean
}

export type Step =
  /** Bring messages to the computer whose fate is unknown. */
  | 'deliver'
  /** Read the history beside a run that is followed. */
  | 'refresh'
  /** Read the history and ask whether something runs. */
  | 'catch-up'
  | 'follow'
  /** Begin a turn with the first message that waits on this phone. */
  | 'drain'
  | 'wait'

/** What the conversation does next. */
export function nextStep(state: ConversationState): Step {
  if (!state.isOpen) return 'wait'
  if (state.areDeliveriesDue && state.isInReach) return 'deliver'
  if (state.run === 'ending') return 'wait'
  if (state.isHistoryDue) return state.run === 'followed' ? 'refresh' : 'catch-up'
  if (state.run === 'followed') return 'wait'
  if (state.hasRunToFollow) return 'follow'
  const mayBegin = state.run === 'none' && state.isInReach && state.isHistoryKnown
  return state.isQueueDue && mayBegin ? 'drain' : 'wait'
}
