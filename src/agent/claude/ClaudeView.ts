import { OpenPages } from '#ui/panes/OpenPages.ts'

interface ClaudeChatView {
  kind: 'chat'
  /** Stays the same while the first message makes the session: what is being written there stays, too. */
  name: string
  /** None yet for a new one. */
  session?: string
  cwd: string
}

/** What lies over the list of a computer's native sessions; the folder is the one of a new session. */
export type ClaudeView = ClaudeChatView | { kind: 'folder' }

export type ClaudeViews = OpenPages<ClaudeView>

export const claudeViews = (): ClaudeViews =>
  new OpenPages((view) => (view.kind === 'chat' ? `chat ${view.name}` : view.kind))

/** The chat of a session, which may be open since before that was made. */
export function chatViewOf(views: ClaudeViews, { id, cwd }: { id: string; cwd: string }): ClaudeView {
  const isIts = (view: ClaudeView) => view.kind === 'chat' && view.session === id
  return views.snapshot().open.find(isIts) ?? { kind: 'chat', name: id, session: id, cwd }
}
