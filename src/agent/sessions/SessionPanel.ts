import { OpenPages } from '#ui/panes/OpenPages.ts'

/** What is open beside the list of a computer's sessions, or over it. */
export type SessionPanel =
  | {
      kind: 'chat'
      /** The session's id. */
      id: string
      cwd?: string
      /** The computer doesn't know it yet. */
      isNew?: boolean
    }
  /** The folders of the computer, to choose that of a new conversation. */
  | { kind: 'new'; cwd?: string }
  | { kind: 'files' }
  | { kind: 'skills' }

/** Another name is another panel. */
function nameOf(panel: SessionPanel) {
  if (panel.kind === 'chat') return `chat ${panel.id}`
  return panel.kind === 'new' ? `new ${panel.cwd ?? ''}` : panel.kind
}

export type SessionPanels = OpenPages<SessionPanel>

export const sessionPanels = (): SessionPanels => new OpenPages(nameOf)
