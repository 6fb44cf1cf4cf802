import type { ReactNode } from 'react'
import { useTr } from '#i18n/locale.ts'
import { usePeopleNames } from '#people/contacts/useContacts.ts'
import type { ImMessage } from '#shared/im/messages.ts'
import { Tag } from '#ui/kit/Tag.tsx'
import { useIm } from '../../Im.ts'
import { AgentBadge } from '../AgentBadge.tsx'
import styles from './MessageRow.module.css'

interface Props {
  message: ImMessage
  /** The model of the AI that wrote it. */
  model?: string
  children?: ReactNode
}

/** The writer's name and what they are. Nobody can give themselves the mark of another kind. */
export function SenderLine({ message, model, children }: Props) {
  const tr = useTr()
  const { ctl } = useIm()
  const { displayNameOf } = usePeopleNames(ctl)
  const { agent, agentId, bot, sender, senderBot } = message
  const name = displayNameOf(sender)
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
