import type { ReactNode } from 'react'
import { useTr } from '#i18n/locale.ts'
import type { ImMessage } from '#shared/im/messages.ts'
import { Tag } from '#ui/kit/Tag.tsx'
import { AgentBadge } from '../AgentBadge.tsx'
import styles from './MessageRow.module.css'
import { useWriterName } from './useWriterName.ts'

interface Props {
  message: ImMessage
  /** The model of the AI that wrote it. */
  model?: string
  children?: ReactNode
}

/** The writer's name and what they are. Nobody can give themselves the mark of another kind. */
export function SenderLine({ message, model, children }: Props) {
  const tr = useTr()
  const { agent, agentId, bot, senderBot } = message
  const name = useWriterName(message)
  return (
    <div className={styles.who}>
      <bdi className={styles.name} title={name}>
        {name}
      </bdi>
      {bot ? (
        <Tag>{tr('群助手')}</Tag>
      ) : agent ? (
        <AgentBadge assistant={agentId?.startsWith('assistant:')} model={model} />
      ) : senderBot ? (
        <Tag>{tr('机器人')}</Tag>
      ) : (
        <Tag tone="bare">{tr('人类')}</Tag>
      )}
      {children}
    </div>
  )
}
