/*
 * Chooses what renders one conversation with an assistant: an archive view for ids beginning with
 * `wsar-`, the plain chat screen for a computer, or that screen with cloud state added for a cloud
 * host. The main conversation can also be started anew; a restart counter in the chat's key then
 * mounts a fresh screen. Any other conversation gets a way back to the main one instead of the tab
 * bar and the new-chat action.
 */
import { type ComponentProps, type ReactNode, useState } from 'react'
import { cloudInstanceFor } from '#hosts/cloud/CloudInstance.ts'
import { CloudNotice } from '#hosts/cloud/CloudNotice.tsx'
import { useCloudActions } from '#hosts/cloud/useCloudActions.tsx'
import { useTr } from '#i18n/locale.ts'
import { errorMessage } from '#relay/errors.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { HostRow } from '#relay/socket/frames.ts'
import { useController } from '#relay/useController.ts'
import { isCloudHostId } from '#shared/hosts/cloudIdentity.ts'
import { mainWorkspaceSessionId } from '#shared/hosts/sessionIds.ts'
import { ElsewhereAttentionBanner } from '#ui/attention/ElsewhereAttentionBanner.tsx'
import { useBackHandlerBelowPages } from '#ui/layers/back.ts'
import { showToast } from '#ui/layers/toast.ts'
import { useStore } from '#ui/useStore.ts'
import { AgentChatScreen } from '../chat/AgentChatScreen.tsx'
import { ArchivedAssistantSession } from './ArchivedAssistantSession.tsx'
import styles from './AssistantMainChat.module.css'
import { CloudSubsessionBar } from './CloudSubsessionBar.tsx'
import { emptyMainConversation } from './emptyMainConversation.ts'

type ScreenProps = Pick<ComponentProps<typeof AgentChatScreen>, 'assistantHosts' | 'onSwitchHost' | 'paused'>

interface Props extends ScreenProps {
  ctl: MultiNodeController
  host: HostRow
  sessionId?: string
  onBack: () => void
  /** From any other conversation to the main one. */
  onBackToMain?: () => void
  /** Leads to another conversation with the same assistant. */
  onOpenSession: (id: string) => void
  /** The tab bar, under the composer of the main conversation. */
  bottom?: ReactNode
}

/** The conversation with the assistant of one computer. */
export function AssistantMainChat(props: Props) {
  const {
    ctl,
    host,
    sessionId = mainWorkspaceSessionId,
    onBack,
    onBackToMain = onBack,
    onOpenSession,
    bottom,
    ...screen
  } = props
  const tr = useTr()
  // `restarts` is part of the chat's key, so raising it mounts the screen again. `hasFailed` sits
  // in the same state so that a restart clears an earlier failure in one update.
  const [{ restarts, hasFailed }, setStart] = useState({ restarts: 0, hasFailed: false })
  const [elsewhere, setElsewhere] = useState<{ id: string; label?: string }>()
  const { device } = host
  const isMain = sessionId === mainWorkspaceSessionId
  // From the main conversation Back leads out of the app.
  useBackHandlerBelowPages(!isMain, () => {
    onBackToMain()
    return true
  })

  // This return has to stay below the hooks: `sessionId` may change between renders, and React
  // needs the same hooks in the same order each time.
  if (sessionId.startsWith('wsar-')) {
    const key = `${device} ${sessionId}`
    return <ArchivedAssistantSession key={key} ctl={ctl} host={device} id={sessionId} onBack={onBackToMain} />
  }
  const reopen = () => setStart(({ restarts }) => ({ restarts: restarts + 1, hasFailed: false }))
  const startAnew = () => {
    // `reopen` runs before the computer has answered, so a refusal can arrive when the empty
    // screen is already mounted. The handler therefore leaves `restarts` alone and only sets
    // `hasFailed`, which reaches that same screen as `isOldAfterAll`.
    emptyMainConversation(ctl, device, reopen).catch((error) => {
      setStart(({ restarts }) => ({ restarts, hasFailed: true }))
      showToast(tr(errorMessage(error)))
    })
  }
  const ofMain = { bottom, onBack, onNewChat: startAnew, isOldAfterAll: hasFailed }
  const isCloud = isCloudHostId(device)
  // Both candidates are module-level components, so the element type stays the same between
  // renders and the chat keeps its state.
  const Chat = isCloud ? CloudChat : AgentChatScreen
  const others = isCloud && (
    <div className={styles.others}>
      {!isMain && (
        <CloudSubsessionBar
          label={elsewhere?.id === sessionId ? elsewhere.label : undefined}
          onBack={onBackToMain}
        />
      )}
      <ElsewhereAttentionBanner
        host={device}
        sessionId={sessionId}
        onOpenSession={(session) => {
          // Kept for the label in the bar above, which is used only while this id is the open
          // conversation.
          setElsewhere(session)
          onOpenSession(session.id)
        }}
      />
    </div>
  )
  return (
    <Chat
      key={`ws-${device}-${sessionId}-${restarts}`}
      ctl={ctl}
      host={device}
      id={sessionId}
      world="workspace"
      connectionNotice={others}
      {...screen}
      {...(isMain ? ofMain : { onBack: onBackToMain })}
    />
  )
}

/** With the assistant in the cloud, which may be on its way back. */
function CloudChat(screen: ComponentProps<typeof AgentChatScreen>) {
  const cloud = useController(screen.ctl, cloudInstanceFor)
  const actions = useCloudActions(cloud)
  // An unknown workspace doesn't count as restoring; only a known one that isn't `ready` does.
  const restoring = useStore(cloud, ({ workspace }) => workspace !== undefined && workspace.state !== 'ready')
  return (
    <AgentChatScreen
      {...screen}
      restoring={restoring}
      connectionNotice={
        <>
          <CloudNotice instance={cloud} />
          {screen.connectionNotice}
        </>
      }
      cloud={actions}
    />
  )
}
