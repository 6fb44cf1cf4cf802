/*
 * Stacks pages over the session list of one computer, with the `views` store deciding what is on
 * top: a folder browser or a chat. Choosing a folder opens a chat under a random name and without
 * a session. Once the first message has made the session, `onCreated` leaves that chat as the only
 * page and gives it the session's id. Its name stays, and so does the key that `claudeViews`
 * derives from it.
 */
import { useEffect, useState } from 'react'
import { RemoteFileBrowser } from '#hosts/folders/RemoteFileBrowser.tsx'
import { randomId } from '#platform/randomId.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { HostRow } from '#relay/socket/frames.ts'
import { PageHeader } from '#ui/kit/PageHeader.tsx'
import { Fetched, FetchedScreen } from '#ui/panes/Fetched.tsx'
import { PageStack } from '#ui/panes/PageStack.tsx'
import { useWideLayout } from '#ui/panes/wideLayout.ts'
import { useStore } from '#ui/useStore.ts'
import { type ClaudeViews, chatViewOf } from './ClaudeView.ts'
import { ClaudeDesk } from './list/ClaudeDesk.ts'
import { ClaudeSessionList } from './list/ClaudeSessionList.tsx'

/** It is fetched while somebody looks at the list. */
const chatScreen = new FetchedScreen(async () => (await import('./chat/ClaudeChat.tsx')).ClaudeChat)

interface Props {
  ctl: MultiNodeController
  host: HostRow
  /**
   * Belongs to the caller, which also reads from it whether anything is open here.
   */
  views: ClaudeViews
  onBack: () => void
}

/** The native sessions of one Mac, with the chat of each and the way to a new one. */
export function ClaudeCodeScreen({ ctl, host, views, onBack }: Props) {
  // Made on the first render only: a later change of `host.device` wouldn't give another desk.
  const [desk] = useState(() => new ClaudeDesk(ctl, host.device))
  const { folder } = useStore(desk)
  // The last open view is the topmost one; undefined means that only the list is there.
  const top = useStore(views, ({ open }) => open.at(-1))
  const isBeside = useWideLayout() && top !== undefined
  // Begins to load the chat's code as soon as the list is mounted, before a session is chosen.
  // `void` keeps the promise from being returned to React, which expects a cleanup function or
  // nothing.
  useEffect(() => void chatScreen.prepare(), [])
  return (
    <PageStack
      list={
        <ClaudeSessionList
          host={host}
          desk={desk}
          current={top?.kind === 'chat' ? top.session : undefined}
          isBeside={isBeside}
          onNew={() => views.openFrom(undefined, { kind: 'folder' })}
          onOpen={(session) => views.openFrom(undefined, chatViewOf(views, session))}
          onBack={onBack}
        />
      }
      pages={views}
      beside="beneath"
      render={(view, back) =>
        view.kind === 'folder' ? (
          <RemoteFileBrowser
            ctl={ctl}
            computerId={host.device}
            defaultCwd={folder}
            onCancel={back}
            onStart={(cwd) => views.openFrom(view, { kind: 'chat', name: randomId(), cwd })}
          />
        ) : (
          <Fetched
            screen={chatScreen}
            waiting={<PageHeader title="" onBack={back} />}
            ctl={ctl}
            host={host}
            sessionId={view.session}
            listed={view.runtime}
            initialCwd={view.cwd}
            onBack={back}
            // From now on Back leads to the list, where the session is.
            onCreated={({ id }) => views.arrange([{ ...view, session: id }])}
          />
        )
      }
    />
  )
}
