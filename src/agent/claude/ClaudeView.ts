import { OpenPages } from '#ui/panes/OpenPages.ts'
import type { ClaudeRuntime, ClaudeSession } from './claudeSession.ts'

interface ClaudeChatView {
  kind: 'chat'
  /** Stays the same while the first message makes the session: what is being written there stays, too. */
  name: string
  /** None yet for a new one. */
  session?: string
  /** With what the list says that the session works. */
  runtime?: ClaudeRuntime
  cwd: string
}

/** What lies over the list of a computer's native sessions; the folder is the one of a new session. */
export type ClaudeView = ClaudeChatView | { kind: 'folder' }

export type ClaudeViews = OpenPages<ClaudeView>

export const claudeViews = (): ClaudeViews =>
  new OpenPages((view) => (view.kind === 'chat' ? `chat ${view.name}` : view.kind))

/** The chat of a session, which may be open since before that was made. */
export function chatViewOf(views: ClaudeViews, session: ClaudeSession): ClaudeView {
  const { id, cwd } = session
  const isIts = (view: ClaudeView) => view.kind === 'chat' && view.session === id
  return views.snapshot().open.find(isIts) ?? { kind: 'chat', name: id, session: id, runtime: session, cwd }
}
