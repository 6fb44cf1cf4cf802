/*
 * Composes the top of a conversation: title or assistant switcher, back button, actions, session
 * controls and notices. ChatHeader wraps the real header in a RowBoundary whose fallback needs
 * nothing from the record; Header then picks its title by the kind of session. Data comes from the
 * controller and the coordinator's stores, while what a tap does is left to the parent's
 * callbacks.
 */
import { type ReactNode, useContext } from 'react'
import type { TranscriptWindow } from '#agent/mirror/transcriptWindow.ts'
import { useTr } from '#i18n/locale.ts'
import { AgentAvatar } from '#people/faces/colleagues/AgentAvatar.tsx'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { lastFolderName } from '#shared/files/paths.ts'
import { PageHeader } from '#ui/kit/PageHeader.tsx'
import { SplitParallelContext } from '#ui/panes/SplitParallelContext.ts'
import { RowBoundary } from '#ui/RowBoundary.tsx'
import { useStore } from '#ui/useStore.ts'
import { AutoReadToggle } from '#voice/speech/AutoReadControls.tsx'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'
import { useConversationHost } from '../useConversationHost.ts'
import { AssistantSwitchButton } from './AssistantSwitchButton.tsx'
import styles from './ChatHeader.module.css'
import { ContextUsage } from './ContextUsage.tsx'
import { ConversationMoreMenu } from './ConversationMoreMenu.tsx'
import { RunNotice } from './RunNotice.tsx'
import { SessionControls } from './SessionControls.tsx'

interface Props {
  ctl: MultiNodeController
  chat: ConversationCoordinator
  restoring?: boolean
  /** What the parent has to say of the connection. */
  notice?: ReactNode
  /**
   * Feeds the switcher's aria-expanded, so it shows only where the switcher stands in for the
   * title.
   */
  isSwitching: boolean
  onSwitch: () => void
  onChooseModel: () => void
  onFiles: () => void
  onNewTopic: () => void
  onBrowser: () => void
  onSettings: () => void
  onApi: () => void
  onRestartCloud?: () => void
  onNewChat?: () => void
  /**
   * Header leaves this out for some assistants, but the fallback header always gets it.
   */
  onBack: () => void
}

/** Whatever the computer tells of the session, there is a way back from it. */
export function ChatHeader(props: Props) {
  const tr = useTr()
  const record = useStore(props.chat.transcript, ({ record }) => record)
  return (
    <RowBoundary record={record} fallback={<PageHeader title={tr('对话')} onBack={props.onBack} />}>
      <Header {...props} />
    </RowBoundary>
  )
}

function Header({ ctl, chat, restoring, notice, isSwitching, onSwitch, ...props }: Props) {
  const isBesideList = useContext(SplitParallelContext)
  const { binding } = chat
  // The phone's own session is kept out even in the workspace world, so it gets a plain title and
  // note instead of the switcher.
  const isAssistant = binding.world === 'workspace' && !binding.isPhone
  const host = useConversationHost(ctl, binding)
  const record = useStore(chat.transcript, ({ record }) => record)

  // The explicit restoring comes after the spread of host, so a host that is still connecting
  // reads as restoring even if the parent doesn't say so.
  const switcher = (
    <AssistantSwitchButton
      {...host}
      restoring={restoring || host.isConnecting}
      open={isSwitching}
      onOpen={onSwitch}
    />
  )
  // Called for an assistant too, although its texts go unused there, because hooks must run in the
  // same order at each render.
  const texts = useTexts(ctl, chat, record, host.name)
  // A main assistant, or one in the cloud, has no back button; one that is neither keeps it, as do
  // sessions that aren't an assistant's. Beside the list the title is just the host's name,
  // without the switcher.
  return (
    <PageHeader
      onBack={isAssistant && (binding.isMain || host.isCloud) ? undefined : props.onBack}
      {...(isAssistant ? { title: isBesideList ? host.name : switcher } : texts)}
      actions={
        <>
          <ContextUsage ctl={ctl} chat={chat} />
          {!binding.isPhone && <AutoReadToggle />}
          <ConversationMoreMenu
            ctl={ctl}
            chat={chat}
            onFiles={props.onFiles}
            onNewChat={props.onNewChat}
            onNewTopic={props.onNewTopic}
            onBrowser={props.onBrowser}
            onSettings={props.onSettings}
            onApi={props.onApi}
            onRestartCloud={props.onRestartCloud}
          />
        </>
      }
    >
      <RowBoundary record={record}>
        <SessionControls ctl={ctl} chat={chat} onChooseModel={props.onChooseModel} />
      </RowBoundary>
      {notice}
      <RunNotice chat={chat} />
    </PageHeader>
  )
}

/** The session's name, and the folders it works in. */
function useTexts(
  ctl: MultiNodeController,
  chat: ConversationCoordinator,
  record: TranscriptWindow | undefined,
  hostName: string,
) {
  const tr = useTr()
  const person = useStore(chat.colleague, ({ person }) => person)
  // The empty default stands outside the selector, which so doesn't hand out a new array at each
  // read.
  const folders = useController(ctl, () => chat.binding.project?.snapshot?.workspace.folders) ?? []
  // Returns only after the hooks above, so their order holds when the binding changes.
  if (chat.binding.isPhone) return { title: tr('手机控制'), note: hostName }
  // The project's first folder goes before the session's own working directory.
  const path = folders[0]?.path ?? chat.cwd
  // Three folders read as a label with "· 3"; with one or none, the last part of the path is shown
  // and the whole path is its tooltip.
  const note =
    folders.length > 1 ? (
      `${tr('项目文件夹')} · ${folders.length}`
    ) : (
      <span title={path}>{lastFolderName(path)}</span>
    )
  // An empty name falls through to the record's title, and an empty title to the words for a new
  // chat. Without a path there is no note.
  return {
    title: person?.name || record?.title || tr('新对话'),
    note: path && note,
    leading: person && (
      <span className={styles.face}>
        <AgentAvatar name={person.name} avatar={person.avatar} size={32} />
      </span>
    ),
  }
}
