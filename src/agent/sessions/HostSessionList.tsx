import { type ReactNode, useContext, useEffect, useState } from 'react'
import { RemoteFileBrowser } from '#hosts/folders/RemoteFileBrowser.tsx'
import { SkillsManager } from '#hosts/skills/SkillsManager.tsx'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { HostRow } from '#relay/socket/frames.ts'
import { PaneActiveContext } from '#ui/layers/back.ts'
import { KeepAlivePane } from '#ui/panes/KeepAlivePane.tsx'
import { ListColumns } from '#ui/panes/ListColumns.tsx'
import type { PaneMotion } from '#ui/panes/paneEntry.ts'
import { SplitParallelContext } from '#ui/panes/SplitParallelContext.ts'
import type { SplitLeft } from '#ui/panes/splitWidth.ts'
import { useStore } from '#ui/useStore.ts'
import { AgentChatScreen } from '../chat/AgentChatScreen.tsx'
import { sessionViews } from '../mirror/SessionViews.ts'
import { SessionBook } from './list/SessionBook.ts'
import type { OpenedSession } from './rows/OpenGroups.ts'
import { SessionList } from './SessionList.tsx'
import type { SessionPanel } from './SessionPanel.ts'

interface Props {
  ctl: MultiNodeController
  host: HostRow
  panel?: SessionPanel
  /** Without a panel the list stands alone. */
  onPanel: (panel?: SessionPanel) => void
  /** That session has become an AI colleague's. */
  onPromoted: (session: string) => void
  onBack: () => void
  /** There is room for the list and the panel side by side. */
  wide: boolean
  split: SplitLeft
  motion: PaneMotion
}

/** The coding sessions of one computer, and what was opened from their list. */
export function HostSessionList({ ctl, host, panel, onPanel, wide, split, motion, ...props }: Props) {
  const [book] = useState(() => new SessionBook(ctl, host.device))
  const [opened, setOpened] = useState<OpenedSession>()
  if (panel?.kind === 'chat' && panel.id !== opened?.id) setOpened(panel)
  const isBeside = wide && panel !== undefined
  const name = panel && nameOf(panel)
  return (
    <ListColumns
      wide={isBeside}
      split={split}
      open={panel !== undefined}
      motion={motion}
      selection={name}
      depth={panel ? 1 : 0}
      list={
        <SessionList
          ctl={ctl}
          host={host}
          book={book}
          opened={opened}
          current={panel?.kind === 'chat' ? panel.id : undefined}
          isBeside={isBeside}
          onPanel={onPanel}
          onPromoted={props.onPromoted}
          onBack={props.onBack}
        />
      }
    >
      {panel && (
        <SplitParallelContext value={isBeside}>
          <KeepAlivePane key={name} active motion={wide ? 'none' : 'push'}>
            <Panel ctl={ctl} host={host} book={book} panel={panel} onPanel={onPanel} />
          </KeepAlivePane>
        </SplitParallelContext>
      )}
    </ListColumns>
  )
}

/** Another name is another panel. */
function nameOf(panel: SessionPanel) {
  if (panel.kind === 'chat') return `chat ${panel.id}`
  return panel.kind === 'new' ? `new ${panel.cwd ?? ''}` : panel.kind
}

interface PanelProps extends Pick<Props, 'ctl' | 'host' | 'onPanel'> {
  book: SessionBook
  panel: SessionPanel
}

function Panel({ ctl, host, book, panel, onPanel }: PanelProps): ReactNode {
  const folder = useStore(book.folder, ({ path }) => path) ?? ''
  const { device, name } = host
  const close = () => onPanel()
  switch (panel.kind) {
    case 'chat':
      return (
        <SessionChat
          ctl={ctl}
          device={device}
          session={panel}
          onNewChat={(cwd) => onPanel(book.begin(cwd, { another: true }))}
          onBack={close}
        />
      )
    case 'new':
      return (
        <RemoteFileBrowser
          ctl={ctl}
          computerId={device}
          defaultCwd={panel.cwd || folder}
          onCancel={close}
          onStart={(cwd) => onPanel(book.begin(cwd))}
        />
      )
    case 'files':
      return (
        <RemoteFileBrowser ctl={ctl} computerId={device} defaultCwd={folder} browseOnly onCancel={close} />
      )
    case 'skills':
      return <SkillsManager ctl={ctl} world="code" hostDevice={device} hostName={name} onBack={close} />
  }
}

interface ChatProps {
  ctl: MultiNodeController
  device: string
  session: SessionPanel & { kind: 'chat' }
  onNewChat: (cwd: string) => void
  onBack: () => void
}

/** What ends in a session while it is open counts as seen. */
function SessionChat({ ctl, device, session, onNewChat, onBack }: ChatProps) {
  const { id, cwd, isNew } = session
  const shown = useContext(PaneActiveContext)
  useEffect(() => {
    sessionViews.markSessionViewed(id)
    return () => sessionViews.markSessionLeft(id)
  }, [id])
  return (
    <AgentChatScreen
      ctl={ctl}
      host={device}
      id={id}
      isNew={isNew}
      initialCwd={cwd}
      paused={!shown}
      onNewChat={onNewChat}
      onBack={onBack}
    />
  )
}
