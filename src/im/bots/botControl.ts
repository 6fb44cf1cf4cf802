import type { Asker } from '#relay/http/SignedIn.ts'

/** What the computer of a bot can be asked to do. */
type BotControlOp =
  | { op: 'setModel'; model: string }
  | { op: 'setEffort'; effort: string }
  | { op: 'refreshUsage' }
  | { op: 'stop'; conv: string }
  | { op: 'killJob'; jobId: string }
  | { op: 'jobLogs'; jobId: string }

/** Passes it on through the relay. Nothing comes back once somebody else is signed in. */
export const controlBot = (signIn: Asker, botId: string, operation: BotControlOp) =>
  signIn.ask('POST', '/app/im/bot/control', { body: { botId, ...operation } })
