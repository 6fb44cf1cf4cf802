import { type ComponentProps, type ReactNode, useState } from 'react'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { HostRow } from '#relay/socket/frames.ts'
import { mainWorkspaceSessionId } from '#shared/hosts/sessionIds.ts'
import { AgentChatScreen } from '../chat/AgentChatScreen.tsx'
import { ArchivedAssistantSession } from './ArchivedAssistantSession.tsx'
import { emptyMainConversation } from './emptyMainConversation.ts'

type ScreenProps = Pick<ComponentProps<typeof AgentChatScreen>, 'assistantHosts' | 'onSwitchHost' | 'paused'>

interface Props extends ScreenProps {
  ctl: MultiNodeController
  host: HostRow
  sessionId?: string
  onBack: () => void
  /** From any other conversation to the main one. */
  onBackToMain?: () => void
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
    bottom,
    ...screen
  } = props
  const [restarts, setRestarts] = useState(0)
  const { device } = host

  if (sessionId.startsWith('wsar-')) {
    const key = `${device} ${sessionId}`
    return <ArchivedAssistantSession key={key} ctl={ctl} host={device} id={sessionId} onBack={onBackToMain} />
  }
  const startAnew = () => {
    emptyMainConversation(ctl, device)
    setRestarts(restarts + 1)
  }
  const ofMain = { bottom, onBack, onNewChat: startAnew }
  return (
    <AgentChatScreen
      key={`ws-${device}-${sessionId}-${restarts}`}
      ctl={ctl}
      id={sessionId}
      world="workspace"
      {...screen}
      {...(sessionId === mainWorkspaceSessionId ? ofMain : { onBack: onBackToMain })}
    />
  )
}
