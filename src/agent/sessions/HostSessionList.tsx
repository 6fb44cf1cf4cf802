/*
 * Puts the session list of one computer and the panels opened from it into a page stack. The list
 * and the panels share one SessionBook, and both open further panels through the same function.
 * The panels store says what is open; the last chat is also remembered here, after it has been
 * closed.
 */
import { useState } from 'react'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { HostRow } from '#relay/socket/frames.ts'
import { PageStack } from '#ui/panes/PageStack.tsx'
import { useWideLayout } from '#ui/panes/wideLayout.ts'
import { useStore } from '#ui/useStore.ts'
import { SessionBook } from './list/SessionBook.ts'
import { panelOf } from './panels.tsx'
import type { OpenedSession } from './rows/OpenGroups.ts'
import { SessionList } from './SessionList.tsx'
import type { SessionPanel, SessionPanels } from './SessionPanel.ts'

interface Props {
  ctl: MultiNodeController
  host: HostRow
  panels: SessionPanels
  /** That session has become an AI colleague's. */
  onPromoted: (session: string) => void
  onBack: () => void
}

/** The coding sessions of one computer, and what was opened from their list. */
export function HostSessionList({ ctl, host, panels, onPromoted, onBack }: Props) {
  // Made once per mount: another ctl or host in the props wouldn't reach it, so a different
  // computer needs a new mount.
  const [book] = useState(() => new SessionBook(ctl, host.device))
  const [opened, setOpened] = useState<OpenedSession>()
  const panel = useStore(panels, ({ open }) => open.at(-1))
  // Set while rendering, so React renders again at once. Comparing the ids ends that after one
  // round.
  if (panel?.kind === 'chat' && panel.id !== opened?.id) setOpened(panel)
  const isBeside = useWideLayout() && panel !== undefined
  const show = (next: SessionPanel) => panels.openFrom(undefined, next)
  return (
    <PageStack
      list={
        <SessionList
          ctl={ctl}
          host={host}
          book={book}
          opened={opened}
          current={panel?.kind === 'chat' ? panel.id : undefined}
          isBeside={isBeside}
          onPanel={show}
          onDeleted={panels.closeAll}
          onPromoted={onPromoted}
          onBack={onBack}
        />
      }
      pages={panels}
      beside="beneath"
      render={(panel, back) => {
        // This panel is the one that PageStack wants drawn and hides the outer variable of that
        // name, which is the one opened last.
        const Panel = panelOf(panel.kind)
        return <Panel ctl={ctl} host={host} book={book} panel={panel} onPanel={show} onBack={back} />
      }}
    />
  )
}
