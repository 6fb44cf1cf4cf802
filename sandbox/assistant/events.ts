import type { SessionMessage, ToolResult } from './messages.ts'

/** What one of several models said while they agreed on an answer. Round 0 has the proposals. */
export interface FusionTurn {
  speaker: number
  round: number
  text: string
  verdict?: string
}

export interface FusionModel {
  label: string
  model: string
  role?: string
}

/** What a turn tells while it runs. */
export type RunEvent =
  | { type: 'message-start'; messageId: string; startedAt: number }
  | { type: 'text-delta' | 'reasoning-delta'; text: string }
  | { type: 'tool-call-start'; id: string; name: string }
  | { type: 'tool-call'; block: { id: string; name: string; input: Record<string, unknown> } }
  | { type: 'tool-output'; toolUseId: string; chunk: string }
  | { type: 'tool-result'; result: ToolResult }
  | { type: 'message-stop' | 'user-inserted'; message: SessionMessage }
  /** Calls go by the id beside the message. */
  | { type: 'delivery-consumed'; id: string; message: { id: string } }
  /** For whoever follows the turn without answering, such as a voice call. */
  | { type: 'permission-asked' | 'permission-resolved' }
  | { type: 'permission-ask'; permissionId: string; request: object }
  | { type: 'question-ask'; questionId: string; request: object }
  | { type: 'ask-answered'; permissionId?: string; questionId?: string }
  | { type: 'fusion-start'; models: FusionModel[]; maxRounds: number }
  | { type: 'fusion-delta'; speaker: number; round: number; text: string }
  | { type: 'fusion-turn'; speaker: number; round: number; verdict: string }
  | { type: 'fusion-round'; round: number }
  | { type: 'fusion-end'; status: string; consensus: string; rounds: number }
  | { type: 'error'; message: string }
  | { type: 'done' | 'aborted' }
