import { type ReactNode, useContext } from 'react'
import { useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { lastFolderName } from '#shared/files/paths.ts'
import { PageHeader } from '#ui/kit/PageHeader.tsx'
import { SplitParallelContext } from '#ui/panes/SplitParallelContext.ts'
import { useStore } from '#ui/useStore.ts'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'
import { useConversationHost } from '../useConversationHost.ts'
import { AssistantSwitchButton } from './AssistantSwitchButton.tsx'
import { ContextUsage } from './ContextUsage.tsx'
import { MoreMenu } from './MoreMenu.tsx'
import { RunNotice } from './RunNotice.tsx'
import { SessionControls } from './SessionControls.tsx'

interface Props {
  ctl: MultiNodeController
  chat: ConversationCoordinator
  restoring?: boolean
  /** What the parent has to say of the connection. */
  notice?: ReactNode
  isSwitching: boolean
  onSwitch: () => void
  onChooseModel: () => void
  onFiles: () => void
  onNewTopic: () => void
  onSettings: () => void
  onApi: () => void
  onRestartCloud?: () => void
  onNewChat?: () => void
  onBack: () => void
}

export function ChatHeader({ ctl, chat, restoring, notice, isSwitching, onSwitch, ...props }: Props) {
  const isBesideList = useContext(SplitParallelContext)
  const { binding } = chat
  const isAssistant = binding.world === 'workspace' && !binding.isPhone
  const host = useConversationHost(ctl, binding)

  const switcher = (
    <AssistantSwitchButton
      {...host}
      restoring={restoring || host.isConnecting}
      open={isSwitching}
      onOpen={onSwitch}
    />
  )
  const texts = useTexts(ctl, chat, host.name)
  return (
    <PageHeader
      onBack={isAssistant && (binding.isMain || host.isCloud) ? undefined : props.onBack}
      {...(isAssistant ? { title: isBesideList ? host.name : switcher } : texts)}
      actions={
        <>
          <ContextUsage ctl={ctl} chat={chat} />
          <MoreMenu
            ctl={ctl}
            chat={chat}
            onFiles={props.onFiles}
            onNewChat={props.onNewChat}
            onNewTopic={props.onNewTopic}
            onSettings={props.onSettings}
            onApi={props.onApi}
            onRestartCloud={props.onRestartCloud}
          />
        </>
      }
    >
      <SessionControls ctl={ctl} chat={chat} onChooseModel={props.onChooseModel} />
      {notice}
      <RunNotice chat={chat} />
    </PageHeader>
  )
}

/** The session's name, and the folders it works in. */
function useTexts(ctl: MultiNodeController, chat: ConversationCoordinator, hostName: string) {
  const tr = useTr()
  const record = useStore(chat.transcript, ({ record }) => record)
  const folders = useController(ctl, () => chat.binding.project?.snapshot?.workspace.folders) ?? []
  if (chat.binding.isPhone) return { title: tr('手机控制'), note: hostName }
  const path = folders[0]?.path ?? chat.cwd
  const note =
    folders.length > 1 ? (
      `${tr('项目文件夹')} · ${folders.length}`
    ) : (
      <span title={path}>{lastFolderName(path)}</span>
    )
  return { title: record?.title || tr('新对话'), note: path && note }
}
