import { writeOn } from '#composer/composerText.ts'
import { mentionInGroup } from '#composer/mentions/mentionPeople.ts'
import { useTr } from '#i18n/locale.ts'
import type { ImMessage } from '#shared/im/messages.ts'
import { useTapLongPress } from '#ui/gestures/useLongPress.ts'
import { IconFace } from '#ui/kit/Avatar.tsx'
import { useIm } from '../../Im.ts'
import { useChatKind, useVisit } from '../ChatContext.ts'
import { mention } from './appendToDraft.ts'
import styles from './ImMessageRow.module.css'
import { SenderFace } from './SenderFace.tsx'
import { useAgentInGroup, useWritingAgent } from './useAgent.ts'

interface Props {
  message: ImMessage
  /** How the writer is called here. */
  name: string
  isOwn: boolean
  /** The Tab key finds it. */
  isKeyEntry?: boolean | undefined
}

/** The writer beside a message: a tap leads to them, in a group a long press mentions them. */
export function Face({ message, name, isOwn, isKeyEntry }: Props) {
  const tr = useTr()
  const { ctl, messaging, places } = useIm()
  const visit = useVisit()
  const kind = useChatKind()
  const { bot, sender } = message
  const agentId = useWritingAgent(message)
  const agentInGroup = useAgentInGroup(agentId)?.name
  const isGroup = kind === 'group'
  /** `name` may be the user's own for somebody, or for a computer. */
  const nameInGroup = () => {
    const { info } = messaging.groups.of(visit.conv).snapshot()
    return agentInGroup ?? mentionInGroup(info, messaging.surroundings.peopleNames(ctl), sender)
  }
  const canMention = isGroup && !isOwn && !bot && (agentId === undefined || agentInGroup !== undefined)
  const press = useTapLongPress({
    tap() {
      if (bot) visit.layers.show({ kind: 'todoHelper' })
      else if (agentId === undefined) places.openContactPage(sender)
      else if (isGroup) visit.layers.show({ kind: 'colleague', colleagueId: agentId })
      // The list of chats tells who it is.
      else if (messaging.chats.find(visit.conv)) visit.layers.show({ kind: 'ai' })
    },
    ...(canMention && { long: () => mention(visit, nameInGroup()) }),
    afterLong: () => writeOn(visit.field.current),
  })
  if (kind === 'fileTransfer')
    return isOwn ? <IconFace icon="folder" size={36} /> : <SenderFace message={message} name={name} />
  if (agentId !== undefined && kind === 'direct') return <SenderFace message={message} name={name} />
  return (
    <button
      type="button"
      className={styles.face}
      aria-label={tr('查看资料')}
      title={name}
      tabIndex={isKeyEntry ? 0 : -1}
      {...press}
    >
      <SenderFace message={message} name={name} />
    </button>
  )
}
