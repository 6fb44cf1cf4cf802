/*
 * Draws the panel that is open for a computer's sessions: a conversation, the choice of a folder,
 * the files or the skills. panelOf picks the component by kind, and the panels move on by handing
 * another panel to onPanel or leave through onBack. Ids for new conversations come from the book,
 * and an open conversation reports to the shared sessionViews, by which the list's marks tell what
 * is still news.
 */
import { type ComponentType, useContext, useEffect } from 'react'
import { RemoteFileBrowser } from '#hosts/folders/RemoteFileBrowser.tsx'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { HostRow } from '#relay/socket/frames.ts'
import { PaneActiveContext } from '#ui/layers/back.ts'
import { pageOnDemand } from '#ui/panes/pageOnDemand.tsx'
import { useStore } from '#ui/useStore.ts'
import { AgentChatScreen } from '../chat/AgentChatScreen.tsx'
import { sessionViews } from '../mirror/SessionViews.ts'
import type { SessionBook } from './list/SessionBook.ts'
import type { SessionPanel } from './SessionPanel.ts'

interface PanelProps<Kind extends SessionPanel['kind']> {
  ctl: MultiNodeController
  host: HostRow
  book: SessionBook
  panel: Extract<SessionPanel, { kind: Kind }>
  onPanel: (panel: SessionPanel) => void
  onBack: () => void
}

const SkillsManager = pageOnDemand(
  async () => (await import('#hosts/skills/SkillsManager.tsx')).SkillsManager,
)

const panels: { [Kind in SessionPanel['kind']]: ComponentType<PanelProps<Kind>> } = {
  chat: SessionChat,
  new: NewSessionPanel,
  files: FilesPanel,
  skills: ({ ctl, host, onBack }) => (
    <SkillsManager ctl={ctl} world="code" hostDevice={host.device} hostName={host.name} onBack={onBack} />
  ),
}

/**
 * No single component in the table takes the props of all kinds, so the cast joins them. The
 * caller must pass a panel of the very kind it asked for.
 */
export const panelOf = (kind: SessionPanel['kind']) =>
  panels[kind] as ComponentType<PanelProps<SessionPanel['kind']>>

/** What ends in a session while it is open counts as seen. */
function SessionChat({ ctl, host, book, panel, onPanel, onBack }: PanelProps<'chat'>) {
  const { id, cwd, isNew } = panel
  const shown = useContext(PaneActiveContext)
  // Only another id runs this again, and the old session is marked as left before the new one as
  // viewed. Hiding the pane alone doesn't count as leaving.
  useEffect(() => {
    sessionViews.markSessionViewed(id)
    return () => sessionViews.markSessionLeft(id)
  }, [id])
  return (
    <AgentChatScreen
      ctl={ctl}
      host={host.device}
      id={id}
      isNew={isNew}
      initialCwd={cwd}
      paused={!shown}
      onNewChat={(cwd) => onPanel(book.begin(cwd, { another: true }))}
      onBack={onBack}
    />
  )
}

/**
 * Starting again in the same folder resumes the conversation begun there while nothing was sent in
 * it; onNewChat above asks for another id instead.
 */
function NewSessionPanel({ ctl, host, book, panel, onPanel, onBack }: PanelProps<'new'>) {
  const folder = useFolder(book)
  return (
    <RemoteFileBrowser
      ctl={ctl}
      computerId={host.device}
      defaultCwd={panel.cwd || folder}
      onCancel={onBack}
      onStart={(cwd) => onPanel(book.begin(cwd))}
    />
  )
}

function FilesPanel({ ctl, host, book, onBack }: PanelProps<'files'>) {
  const folder = useFolder(book)
  return (
    <RemoteFileBrowser ctl={ctl} computerId={host.device} defaultCwd={folder} browseOnly onCancel={onBack} />
  )
}

const useFolder = (book: SessionBook) => useStore(book.folder, ({ path }) => path) ?? ''
