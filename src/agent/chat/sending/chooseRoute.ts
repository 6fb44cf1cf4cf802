import type { DraftView } from './ComposerDraft.ts'

export interface RouteState {
  /** Nothing may be sent: the conversation is closed, moved away or being restored. */
  isBlocked: boolean
  running: boolean
  /** What the conversation does by itself when it is typed. */
  commands: readonly string[]
}

export type Route =
  | { kind: 'nowhere' }
  | { kind: 'command'; command: string }
  /** Goes to the assistant. Whether it begins a turn, the `Sender` sees only when it is ready. */
  | { kind: 'message' }

const stopWords = ['/stop', '/cancel', '/停止']

/** Where the draft goes when the user sends it. */
export function chooseRoute(
  { text, quote, attachments, files = [], place }: DraftView,
  { isBlocked, running, commands }: RouteState,
): Route {
  if (isBlocked) return { kind: 'nowhere' }
  const typed = text.trim()
  if (stopWords.includes(typed.toLowerCase())) return { kind: 'command', command: '/stop' }
  const isBare = attachments.length === 0 && !files.some(({ error }) => !error) && !place
  if (!typed && !quote && isBare) return { kind: 'nowhere' }
  const isCommand = commands.includes(typed) && isBare && !running
  if (isCommand) return { kind: 'command', command: typed }
  return { kind: 'message' }
}
