import type { BriefingTurn } from '#shared/calls/briefing.ts'

/** One turn of the conversation before a call, as the speech model gets it. */
export type CallHistoryItem = BriefingTurn
