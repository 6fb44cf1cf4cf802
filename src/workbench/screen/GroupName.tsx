import { useGroupNotes } from '#im/data/chats/useGroupNotes.ts'
import { messagingFor } from '#im/data/Messaging.ts'
import { useStore } from '#ui/useStore.ts'
import type { Workbench } from '../Workbench.ts'

interface Props {
  workbench: Workbench
  /** Its title when the workbench was opened. */
  title: string
}

/** Whose workbench it is: what is written there goes to all of that group, and most workbenches are called the same. */
export function GroupName({ workbench: { conv, signIn }, title }: Props) {
  const { ctl } = signIn
  const notes = useGroupNotes(ctl)
  const now = useStore(messagingFor(ctl).chats, ({ rows }) => rows.find(({ id }) => id === conv)?.title)
  return [now || title, notes.get(conv)].filter(Boolean).join(' · ')
}
