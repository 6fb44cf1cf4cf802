import type { ReactNode } from 'react'
import { useTr } from '#i18n/locale.ts'
import type { ImMessage } from '#shared/im/messages.ts'
import { Tag } from '#ui/kit/Tag.tsx'
import { AgentBadge } from '../AgentBadge.tsx'
import styles from './ImMessageRow.module.css'
import { useAgentLook, useWritingAgent } from './useAgent.ts'

interface Props {
  message: ImMessage
  /** How the writer is called here. */
  name: string
  /** Says with which model an AI works now. */
  withModel?: boolean
  children?: ReactNode
}

/** The writer's name and what they are. Nobody can give themselves the mark of another kind. */
export function SenderLine({ message, name, withModel, children }: Props) {
  const tr = useTr()
  const { bot, senderBot } = message
  const agentId = useWritingAgent(message)
  return (
    <div className={styles.who}>
      <bdi className={styles.name} title={name}>
        {name}
      </bdi>
      {bot ? (
        <Tag>{tr('群助手')}</Tag>
      ) : agentId !== undefined ? (
        <WriterBadge agentId={agentId} withModel={withModel} />
      ) : senderBot ? (
        <Tag>{tr('机器人')}</Tag>
      ) : (
        <Tag tone="bare">{tr('人类')}</Tag>
      )}
      {children}
    </div>
  )
}

function WriterBadge({ agentId, withModel }: Pick<Props, 'withModel'> & { agentId: string }) {
  const { isAssistant, model } = useAgentLook(agentId)
  return <AgentBadge assistant={isAssistant} model={withModel ? model : undefined} />
}
